// Components on the faces of walls, slabs and other components and on planes, at a point or along a line. Each has a
// position in the frame of its face. When that moves, the component moves with it.
#include "Subjects.h"

#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/GLine.h"
#include "Profiles.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// So kinds 0 and 1 go to a point, and kinds 2 and 3 along a line.
constexpr int kNumKinds = 4;    // the first half is placed at a point
constexpr double kDepth = 0.4;  // of those
// The index is also the number in the name of the type, such as "layers 1" for 0.8.
constexpr double kLayers[] = {0.5, 0.8};
// Walls are 60 high with their frame halfway up, so the nearest edge of their face is 30 from its
// origin. The ramp has the same reach.
constexpr double kSize = 60;  // of walls and slabs, on either side of the origin
constexpr double kSlope = 0.25;
constexpr double kReach = 5;  // of motions within a face

bool isAlongLine(int kind) { return kind >= kNumKinds / 2; }

// What the state knows about the element that carries the components. Changes to it only have to
// update the frame, because the components are stored relative to that.
struct Carrier {
    Trf frame;          // of the face, with Z away from it
    // A wall grows to both sides of its line, so each face moves by 0.5. The faces used of floors
    // and ceilings stay where they are.
    double growth = 0;  // how far it moves per unit of thickness
    int level = -1;     // that it moves with, if any
    int layers = 0;     // its type; -1 if it has none
    bool moves = true;
    enum { Any, Points, Lines } takes = Any;  // what can be placed on it
};

struct State;

struct Component : Repeated {
    std::string carrier;
    int kind = 0;
    // getCorners uses this in place of the height in the profile of the kind.
    double ownHeight = 0;
    Trf place;          // in the frame of the face
    double length = 0;  // along a line

    // A change of type can't turn a component at a point into one along a line, or the other way
    // round.
    bool canBecome(int other) const { return isAlongLine(kind) == isAlongLine(other); }
    Corners getCorners(const State& state) const;
    bool transform(const Motion& motion) {  // within the face
        // The place is taken into the model with the motion's frame, moved there and taken back.
        // On the outside of a wall, where X of the face is -X of the model, a motion by 2 along X
        // of the model changes the place by -2.
        place = motion.frame.invert() * motion.getTransform() * motion.frame * place;
        // The origin has to stay within 25 of that of the face, which leaves 5 to the nearest
        // edge.
        return vecLength(place.getOrigin()) < kSize / 2 - 5;
    }
};

struct State {
    std::vector<double> levels{0, 20};
    Profile kinds[kNumKinds];
    std::map<std::string, Carrier> carriers;
    std::map<std::string, Component> components;
};

Corners Component::getCorners(const State& state) const {
    Corners corners;
    // The outline is repeated at both ends of the solid. Along a line, X is the way along it and
    // the outline fills Y and Z. At a point, the outline lies in the face and the solid rises from
    // it by kDepth. drawAlongLine and drawAtPoint have to use the same axes.
    for (const XYZ& point : state.kinds[kind].getOutline(ownHeight))
        for (const int end : {0, 1})
            corners.push_back(isAlongLine(kind) ? XYZ(end * length, point.x, point.y)
                                                : XYZ(point.x, point.y, end * kDepth));
    return moved(corners, state.carriers.at(carrier).frame * place);
}

// ---- Families ------------------------------------------------------------------------------------------------------

void drawAtPoint(Drawing* author, const Profile& profile) {
    // This lets the component lie on any face, with Z of the family pointing away from it.
    author->paper->getOwnerFamilyBase()->setWorkPlaneBased(true);
    profile.drawPlanes(author, 0, 1);
    const SketchPlane* face = author->addSketchPlane(author->addPlane(2, 0));
    ExtrusionElem::create(author->paper, author->addSketch(face, profile.getOutline(profile.height)), 0, kDepth);
}

void drawAlongLine(Drawing* author, const Profile& profile) {
    // Only the length in the drawing. Each component gets its own from the line that it is placed
    // along.
    constexpr double kLength = 4;
    FamilyBase* family = author->paper->getOwnerFamilyBase();
    family->setCurveBased(true);
    family->addUserParam(FAMILY_LINE_LENGTH_PARAM, kLength);
    RefPlane *left = author->addPlane(0, 0), *right = author->addPlane(0, kLength);
    left->setReferenceName(FamilyPredefRef::Left);
    right->setReferenceName(FamilyPredefRef::Right);
    CurveElem::create(author->paper, Owner<GCurve>(new GLine({0, 0, 0}, {kLength, 0, 0})),
                      author->addSketchPlane(author->addPlane(2, 0))->getId(), CurveElem::Type::Reference);
    // The length parameter drives the distance between the two planes, so the right one follows
    // the end of the line.
    author->addDimension(left, right, {1, 0, 0})->setSegParamId(author->evaluator, 0, FAMILY_LINE_LENGTH_PARAM);
    profile.drawPlanes(author, 1, 2);
    std::vector<XYZ> outline;
    for (const XYZ& point : profile.getOutline(profile.height))
        outline.push_back({0, point.x, point.y});
    ExtrusionElem* rail =
        ExtrusionElem::create(author->paper, author->addSketch(author->addSketchPlane(left), outline), 0, kLength);
    // The end face is locked to the right plane. Without this, the solid would stay 4 long
    // whatever the length of the component.
    LinearConstraint::create(author->paper, {Drawing::refTo(right), GeomRef(rail->getId(), rail->getEndFaceId(1))},
                             {1, 0, 0}, {0, 0, 1})
        ->setSegLocked(author->evaluator, 0, true);
}

void drawKind(Site& site, int kind, const Profile& profile, bool hasMore = false) {
    saveFamily(site, nameOfKind(kind), isAlongLine(kind) ? OST_GenericModel : OST_LightingFixtures,
               [&](Drawing* author) {
                   isAlongLine(kind) ? drawAlongLine(author, profile) : drawAtPoint(author, profile);
                   if (hasMore)
                       author->addParameter("Price", 7);
               });
}

// ---- Carriers ------------------------------------------------------------------------------------------------------

struct CarrierKind {
    // The name is the key of the carrier in State as well as on the site, so a change finds both
    // with it.
    const char* name;
    std::function<const Element*(Site&, Drawing*)> draw;
    Carrier carrier;
};

const Element* drawWall(Site& site, Drawing* drawing) {
    // The line runs from -60 to 60 along X at the bottom, and the wall is 60 high. The frames in
    // listCarriers are at a height of 30 for that reason.
    return makeNewWall(WallClass::Basic, drawing->paper, GLine({-kSize, 0, 0}, {kSize, 0, 0}), site.ids["layers 0"],
                       site.ids["level 0"], kSize);
}

template <class Host>
Host* drawSlab(Site& site, Drawing* drawing, const DatumPlane* plane, double slope, double height) {
    std::vector<XYZ> outline{{-kSize, -kSize, 0}, {kSize, -kSize, 0}, {kSize, kSize, 0}, {-kSize, kSize, 0}};
    // The outline has to lie in the plane of the sketch. With a height of 5 and a slope of 0.25,
    // it rises from -10 at X = -60 to 20 at X = 60.
    for (XYZ& point : outline)
        point.z = height + slope * point.x;
    return Host::create(drawing->paper, site.ids["layers 0"],
                        drawing->addSketch(drawing->addSketchPlane(plane), outline));
}

// A component with a sloping top.
Element* drawRamp(Site& site, Drawing* drawing, double height) {
    constexpr double kHalf = kSize / 2;
    saveFamily(site, "Ramp", OST_Furniture, [&](Drawing* author) {
        // A height of 10 gives a top from 2.5 to 17.5 with 10 in the middle. The height must be
        // above 7.5, or the lower side would reach the bottom.
        const std::vector<XYZ> side{
            {-kHalf, 0, 0}, {kHalf, 0, 0}, {kHalf, 0, height + kSlope * kHalf}, {-kHalf, 0, height - kSlope * kHalf}};
        ExtrusionElem::create(author->paper, author->addSketch(author->addSketchPlane(author->addPlane(1, 0)), side),
                              -kHalf, kHalf);
    });
    drawing->load(site.pathOf("Ramp"));
    return drawing->place(drawing->findType("Ramp", "Ramp"), {0, 0, 0});
}

std::vector<CarrierKind> listCarriers() {
    // Y follows from the other two axes, so the frame is right-handed and can't mirror a
    // component.
    const auto frameOf = [](const XYZ& origin, const XYZ& x, const XYZ& z) {
        return Trf(x, vecCross(z, x), z, origin);
    };
    const XYZ up(0, 0, 1), overSlope = XYZ(-kSlope, 0, 1).unit();
    // Walls begin with the first type and are centred on their line, so their faces are at 0.25 on
    // either side.
    const double half = kLayers[0] / 2;
    // The frame is followed by growth, level, layers, moves and takes, and whatever is left out
    // keeps its default. Each frame has to describe the face that the function before it draws,
    // since nothing else connects the two.
    return {
        {"outside of a wall", drawWall, {frameOf({0, half, 30}, {-1, 0, 0}, {0, 1, 0}), 0.5, 0}},
        {"inside of a wall", drawWall, {frameOf({0, -half, 30}, {1, 0, 0}, {0, -1, 0}), 0.5, 0}},
        {"floor",
         [](Site& s, Drawing* d) { return drawSlab<Floor>(s, d, s.get<Level>("level 0"), 0, 0); },
         {frameOf({0, 0, 0}, {1, 0, 0}, up), 0, 0}},
        {"ceiling",
         [](Site& s, Drawing* d) { return drawSlab<Ceiling>(s, d, s.get<Level>("level 1"), 0, 20); },
         {frameOf({0, 0, 20}, {1, 0, 0}, -up), 0, 1}},
        {"sloping floor",
         [=](Site& s, Drawing* d) {
             // The plane goes through the same points as the outline in drawSlab: 5 at the origin,
             // rising by 0.25 per unit of X. This floor has no level in its carrier, so rollLevel
             // leaves its frame alone.
             const auto* plane = d->draw(new RefPlane(d->paper, ElementId(), Plane(overSlope, {0, 0, 5})));
             return drawSlab<Floor>(s, d, plane, kSlope, 5);
         },
         {frameOf({0, 0, 5}, {0, -1, 0}, overSlope)}},
        {"ramp",
         [](Site& s, Drawing* d) { return drawRamp(s, d, 10); },
         {frameOf({0, 0, 10}, {0, -1, 0}, overSlope), 0, 0, -1}},
        {"level 0",
         [](Site& s, Drawing*) { return s.get<Level>("level 0"); },
         {frameOf({0, 0, 0}, {1, 0, 0}, up), 0, 0, -1, false, Carrier::Lines}},
        {"plane",
         [](Site&, Drawing* d) { return d->addPlane(1, 3, "Front"); },
         {frameOf({0, 3, 10}, {1, 0, 0}, {0, -1, 0}), 0, -1, -1, true, Carrier::Points}},
    };
}

// ---- Changes -------------------------------------------------------------------------------------------------------

using Change = RandomStory<State>::Change;

template <class Advance, class Apply>
Change changeCarrier(const std::string& name, const std::string& what, Advance advance, Apply apply) {
    return {name + " " + what,
            [=](State* state) {
                const auto carrier = state->carriers.find(name);
                return carrier != state->carriers.end() && advance(&carrier->second);
            },
            apply};
}

Change rollCarrierMotion(Dice* dice, const std::string& name) {
    const Motion motion = Motion::roll(dice);
    return changeCarrier(
        name, motion.getName(),
        [=](Carrier* carrier) {
            // The places of the components aren't touched. They are expected to come along, as
            // getCorners multiplies them with this frame.
            carrier->frame = motion.getTransform() * carrier->frame;
            return carrier->moves;
        },
        [=](Site& site, const State&) { return motion.apply(site.doc.get(), {site.ids[name]}); });
}

Change rollThickness(Dice* dice, const std::string& name) {
    const int layers = dice->roll(static_cast<int>(std::size(kLayers)));
    return changeCarrier(
        name, AString::format("%g thick", kLayers[layers]).c_str(),
        [=](Carrier* carrier) {
            // This also keeps -1 from being used as an index below.
            if (carrier->layers < 0)
                return false;
            // From 0.5 to 0.8, the face of a wall moves by 0.5 * 0.3 = 0.15 along its own Z.
            // Rolling the present type again gives 0.
            const double way = carrier->growth * (kLayers[layers] - kLayers[carrier->layers]);
            carrier->frame.setOrigin(carrier->frame.mapPoint({0, 0, way}));
            carrier->layers = layers;
            return true;
        },
        [=](Site& site, const State&) {
            return changeType(site.get(name), site.get<ElementType>("layers " + std::to_string(layers)));
        });
}

Change rollLevel(Dice* dice) {
    const int level = dice->roll(2);
    // Level 0 stays between -1 and 1 and level 1 between 19 and 21, so they can't meet.
    const double height = 20 * level + 0.5 * (dice->roll(5) - 2);
    return {AString::format("level %d to %g", level, height).c_str(),
            [=](State* state) {
                // Frames may be far above their level, like those of walls, so they are shifted by
                // the difference. The former height is needed for that, so it may only be replaced
                // after the loop.
                for (auto& [name, carrier] : state->carriers)
                    if (carrier.level == level)
                        carrier.frame.setOrigin(carrier.frame.getOrigin() + XYZ(0, 0, height - state->levels[level]));
                state->levels[level] = height;
                return true;
            },
            [=](Site& site, const State&) { return raiseLevel(site, level, height); }};
}

// Moves one end of the line.
Change rollEnd(Dice* dice, const std::string& name) {
    const int end = dice->roll(2);
    const double way = 0.5 * (dice->roll(9) - 4);
    return changeComponent<State>(
        name, AString::format("end %d moved by %g", end, way).c_str(),
        [=](const State&, Component* component) {
            // The place is the start of the line, so it moves along its own X and the length
            // changes the other way. With a length of 4 and a way of 1, the line starts at 1 and
            // is 3 long, so its other end stays at 4.
            if (end == 0)
                component->place = component->place * Trf::translation({way, 0, 0});
            component->length += end ? way : -way;
            // Components at a point have no ends, and lines must stay longer than 1.
            return isAlongLine(component->kind) && component->length > 1;
        },
        [=](Site& site, const State& before) {
            const Component& line = before.components.at(name);
            // The new end is worked out from the state before the change, since way is relative to
            // that.
            const Trf frame = before.carriers.at(line.carrier).frame * line.place;
            auto* component = site.get<FamilyInstance>(name);
            return component->getCurveDriverForWrite()->setLineEnd(
                component, end, frame.mapPoint({(end ? line.length : 0) + way, 0, 0}));
        });
}

Trf getFace(const State& state, const Component& component) { return state.carriers.at(component.carrier).frame; }

// Motions and copies of a component get 3 of the 12 numbers and the other changes 1 each. The
// copy's name is only needed for the former.
Change rollChange(Dice* dice, const std::string& name, const std::string& copy, const std::string& carrier) {
    switch (dice->roll(12)) {
        case 0:
            return rollCarrierMotion(dice, carrier);
        case 1:
            return rollThickness(dice, carrier);
        case 2:
            return rollLevel(dice);
        case 3:
            return rollKind<State>(dice, name, kNumKinds);
        case 4:
            return rollTypeSize<State>(dice, kNumKinds);
        case 5:
            return rollOwnHeight<State>(dice, name);
        case 6:
            return rollVersion<State>(dice, kNumKinds, drawKind);
        case 7:
            return rollEnd(dice, name);
        case 8:
            return rollRepetition<State>(dice, name, getFace, kReach);
        default:
            return rollMotion<State>(dice, name, copy, getFace, kReach);
    }
}

Component rollComponent(Dice* dice, const State& state, const std::string& carrier) {
    Component component;
    component.carrier = carrier;
    const auto takes = state.carriers.at(carrier).takes;
    // Points gives kind 0 or 1 and Lines gives 2 or 3.
    component.kind = takes == Carrier::Any ? dice->roll(kNumKinds)
                                           : dice->roll(kNumKinds / 2) + (takes == Carrier::Lines ? kNumKinds / 2 : 0);
    component.ownHeight = state.kinds[component.kind].height;
    // This is at most 10.3 from the origin in X and 9.6 in Y, well within the limit of
    // Component::transform.
    component.place = Trf::translation({dice->roll(20) - 10.3, dice->roll(20) - 9.6, 0});
    component.length = 2 + 0.5 * dice->roll(9);
    return component;
}

void place(Site& site, const std::string& name, const Component& component, const Trf& face) {
    Drawing drawing(site.doc.get());
    const ElementType* type = findKind(site, component.kind);
    const Element* carrier = site.get(component.carrier);
    // A reference plane can't be passed on directly, so the component is hosted by a sketch plane
    // on it.
    if (const auto* plane = asKindOf<const RefPlane>(carrier))
        carrier = drawing.addSketchPlane(plane);
    // On a level, the component is placed by its points alone.
    if (asKindOf<const Level>(carrier))
        carrier = nullptr;
    const Trf frame = face * component.place;
    site.note(name, isAlongLine(component.kind)
                        ? drawing.placeAlong(type, frame.getOrigin(), frame.mapPoint({component.length, 0, 0}), carrier)
                        : drawing.place(type, frame.getOrigin(), carrier));
}

}  // namespace

// A trial has one carrier with two components. All random choices are made here, in an order that
// the seed repeats, and the functions in the story keep copies of them. The carrier's piece has to
// come before those of the components, because place looks the carrier up on the site by its name.
TrialOutcome tryFaces(int seed) {
    Dice dice(seed);
    RandomStory<State> story;
    for (Profile& kind : story.start.kinds)
        kind = Profile::roll(&dice);
    const CarrierKind carrier = dice.pick(listCarriers());
    story.start.carriers[carrier.name] = carrier.carrier;
    story.pieces.push_back({carrier.name, [=](Site& site) {
                                Drawing drawing(site.doc.get());
                                site.note(carrier.name, carrier.draw(site, &drawing));
                            }});
    Names names;
    for (int i = 0; i < 2; ++i) {
        const std::string name = "component " + std::to_string(i);
        const Component component = rollComponent(&dice, story.start, carrier.name);
        names.push_back(name);
        story.start.components[name] = component;
        story.pieces.push_back(
            {name,
             [=](Site& site) { place(site, name, component, carrier.carrier.frame); },
             [=](const State& state, Findings* expected) { expectComponents(state, name, getFace, expected); },
             {0}});
    }
    // The number in the name keeps copies from different changes apart. They don't become part of
    // names, so the changes are rolled for the first two components.
    for (int i = 0; i < 12; ++i) {
        const std::string name = dice.pick(names);
        story.changes.push_back(rollChange(&dice, name, name + " copy " + std::to_string(i), carrier.name));
    }
    // The state is copied here, after the kinds have been rolled, so the families are drawn with
    // the same profiles that getCorners uses.
    story.begin = [start = story.start](Site& site) {
        drawLevels(site, start.levels);
        site.change([&] {
            // drawWall and drawSlab ask for "layers 0" and rollThickness for either type, so both
            // have to exist before the pieces are drawn.
            for (size_t i = 0; i < std::size(kLayers); ++i)
                site.note("layers " + std::to_string(i),
                          Drawing(site.doc.get())
                              .draw(new BasicWallType(site.doc.get(), kLayers[i], WallFunction::Exterior)));
        });
        // place needs the types of these families, so they are loaded before any component is
        // drawn.
        for (int i = 0; i < kNumKinds; ++i) {
            drawKind(site, i, start.kinds[i]);
            Drawing(site.doc.get()).load(site.pathOf(nameOfKind(i)));
        }
    };
    story.look = [](const Site& site) { return findComponents(site, "component"); };
    return tryOut(story, seed);
}
