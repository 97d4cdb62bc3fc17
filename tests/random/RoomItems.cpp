/*
 * Describes the items of a room twice, as a formula for the corners of their solids and as
 * elements drawn in a document, so that the two can be compared. A project with all types,
 * families, levels and phases is built once and saved, and opening rooms loads that file and
 * adjusts its levels. Items are kept in the coordinates of their room; the way of the room and the
 * height of a level take them into the building. Changes to an item update the formula here, while
 * separate functions change the drawn element, so both sides have to be changed alike. The rooms
 * must be prepared before they are opened.
 */
#include "RoomItems.h"

#include "Components.h"
#include "Ductory/MEPCurve.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "HouseFamilies.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GLine.h"
#include "Profiles.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "app/house/FrameFamilies.h"
#include "tests/support/Phases.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kBeamHeight = 2, kPipeHeight = 2, kSignHeight = 3, kEavesBelowNext = 2, kRoofDepth = 3;
constexpr double kLandings[] = {15, 45};            // between the other levels, on these storeys only
constexpr double kSignInSlab = 1;                   // the distance from the straight edge
constexpr double kThicknesses[] = {0.5, 0.8, 0.3};  // of the types of walls and slabs
// Both the formula and the drawing use these two, so rows, pairs and roofs stay comparable if they
// change.
const XYZ kDeskStep(3.5, 1, 0), kSlope(4, 0, 3);
// None of the shapes is symmetrical, so that mirroring is noticed. The types of most kinds are families.
const std::vector<XYZ> kDesks[] = {{{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 2, 0}},
                                   {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 1, 0}},
                                   {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 1, 0}}},
                       kSigns[] = {{{0, 0, 0}, {1, 0, 0}, {1, 0.5, 0}, {0, 0.8, 0}},
                                   {{0, 0, 0}, {0.5, 0, 0}, {0.5, 1, 0}, {0, 0.4, 0}},
                                   {{0, 0, 0}, {0.7, 0, 0}, {0.7, 0.7, 0}, {0, 0.3, 0}}},
                       kBeams[] = {{{-0.2, -1, 0}, {0.3, -1, 0}, {0.3, 0, 0}, {-0.2, -0.3, 0}},
                                   {{-0.4, -0.5, 0}, {0.1, -0.5, 0}, {0.1, 0, 0}, {-0.4, -0.1, 0}},
                                   {{-0.1, -0.8, 0}, {0.1, -0.8, 0}, {0.1, 0, 0}, {-0.1, -0.2, 0}}},
                       kSlab{{0, 0, 0}, {10, 0, 0}, {10, 2, 0}, {0, 4, 0}};

// Indexed by the kind, so the entries must keep the order of the enum. A roll of 2 gives a wall
// the value 7.5 + 2 * 0.25 = 8. Posts and roofs have no value, so theirs stays 0.
const struct {
    const char* name;
    double lowest, step;  // of the value
} kKinds[] = {{"Desk", 1, 0.5}, {"Wall", 7.5, 0.25}, {"Window", 3, 0.25}, {"Sign", 0.1, 0.1},
              {"Slab", 0, 0.5}, {"Beam", 0, 0.25},   {"Pipe", 0.3, 0.1},  {"Post", 0, 0},
              {"Roof", 0, 0},   {"Row", 1, 0.5},     {"Group", 1, 0.5}};

std::string nameOfType(RoomItem::Kind kind, int type) { return kKinds[kind].name + (" " + std::to_string(type)); }

// Long slabs are as wide as others.
std::vector<XYZ> makeSlabOutline(const RoomItem& item) {
    std::vector<XYZ> corners = kSlab;
    // A length of 15 moves the corners at x = 10 to x = 15, while the sides along y remain 2 and 4
    // long.
    for (XYZ& corner : corners)
        corner.x *= item.length / 10;
    return corners;
}
double getThickness(const RoomItem& item) { return kThicknesses[item.type]; }

// Walls, slabs and roofs share the layered types that the project has noted. The others are looked
// up by name, where a block's family and its type have the same name. Rows and pairs consist of
// desks and so use their types, and posts have one type whatever the number. If nothing is found,
// the id is a default one.
ElementId findType(const Site& site, RoomItem::Kind kind, int type) {
    if (kind == RoomItem::Wall || kind == RoomItem::Slab || kind == RoomItem::Roof)
        return site.ids.at("layers " + std::to_string(type));
    const bool isDesk = kind == RoomItem::Series || kind == RoomItem::Pair;
    const std::string name = nameOfType(isDesk ? RoomItem::Desk : kind, type);
    const Drawing drawing(site.doc.get());
    const ElementType* found = kind == RoomItem::Window ? drawing.findType("Window", nameOfInsertType(type).c_str())
                               : kind == RoomItem::Post ? drawing.findType("Column", "Column")
                                                        : drawing.findType(name.c_str(), name.c_str());
    return found ? found->getId() : ElementId();
}

// A block whose height can differ from component to component.
void saveBlock(Site& site, RoomItem::Kind kind, int type, ElementId category, const std::vector<XYZ>& outline) {
    saveFamily(site, nameOfType(kind, type), category, [&](Drawing* author) {
        FamilyBase* family = author->paper->getOwnerFamilyBase();
        // Signs are put on the faces of walls and on slabs, so they need a work plane to lie on.
        if (kind == RoomItem::Sign)
            family->setWorkPlaneBased(true);
        const ElementId height = author->addParameter("Height", 1);
        // As an instance parameter, the height belongs to the component and not to its type. The
        // end of the extrusion is bound to it below, so setting the number changes the solid.
        family->setInstanceParam(height, true);
        VarSketch* sketch = author->addSketch(author->addSketchPlane(author->addPlane(2, 0)), outline);
        PEP::bindProp(ExtrusionElem::create(author->paper, sketch, 0, 1), FORM_END_OFFSET, height);
    });
}

struct RoomProject : Site {
    RoomProject() {
        std::vector<double> heights;
        // The regular levels come first, so that their index is also their number. The landings
        // follow and don't shift them.
        for (int i = 0; i < kNumLevels; ++i)
            heights.push_back(kHalfStorey * i);
        heights.insert(heights.end(), std::begin(kLandings), std::end(kLandings));
        drawLevels(*this, heights);
        for (const int type : {0, 1, 2}) {
            saveBlock(*this, RoomItem::Desk, type, OST_Furniture, kDesks[type]);
            saveBlock(*this, RoomItem::Sign, type, OST_SpecialityEquipment, kSigns[type]);
            saveFamily(*this, nameOfType(RoomItem::Beam, type), OST_StructuralFraming,
                       [&](Drawing* author) { drawBeam(author->paper, kBeams[type]); });
            // The files must have been saved above before they can be loaded into the project.
            for (const RoomItem::Kind kind : {RoomItem::Desk, RoomItem::Sign, RoomItem::Beam})
                Drawing(doc.get()).load(pathOf(nameOfType(kind, type)));
            change([&] {
                note("layers " + std::to_string(type),
                     Drawing(doc.get()).draw(new BasicWallType(doc.get(), kThicknesses[type], WallFunction::Exterior)));
            });
        }
        loadHouseFamilies(*this);
        change([&] {
            for (const char* phase : {"phase 1", "phase 2", "phase 0"})  // new elements belong to the last one
                note(phase, doc->getElement(addPhase(doc.get(), phase)));
        });
        // Saved last, so that the file contains everything drawn above.
        expect(DocumentFile::saveAs(doc.get(), path()), "saving the project");
    }
    AString path() const { return pathOf("Rooms"); }
};
// Empty until prepareRooms fills it. openRooms reads it without asking whether it is there.
std::unique_ptr<RoomProject>& getProject() {
    static std::unique_ptr<RoomProject> project;
    return project;
}

// ---- The formula ----------------------------------------------------------------------------------------------------

Corners makeSection(const std::vector<XYZ>& section, double from, double to) {
    // The section is drawn in x and y but stands across the beam: its x becomes y, its y becomes
    // z, and the beam runs along x. The point (0.3, -1) gives (from, 0.3, -1) and (to, 0.3, -1).
    Corners corners;
    for (const double x : {from, to})
        for (const XYZ& point : section)
            corners.push_back({x, point.x, point.y});
    return corners;
}

std::vector<Corners> makeDesks(const RoomItem& item, const std::vector<XYZ>& places) {
    std::vector<Corners> desks;
    for (const XYZ& place : places)
        desks.push_back(moved(makePrism(kDesks[item.type], 0, item.value), Trf::translation(place)));
    return desks;
}

// The solids are in the item's own coordinates, and the caller moves them to their place. The
// height of the storey matters to posts alone.
std::vector<Corners> makeSolids(const RoomItem& item, double storeyHeight) {
    const double half = getThickness(item) / 2;
    switch (item.kind) {
        case RoomItem::Desk:
            return {makePrism(kDesks[item.type], 0, item.value)};
        case RoomItem::Wall:
            return {makeBox({0, -half, 0}, {item.length, half, item.value})};
        case RoomItem::Window:
            return makeInsertSolids(House::Window, House::kInsertWidths[item.type], item.value, kWindowSill);
        case RoomItem::Sign:
            return {makePrism(kSigns[item.type], 0, item.value)};
        case RoomItem::Slab:
            // The value is the height of the top, and the thickness goes down from there. With a
            // thickness of 0.5 and a value of 1, the slab reaches from 0.5 to 1.
            return {makePrism(makeSlabOutline(item), item.value - 2 * half, item.value)};
        case RoomItem::Beam:
            // The value is an extension at the end, so it adds to the length and leaves the start
            // where it is.
            return {makeSection(kBeams[item.type], 0, item.length + item.value)};
        case RoomItem::Pipe:
            // A pipe is compared by its two ends, as findItemSolids returns them, so its diameter
            // has no part in this.
            return {{{0, 0, 0}, {item.length, 0, 0}}};
        case RoomItem::Post:
            return {makeBox({-0.5, -0.5, 0}, {0.5, 0.5, storeyHeight})};
        case RoomItem::Roof:
            // The cross product is (-3, 0, 4), which points upwards at a right angle to the slope.
            // For a thickness of 0.5 it becomes (-0.3, 0, 0.4), so the roof lies on top of its
            // profile line.
            return {makeBlock({}, kSlope, {0, kRoofDepth, 0}, 2 * half * vecCross(kSlope, {0, 1, 0}).unit())};
        case RoomItem::Series:
            return makeDesks(item, {{}, kDeskStep, 2 * kDeskStep});
        case RoomItem::Pair:
            return makeDesks(item, {{}, kDeskStep});
    }
    return {};
}

// In the coordinates of the window, whose origin is on the centre line of the wall. The hole goes
// through the full thickness, half of it on either side.
Corners makeOpening(const RoomItem& window, const RoomItem& wall) {
    const double width = House::kInsertWidths[window.type], thickness = getThickness(wall);
    return makeBox({-width / 2, -thickness / 2, kWindowSill}, {width / 2, thickness / 2, kWindowSill + window.value});
}

// ---- Places ---------------------------------------------------------------------------------------------------------

// New components aren't mirrored, even in a mirrored room. They are parallel to the axes of the building, to their wall
// or to their line.
Trf findDrawnPlace(const Trf& room, const RoomItem& item) {
    // This is where the item would be if mirroring and turning applied to it fully. The cases
    // below keep as much of it as a newly drawn element takes over.
    const Trf meant = room * item.place;
    const XYZ up(0, 0, 1), at = meant.getOrigin();
    switch (item.kind) {
        case RoomItem::Desk:
        case RoomItem::Post:
        case RoomItem::Series:
        case RoomItem::Pair:
            return Trf::translation(at);
        case RoomItem::Window:
            // Y and the upward direction are kept and X is derived from them, so the axes are
            // right-handed even if the room is mirrored.
            return Trf(vecCross(meant.getY(), up), meant.getY(), up, at);
        case RoomItem::Sign:
            // A sign whose Z is mostly vertical lies on a slab and isn't turned. Otherwise Z is
            // the normal of the wall's face, and the sign stands upright on it.
            return std::fabs(meant.getZ().z) > 0.5 ? Trf::translation(at)
                                                   : Trf(vecCross(up, meant.getZ()), up, meant.getZ(), at);
        // A slab is drawn from its mapped corners, so its outline is mirrored along with the room.
        case RoomItem::Slab:
            return meant;
        case RoomItem::Wall:  // with its outside on the same side of the room
            // In a mirrored room the wall is drawn from its other end. If it ran from 0 to -8
            // along x, it now starts at -8 and runs to 0: the same stretch with the same Y, but no
            // longer mirrored.
            return meant.det() > 0 ? meant
                                   : Trf(-1 * meant.getX(), meant.getY(), up, meant.mapPoint({item.length, 0, 0}));
        default:
            return Trf(meant.getX(), vecCross(up, meant.getX()), up, at);
    }
}

}  // namespace

XYZ RoomItem::getMiddle() const {
    // For these kinds the place is the start of a line or edge, so the middle is half the length
    // away. For a slab that is the middle of its straight edge.
    const bool isLong = kind == Wall || kind == Beam || kind == Pipe || kind == Slab;
    return place.mapPoint(isLong ? XYZ(length / 2, 0, 0) : XYZ());
}

bool RoomItem::isLike(const RoomItem& other) const {
    // Kind, length and wall aren't compared. The values must be exactly equal, while the places
    // are compared by isEqual.
    return type == other.type && value == other.value && place.isEqual(other.place);
}

Trf Room::getPlace(const std::vector<double>& levels, int step) const {
    // The step counts levels above that of the room. The height is applied after the way, so it is
    // measured along the building's vertical.
    return Trf::translation({0, 0, levels[level + step]}) * way;
}

// The carrier may also be a slab. The names are a copy, so callers may erase items while they go
// through them.
std::vector<std::string> Room::listInserts(const std::string& wall) const {
    std::vector<std::string> names;
    for (const auto& [name, item] : items)
        if (item.wall == wall)
            names.push_back(name);
    return names;
}

void Room::moveItem(const std::string& name, const Trf& trf) {
    // The motion is multiplied from the left, so it is in the coordinates of the room and not of
    // the item. The inserts can therefore get the same one.
    items.at(name).place = trf * items.at(name).place;
    for (const std::string& insert : listInserts(name))
        moveItem(insert, trf);
}

// Signs stay on the face of their wall.
void Room::setType(const std::string& name, int type) {
    RoomItem& item = items.at(name);
    // The exchange stores the new type and returns the old one. From 0.5 to 0.8 the wall grows by
    // 0.3, half of it on either side, so its face and the signs on it move out by 0.15 along their
    // own Z. The top of a slab stays where it is, and so do its signs.
    const double growth = kThicknesses[type] - kThicknesses[std::exchange(item.type, type)];
    for (const std::string& insert : listInserts(name))
        if (RoomItem& sign = items.at(insert); sign.kind == RoomItem::Sign && item.kind == RoomItem::Wall)
            sign.place = sign.place * Trf::translation({0, 0, growth / 2});
}

void Room::setHeight(const std::string& name, double value) {
    RoomItem& item = items.at(name);
    const double rise = value - std::exchange(item.value, value);
    // Signs lie on top of the slab and rise with it: from 0.5 to 1.5 they go up by 1. The height
    // of a wall doesn't affect what is in it.
    if (item.kind == RoomItem::Slab)
        for (const std::string& insert : listInserts(name))
            moveItem(insert, Trf::translation({0, 0, rise}));
}

void Room::eraseItem(const std::string& name) {
    // Windows go with their wall. Other inserts stay where they are and merely lose their carrier.
    for (const std::string& insert : listInserts(name))
        if (items[insert].kind == RoomItem::Window)
            items.erase(insert);
        else
            items[insert].wall = "";
    items.erase(name);
}

// The item must have a carrier that still exists, otherwise `at` throws. In the carrier's
// coordinates, a sign on a slab has to be on its top, at the set distance from the straight edge
// and facing up. On a wall it has to be on the face on the side of positive y and face away from
// it.
bool Room::isOnWall(const std::string& sign) const {
    const RoomItem &item = items.at(sign), &wall = items.at(item.wall);
    const Trf onWall = wall.place.invert() * item.place;
    if (wall.kind == RoomItem::Slab)
        return std::fabs(onWall.getOrigin().y - kSignInSlab) < 1e-6 &&
               std::fabs(onWall.getOrigin().z - wall.value) < 1e-6 && onWall.getZ().z > 1 - 1e-6;
    return std::fabs(onWall.getOrigin().y - getThickness(wall) / 2) < 1e-6 && onWall.getZ().y > 1 - 1e-6;
}

bool Room::isInWall(const std::string& name) const {
    const std::string wall = items.at(name).wall;
    // Windows take up 2.2 to either side and other inserts 1.2. A window at 5 covers 2.8 to 7.2,
    // so a sign at 8, which begins at 6.8, overlaps it, but one at 9 doesn't.
    const auto getSpan = [&](const RoomItem& item) {
        const double at = items.at(wall).place.invert().mapPoint(item.place.getOrigin()).x,
                     half = item.kind == RoomItem::Window ? 2.2 : 1.2;
        return std::pair(at - half, at + half);
    };
    const auto [from, to] = getSpan(items.at(name));
    const XYZ middle = items.at(wall).place.invert().mapPoint(items.at(name).place.getOrigin());
    const bool isThere = items.at(name).kind == RoomItem::Sign ? isOnWall(name) : std::fabs(middle.y) < 1e-6;
    // The span must lie within the length of the carrier and be clear of all its other inserts.
    // Heights don't count, so a sign above a window is an overlap too.
    return isThere && from > 0 && to < items.at(wall).length &&
           std::ranges::all_of(listInserts(wall), [&, from = from, to = to](const auto& other) {
               const auto [first, last] = getSpan(items.at(other));
               return other == name || last < from || first > to;
           });
}

Findings Room::expect(const std::vector<double>& levels) const {
    Findings expected;
    for (const auto& [name, item] : items) {
        std::vector<Corners>& solids = expected.solids[name];
        const int own = level + item.step;
        const Trf inBuilding = getPlace(levels, item.step);
        // The level one storey further up is read for all kinds, not just for posts, so the list
        // of levels must reach that far.
        for (const Corners& solid : makeSolids(item, levels[own + kLevelsPerStorey] - levels[own]))
            solids.push_back(moved(solid, inBuilding * item.place));
        // A hole adds corners to the solid of its wall, so they join those of the wall's single
        // box. The window has solids of its own under its own name.
        if (item.kind == RoomItem::Wall)
            for (const std::string& insert : listInserts(name))
                if (const RoomItem& window = items.at(insert); window.kind == RoomItem::Window)
                    for (const XYZ& corner : moved(makeOpening(window, item), inBuilding * window.place))
                        solids[0].push_back(corner);
    }
    return expected;
}

void prepareRooms() {
    // Building the project loads the house families, so they are drawn before. Further calls keep
    // the existing project.
    drawHouseFamilies();
    if (!getProject())
        getProject() = std::make_unique<RoomProject>();
}

void openRooms(Site& site, const std::vector<double>& levels) {
    // The elements keep their ids in the saved file, so what was noted while drawing the project
    // can be looked up in the opened one.
    site.ids = getProject()->ids;
    site.doc = DocumentFile::open(getProject()->path()).document;
    site.change([&] {
        // Just the regular levels are moved, and the landings stay at their heights. The list must
        // have a height for every regular level.
        for (int i = 0; i < kNumLevels; ++i)
            raiseLevel(site, i, levels[i]);
    });
}

// A roll of 0 lowers the level by 0.5, 2 leaves it at its regular height and 4 raises it by 0.5.
double rollLevel(Dice* dice, int level) { return kHalfStorey * level + 0.25 * (dice->roll(5) - 2); }

std::vector<double> rollLevels(Dice* dice, bool areStoreysEqual) {
    std::vector<double> levels;
    for (int i = 0; i < kNumLevels; ++i)
        levels.push_back(areStoreysEqual ? kHalfStorey * i : rollLevel(dice, i));
    return levels;
}

double rollValue(Dice* dice, RoomItem::Kind kind) { return kKinds[kind].lowest + kKinds[kind].step * dice->roll(5); }

RoomItem rollItem(Dice* dice, RoomItem::Kind kind, const XYZ& at, int step) {
    // The height counts from the item's own level. A roof thus starts 2 below the level after that
    // of the room, whatever its step: kHalfStorey - 2 for step 0, and -2 for step 1, whose own
    // level is that next one.
    const double height = kind == RoomItem::Beam   ? kBeamHeight
                          : kind == RoomItem::Pipe ? kPipeHeight
                          : kind == RoomItem::Roof ? kHalfStorey * (1 - step) - kEavesBelowNext
                                                   : 0;
    // Braces evaluate their contents from left to right, so the type is rolled before the value
    // and a seed gives the same item everywhere.
    RoomItem item{kind, dice->roll(2), rollValue(dice, kind), Trf::translation(at + XYZ(0, 0, height)), ""};
    item.step = step;
    // Rolled nevertheless, so a post uses up as many rolls as other kinds.
    if (kind == RoomItem::Post)
        item.type = 0;
    return item;
}

void putInWall(const Room& room, const std::string& wall, double along, RoomItem* item) {
    const RoomItem& carrier = room.items.at(wall);
    item->wall = wall;
    // The insert must count from the same level as its carrier, since its place is derived from
    // the carrier's. The place it had before is dropped.
    item->step = carrier.step;
    item->place = carrier.place * Trf::translation({along, 0, 0});
    // On a slab the sign keeps the slab's axes and lies on its top. On a wall its Y points up and
    // its Z out of the face, and X runs against the wall so that the axes stay right-handed.
    if (carrier.kind == RoomItem::Slab)
        item->place = item->place * Trf::translation({0, kSignInSlab, carrier.value});
    else if (item->kind == RoomItem::Sign)
        item->place = item->place * Trf({-1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, getThickness(carrier) / 2, kSignHeight});
}

RoomItem Room::withDrawnPlace(RoomItem item) const {
    // The drawn place is found in the coordinates of the room's way and then taken back into the
    // room. Applying the way again, as the formula does, gives exactly the drawn place, even if
    // the way mirrors.
    item.place = way.invert() * findDrawnPlace(way, item);
    return item;
}

// Expects a place that is already in the building. Except for the height of a wall, the value is
// left to drawItem. The result may be null.
static Element* drawWithoutValue(Site& site, const Trf& place, const Level* level, const Level* next,
                                 const RoomItem& item, const Element* wall) {
    ADocument* doc = site.doc.get();
    Drawing drawing(doc);
    const ElementId typeId = findType(site, item.kind, item.type);
    const auto* type = doc->getElementAs<ElementType>(typeId);
    const XYZ from = place.getOrigin(), to = place.mapPoint({item.length, 0, 0});
    switch (item.kind) {
        case RoomItem::Wall:
            return makeNewWall(WallClass::Basic, doc, GLine(from, to), typeId, level->getId(), item.value);
        case RoomItem::Beam:
            return drawing.placeAlong(type, from, to);
        case RoomItem::Pipe:
            return drawing.draw(new MEPCurve(doc, ConnectorDomainType::Piping, from, to));
        case RoomItem::Slab: {
            std::vector<XYZ> corners;
            for (const XYZ& corner : makeSlabOutline(item))
                corners.push_back(place.mapPoint(corner));
            return Floor::create(doc, typeId, drawing.addSketch(drawing.addSketchPlane(level), corners));
        }
        case RoomItem::Roof: {
            // The profile needs a vertical plane through the start of the roof, at a right angle
            // to its Y. The roof then extends from there by its depth, as the block in the formula
            // does.
            const auto* plane = drawing.draw(new RefPlane(doc, ElementId(), Plane(place.getY(), from)));
            auto* profile = drawing.draw(new Sketch(doc, drawing.addSketchPlane(plane)->getId()));
            profile->addCurve(Owner<GCurve>(new GLine(from, place.mapPoint(kSlope))));
            auto* roof = ProfileRoof::create(doc, typeId, profile, 0, kRoofDepth);
            if (item.step == 0)  // otherwise it finds the next level, which is nearer
                roof->setAssocLevelIdIfSupported(level->getId());
            return roof;
        }
        case RoomItem::Series:
            // The count of 3 includes the desk that is placed first, in line with the three places
            // in makeSolids.
            return BaseArray::create(doc, {drawing.place(type, from)->getId()}, Trf::translation(kDeskStep), 3);
        case RoomItem::Pair: {
            const ElementId first = drawing.place(type, from)->getId();
            return ElementGroup::create(doc, {first, drawing.place(type, from + kDeskStep)->getId()}, "Pair");
        }
        default: {
            auto* placed = asKindOf<FamilyInstance>(drawing.place(type, from, wall));
            // The lower and upper level determine the height of a post, which has no value to set.
            if (placed && item.kind == RoomItem::Post)
                placed->setRefIds({level->getId(), next->getId()});
            // The group is returned in place of the component. Setting a value or type still
            // reaches the component, since changeDesks goes through the members of a group.
            if (placed && item.isNested)
                return ElementGroup::create(doc, {placed->getId()}, "Insert");
            return placed;
        }
    }
}

Element* drawItem(Site& site, const Room& room, const std::vector<double>& levels, const RoomItem& item,
                  const Element* wall) {
    const auto getLevel = [&](int level) { return site.get<Level>("level " + std::to_string(level)); };
    const int own = room.level + item.step;
    Element* drawn = drawWithoutValue(site, room.getPlace(levels, item.step) * item.place, getLevel(own),
                                      getLevel(own + kLevelsPerStorey), item, wall);
    // The value is set once the element exists, because most kinds are created without it. If
    // nothing was drawn, there is nothing to set.
    if (drawn)
        site.expect(setValueOf(drawn, item.kind, item.value), "setting the value");
    return drawn;
}

// Changes the desks of a group in a modification of it, and only the first desk of a row.
static Err changeDesks(Element* element, const std::function<Err(Element*)>& change) {
    ADocument* doc = element->getDocument();
    // The formula gives all desks of a row the same type and value, so the comparison relies on
    // the row passing the change on.
    if (const auto* row = asKindOf<BaseArray>(element))
        return change(doc->getElement(row->getMember(0)[0]));
    auto* group = asKindOf<ElementGroup>(element);
    if (!group)
        return change(element);
    Err err = group->beginModification();
    // Members that aren't components are skipped, and after the first error no further desk is
    // changed.
    for (const auto& [index, id] : group->getMembers())
        if (Element* desk = doc->getElementAs<FamilyInstance>(id); desk && !err)
            err = change(desk);
    return err ? err : group->finishModification();
}

// What the value means depends on the kind: a height, a distance from the level, an extension or a
// diameter. The kind must fit the element, as the casts don't check it.
Err setValueOf(Element* element, RoomItem::Kind kind, double value) {
    switch (kind) {
        case RoomItem::Wall:
            return static_cast<VWall*>(element)->setHeight(value);
        case RoomItem::Slab:
            return static_cast<SketchedHost*>(element)->setHeightAboveLevel(value);
        case RoomItem::Beam:
            return setNumber(element, END_EXTENSION, value);
        case RoomItem::Pipe:
            static_cast<MEPCurve*>(element)->setProfile(ConnectorProfileType::Round, value, value);
            return Err_Success;
        case RoomItem::Post:
        case RoomItem::Roof:
            return Err_Success;
        default:
            return changeDesks(element, [=](Element* each) {
                // The parameter is looked up through the type of the very component, since the
                // families of desks, signs and windows each bring their own "Height".
                const auto* type = each->getDocument()->getElementAs<ElementType>(each->getTypeId());
                return setNumber(each, Drawing(each->getDocument()).findParameter(type, "Height"), value);
            });
    }
}

Err setTypeOf(const Site& site, Element* element, RoomItem::Kind kind, int type) {
    const ElementId typeId = findType(site, kind, type);
    // Walls, slabs and single components are changed directly, rows and groups through their
    // desks.
    return changeDesks(element, [=](Element* each) { return each->changeTypeIdInternal(typeId, nullptr, false); });
}

std::vector<ElementId> listParts(const Element& element) {
    // A set, so that an id is listed once even if it is found in several ways. The element itself
    // is included.
    kvo::Set<ElementId> parts{element.getId()};
    if (const auto* row = asKindOf<BaseArray>(&element))
        parts.merge(row->listMembers());
    else if (const auto* group = asKindOf<ElementGroup>(&element))
        group->getGroupHelper()->insertMemberIds(&parts);
    return {parts.begin(), parts.end()};
}

// Rows and groups don't count themselves, but their desks do, one by one. Elements inside a family
// are left out.
bool isRoomItem(const Element& element) {
    return !element.isInAFamily() &&
           (asKindOf<FamilyInstance>(&element) || asKindOf<HostObj>(&element) || asKindOf<MEPCurve>(&element));
}

std::vector<Corners> findItemSolids(const Element& element) {
    const auto* pipe = asKindOf<MEPCurve>(&element);
    // The two ends have the same form as the formula's solid for a pipe, so both can be compared
    // like any other corners.
    return pipe ? std::vector<Corners>{{pipe->getEnd(0), pipe->getEnd(1)}} : findSolids(&element);
}
