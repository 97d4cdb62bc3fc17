// Furniture that is resized, moved, turned, mirrored and copied.
#include "Subjects.h"

#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Instances/Instance.h"
#include "Motion.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"

namespace {

struct State {
    double height = 0;
    std::map<std::string, Trf> components;
};

// A block on the floor that is as high as its type says.
void drawDesk(Site& site, double height) {
    ADocument doc;
    Drawing author(&doc);
    site.change(
        [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), OST_Furniture);
            VarSketch* outline = author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                                  {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
            auto* desk = ExtrusionElem::create(&doc, outline, 0, height);
            PEP::bindProp(desk, FORM_END_OFFSET, author.addParameter("Height", height));
        },
        &doc);
    DocumentFile::saveAs(&doc, site.pathOf("Desk"));
}

}  // namespace

Outcome tryFurniture(int seed) {
    Dice dice(seed);
    Story<State> story;
    story.start.height = 1 + dice.roll(4);
    story.begin = [height = story.start.height](Site& site) {
        drawDesk(site, height);
        site.change([&] {
            initStyleSettings(site.doc.get(), UnitSystem::Metric);
            Drawing(site.doc.get()).addLevel(0);
        });
        Drawing(site.doc.get()).load(site.pathOf("Desk"));
    };
    const XYZ point(10 + dice.roll(9), 5 + dice.roll(9), 0);
    story.start.components["desk"] = Trf::translation(point);
    story.pieces.push_back(
        {"desk",
         [=](Site& site) {
             Drawing drawing(site.doc.get());
             site.note("desk", drawing.place(drawing.findType("Desk", "Desk"), point));
         },
         [](const State& state, Findings* expected) {
             for (const auto& [name, place] : state.components)
                 expected->solids[name].push_back(moved(makeBox({0, 0, 0}, {3, 2, state.height}), place));
         }});
    for (int i = 0; i < 8; ++i) {
        if (dice.roll(3) == 0) {
            const double height = 0.5 + dice.roll(6);
            story.changes.push_back({AString::format("height %g", height).c_str(),
                                     [=](State* state) {
                                         state->height = height;
                                         return true;
                                     },
                                     [=](Site& site, const State&) {
                                         Drawing drawing(site.doc.get());
                                         ElementType* type = drawing.findType("Desk", "Desk");
                                         return type->setParameterValue(
                                             drawing.findParameter(type, "Height"),
                                             ParameterValue::create(ParamStorage(height)).get());
                                     }});
            continue;
        }
        const Motion motion = Motion::roll(&dice);
        const std::string moved = dice.flip() ? "copy " + std::to_string(i) : "desk";
        story.changes.push_back({moved + " " + motion.getName(),
                                 [=](State* state) {
                                     state->components[moved] = motion.getTransform() * state->components["desk"];
                                     return true;
                                 },
                                 [=](Site& site, const State&) {
                                     if (moved == "desk")
                                         return motion.apply(site.doc.get(), {site.ids["desk"]});
                                     const auto copies = motion.applyToCopies(site.doc.get(), {site.ids["desk"]});
                                     if (copies.empty())
                                         return Err_NotApplicable;
                                     site.ids[moved] = copies[0];
                                     return Err_Success;
                                 }});
    }
    story.look = [](const Site& site) {
        Findings found;
        for (const auto& [name, id] : site.ids)
            if (const Element* component = site.doc->getElement(id))
                found.solids[name] = findSolids(component);
        return found;
    };
    return tryOut(story, seed);
}
