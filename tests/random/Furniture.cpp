// Furniture on the floor: the simplest trial.
#include "Subjects.h"

#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Instances/Instance.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"

namespace {

// Declared early because desks read the height from the state, which in turn contains the desks.
struct State;

// A desk has just its place. The height belongs to the type and is kept once in State, so changing
// it changes all desks.
struct Desk : Repeated {
    Trf place;

    Corners getCorners(const State& state) const;
    bool transform(const Motion& motion) {
        place = motion.getTransform() * place;
        return true;
    }
};

struct State {
    double height = 0;
    std::map<std::string, Desk> components;
};

// The block has one corner at its origin and measures 3 by 2, like the outline in drawFamily. Both
// have to be changed together.
Corners Desk::getCorners(const State& state) const { return moved(makeBox({0, 0, 0}, {3, 2, state.height}), place); }

// A block on the floor that is as high as its type says.
void drawFamily(Site& site, double height) {
    // The end of the extrusion is bound to the parameter, so setting "Height" on the type later
    // reshapes the desks.
    saveFamily(site, "Desk", OST_Furniture, [=](Drawing* author) {
        VarSketch* outline = author->addSketch(author->addSketchPlane(author->addPlane(2, 0)),
                                               {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        PEP::bindProp(ExtrusionElem::create(author->paper, outline, 0, height), FORM_END_OFFSET,
                      author->addParameter("Height", height));
    });
}

ElementType* findDesk(const Site& site) { return Drawing(site.doc.get()).findType("Desk", "Desk"); }

RandomStory<State>::Change rollChange(Dice* dice, const std::string& name, const std::string& copy) {
    // From 0.5 to 5.5. Two of six rolls use it, one repeats a desk, and the other three move one.
    const double height = 0.5 + dice->roll(6);
    switch (dice->roll(6)) {
        case 0:
        case 1:
            return makeSetting<State>(
                AString::format("height %g", height).c_str(), [=](State* state) { state->height = height; },
                [=](Site& site) { return setNamedValue(site, findDesk(site), "Height", height); });
        case 2:
            return rollRepetition<State>(dice, name, kNoFace);
        default:
            return rollMotion<State>(dice, name, copy, kNoFace);
    }
}

}  // namespace

TrialOutcome tryFurniture(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    story.start.height = 1 + dice.roll(4);
    // The family has to be saved before it can be loaded from its path.
    story.begin = [height = story.start.height](Site& site) {
        drawLevels(site, {0});
        drawFamily(site, height);
        Drawing(site.doc.get()).load(site.pathOf("Desk"));
    };
    const auto roll = [&](int) {
        Desk desk;
        desk.place = Trf::translation(XYZ(10 + dice.roll(9), 5 + dice.roll(9), 0));
        return desk;
    };
    const auto draw = [](const Site& site, const Desk& desk) {
        // The origin is enough here, because `roll` gives each desk a mere translation.
        return Drawing(site.doc.get()).place(findDesk(site), desk.place.getOrigin());
    };
    addComponents(&story, &dice, "desk", 2, roll, draw, rollChange);
    return tryOut(story, seed);
}
