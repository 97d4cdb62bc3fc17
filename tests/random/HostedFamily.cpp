/*
 * Rolls random families for hosts, draws them in family documents and predicts the boxes they
 * should produce. Drawing and prediction both get their coordinates from `getPosition`, which
 * turns an edge into a number for given sizes and a host thickness. The author draws with the
 * sizes of the first type: parameters come first, then the sample host, the planes that are
 * dimensioned with these parameters, and finally the opening and parts that are locked to the
 * planes. `save` runs this in a new document and adds the types afterwards, using the parameters
 * the author has kept.
 */
#include "HostedFamily.h"

#include "Family/Family.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GLine.h"
#include "Site.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>
#include <span>

namespace {

// None of the thicknesses in `HostedState::kThicknesses`, so a family on a real host has to adapt
// to a thickness it wasn't drawn with.
constexpr double kSampleThickness = 0.5;
// From one edge to the other, without offsets. It also serves as the outline of openings.
constexpr Edge kWhole[] = {{Edge::Low}, {Edge::High}};

// In openings.
constexpr Part kInserts[] = {
    {"lining", {{kWhole[0], kWhole[1]}, {kWhole[0], kWhole[1]}, {{Edge::Back}, {Edge::Face}}}},
    {"frame", {{kWhole[0], kWhole[1]}, {kWhole[0], kWhole[1]}, {{Edge::Middle, -0.15}, {Edge::Middle, 0.1}}}},
    {"leaf",
     {{{Edge::Low, 0.2}, {Edge::High, -0.2}}, {{Edge::Low}, {Edge::High, -0.2}}, {{Edge::Face, -0.1}, {Edge::Face}}}},
    {"sill", {{{Edge::Low, -0.1}, {Edge::High, 0.1}}, {{Edge::Low, -0.1}, {Edge::Low}}, {{Edge::Face}, {Edge::Front}}}},
    {"handle",
     {{{Edge::High, -0.4}, {Edge::High, -0.3}},
      {{Edge::Low, 0.5}, {Edge::Low, 0.8}},
      {{Edge::Face}, {Edge::Face, 0.2}}}},
};
// On hosts without openings.
constexpr Part kFixtures[] = {
    {"body", {{kWhole[0], kWhole[1]}, {kWhole[0], kWhole[1]}, {{Edge::Face}, {Edge::Front}}}},
    {"foot",
     {{{Edge::Low, 0.1}, {Edge::High, -0.3}},
      {{Edge::Low}, {Edge::Low, 0.3}},
      {{Edge::Face, 0.1}, {Edge::Front, -0.1}}}},
    {"front", {{kWhole[0], {Edge::High, -0.2}}, {{Edge::Low, 0.2}, {Edge::High}}, {{Edge::Front}, {Edge::Front, 0.1}}}},
    {"rail",
     {{{Edge::High, -0.1}, {Edge::High}},
      {{Edge::High, -0.3}, {Edge::High}},
      {{Edge::Middle, 0.9}, {Edge::Middle, 1}}}},  // not in sockets, which don't reach the middle of the wall
};

// On worktops, which they cut.
constexpr Part kSinks[] = {
    {"bowl",
     {{{Edge::Low, 0.1}, {Edge::High, -0.1}},
      {{Edge::Low, 0.1}, {Edge::High, -0.1}},
      {{Edge::Face, -0.8}, {Edge::Face, -0.1}}}},
    {"rim", {{{Edge::Low, -0.1}, {Edge::High, 0.1}}, {kWhole[0], kWhole[1]}, {{Edge::Face}, {Edge::Face, 0.1}}}},
    {"tap",
     {{{Edge::High, -0.2}, {Edge::High}}, {{Edge::High, 0.1}, {Edge::High, 0.2}}, {{Edge::Face}, {Edge::Front}}}},
};
std::span<const Part> getParts(const HostedFamily& family) {
    // Worktops come first because their families have openings too, but need other parts than
    // those in walls and slabs.
    if (family.host == HostKind::Worktop)
        return kSinks;
    // Sockets get all fixtures but the last, the rail, so its position in the table matters.
    const std::span<const Part> fixtures(kFixtures);
    return family.hasOpening ? std::span<const Part>(kInserts) : family.isSocket ? fixtures.first(3) : fixtures;
}

// Directions are width, height and depth. On walls, height runs along z and depth along y, so 1
// becomes 2 and 2 becomes 1. On other hosts they are x, y and z as they stand.
int getAxis(HostKind host, int direction) {
    return direction == 0 || host != HostKind::Wall ? direction : 3 - direction;
}
// Which way components face, across the host.
double getRoomSide(HostKind host) { return host == HostKind::Wall || host == HostKind::Ceiling ? -1 : 1; }

// Draws a family on its sample host.
class HostedFamilyAuthor : Drawing {
public:
    // The family and its sizes are kept by reference, so the family must outlive the author.
    HostedFamilyAuthor(Site* site, ADocument* doc, const HostedFamily& family)
        : Drawing(doc), m_site(site), m_family(family), m_sizes(family.types[0]) {}

    // The order matters: labels need the parameters, depth planes are locked to the sample, and
    // outlines are dimensioned to planes that must already exist.
    void drawContent() {
        paper->getOwnerFamilyBase()->setWorkPlaneBased(m_family.isSocket);
        for (const int size : {Width, Height, Depth}) {
            m_params[size] = addParameter(kSizeNames[size], m_sizes[size]);
            m_site->expect(paper->getOwnerFamilyBase()->setInstanceParam(m_params[size], m_family.isOwn[size]),
                           "making a size the component's own");
        }
        // Makes versions of a family differ in their parameters as well: version 2 has "Extra 0"
        // and "Extra 1".
        for (int i = 0; i < m_family.version; ++i)
            addParameter(AString::format("Extra %d", i), 1);
        addSample();
        for (const int direction : {0, 1})
            addEdges(direction);
        addDepths();
        // With a sample, the opening is cut into it. Without one there is nothing to cut yet, so
        // the family gets an extrusion through the middle plane instead, and is allowed to cut
        // what it is placed on.
        if (m_family.hasOpening) {
            VarSketch* outline = addOutline(2, kWhole, kWhole, m_planes[2][Edge::Middle]);
            if (m_sample)
                Opening::create(paper, m_sample->getId(), outline);
            else
                ExtrusionElem::create(paper, outline, -1, 2, true);
            asKindOf<Family>(paper->getOwnerFamilyBase())->setCanCutWithUnattachedVoids(!m_sample);
        }
        for (const Part* part : m_family.parts)
            addPart(*part);
    }
    // Needs the parameters made by `drawContent`. Sizes that are the component's own get values
    // here too.
    void addTypes() {
        for (const int i : {0, 1}) {
            kvo::Map<ElementId, ParamStorage> values;
            for (const int size : {Width, Height, Depth})
                values[m_params[size]] = ParamStorage(m_family.types[i][size]);
            m_site->expect(addType(i ? "B" : "A", values), "adding a type");
        }
    }

private:
    int axisOf(int direction) const { return getAxis(m_family.host, direction); }
    double positionOf(int direction, const Edge& edge) const {
        return m_family.getPosition(direction, edge, m_sizes, kSampleThickness);
    }
    // The initial plane through the origin.
    RefPlane* findPlane(int axis) const {
        // Takes the first plane across the axis, whichever way it faces. So it has to be called
        // before other planes are added across this axis, as `addEdges` and `addDepths` do.
        for (const ElementId id : paper->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
            if (auto* plane = paper->getElementAs<RefPlane>(id); std::fabs(plane->getNrmVec()[axis]) > 0.9)
                return plane;
        return nullptr;
    }

    void addSample() {
        if (m_family.hasInitialWall()) {
            // Documents for doors and windows already contain a wall, and a second one would not
            // be the host of the family.
            const auto* family = asKindOf<Family>(paper->getOwnerFamilyBase());
            m_sample = paper->getElementAs<HostObj>(family->getDummyRefId(0));
            return;
        }
        // `m_sample` stays null, which the other methods take as a sign that there is no host.
        if (m_family.standsFreely())
            return;
        const ElementId layers = draw(new BasicWallType(paper, kSampleThickness, WallFunction::Exterior))->getId();
        const auto* level = paper->getElementAs<Level>(paper->getElementTable().getIds(Level::s_GetARunTimeClass())[0]);
        if (m_family.host == HostKind::Wall) {
            // Large enough for any roll: components reach at most 3.25 to a side, and 3 + 3.25 =
            // 6.25 up, before the small offsets of parts.
            m_sample = makeNewWall(WallClass::Basic, paper, GLine({-6, 0, 0}, {6, 0, 0}), layers, level->getId(), 12);
            return;
        }
        VarSketch* outline = addSketch(addSketchPlane(level), {{-6, -6, 0}, {6, -6, 0}, {6, 6, 0}, {-6, 6, 0}});
        // Worktops have returned above, so what remains is a roof.
        m_sample = m_family.host == HostKind::Floor     ? static_cast<HostObj*>(Floor::create(paper, layers, outline))
                   : m_family.host == HostKind::Ceiling ? static_cast<HostObj*>(Ceiling::create(paper, layers, outline))
                                                        : Roof::create(paper, layers, outline);
    }
    void addEdges(int direction) {
        const int axis = axisOf(direction);
        const XYZ way = vecGetBasis(axis);
        const double low = positionOf(direction, {Edge::Low}), high = positionOf(direction, {Edge::High});
        const HostedFamily::Growth growth = m_family.growth[direction];
        // There is no initial plane across z to use, so a height on a wall can't grow both ways,
        // as the constraint below needs the middle. `roll` makes sure of that, and sockets are
        // drawn on a level plane.
        RefPlane* middle = axis == 2 ? nullptr : findPlane(axis);
        RefPlane*(&edges)[4] = m_planes[direction];
        // The plane by which the family is placed stays where it is, and the opposite edge moves
        // when the size changes. With growth both ways, both edges are new and the equal segments
        // keep them centred.
        edges[Edge::Low] = middle && growth == HostedFamily::Upwards ? middle : addPlane(axis, low);
        edges[Edge::High] = middle && growth == HostedFamily::Downwards ? middle : addPlane(axis, high);
        if (growth == HostedFamily::BothWays)
            LinearConstraint::create(paper, {refTo(edges[Edge::Low]), refTo(middle), refTo(edges[Edge::High])}, way,
                                     vecGetBasis((axis + 1) % 3))
                ->setSegsEqual(true);
        label(edges[Edge::Low], edges[Edge::High], way, direction);
    }
    void addDepths() {
        const int axis = axisOf(2);
        const XYZ way = vecGetBasis(axis);
        RefPlane*(&planes)[4] = m_planes[2];
        planes[Edge::Middle] = findPlane(axis);
        // Without a sample, the face is the middle plane itself and `Back` stays null. Only the
        // lining uses `Back`, and it only occurs in families with a sample.
        planes[Edge::Face] = planes[Edge::Middle];
        for (const int side : {Edge::Face, Edge::Back}) {
            if (!m_sample)
                break;
            planes[side] = addPlane(axis, positionOf(2, {side}));
            // `Face` is on the side of the room and `Back` opposite. On walls the room is at -Y,
            // so `Face` is locked to the low side and `Back` to the high one. These locks make
            // parts follow the thickness of the host.
            lock(way, findSide((side == Edge::Face) == (getRoomSide(m_family.host) > 0)), refTo(planes[side]));
        }
        planes[Edge::Front] = addPlane(axis, positionOf(2, {Edge::Front}));
        // Depth is measured from the face, so a thicker host pushes the front out instead of
        // shortening it.
        label(planes[Edge::Face], planes[Edge::Front], way, Depth);
    }
    GeomRef findSide(bool isHigh) {
        if (const auto* wall = asKindOf<VWall>(m_sample))
            return GeomRef(wall->getId(), wall->getSideFaceId(isHigh ? 0 : 1, true));
        // The slab has just been made, and its faces are needed now.
        EarlierCalls::settle(paper);
        Arr<int> faces;
        m_sample->getTopOrBottomFaces(isHigh, &faces);
        return m_sample->getGeomRefForGeomTag(faces[0]);
    }

    void label(const RefPlane* from, const RefPlane* to, const XYZ& way, int size) {
        m_site->expect(addDimension(from, to, way)->setSegParamId(evaluator, 0, m_params[size]), "labelling");
    }
    void lock(const XYZ& way, const GeomRef& from, const GeomRef& to) {
        // The last vector has to be across `way`: x for vertical dimensions and z for the others.
        LinearConstraint::create(paper, {from, to}, way, vecGetBasis(way.z > 0 ? 0 : 2))
            ->setSegLocked(evaluator, 0, true);
    }

    // A rectangle in a plane across `direction`, locked to the planes of its edges.
    VarSketch* addOutline(int direction, const Edge (&first)[2], const Edge (&second)[2], const RefPlane* plane) {
        // The two other directions in ascending order, e.g. 0 and 2 for 1. Callers must pass
        // `first` and `second` in the same order.
        const int directions[] = {direction == 0 ? 1 : 0, direction == 2 ? 1 : 2};
        const auto pointAt = [&](int i, int j) {
            XYZ point;
            point[axisOf(direction)] = plane->getOrigin()[axisOf(direction)];
            point[axisOf(directions[0])] = positionOf(directions[0], first[i]);
            point[axisOf(directions[1])] = positionOf(directions[1], second[j]);
            return point;
        };
        VarSketch* outline =
            addSketch(addSketchPlane(plane), {pointAt(0, 0), pointAt(1, 0), pointAt(1, 1), pointAt(0, 1)});
        // The curves at `first[0]`, `first[1]`, `second[0]` and `second[1]`, in this order. The
        // corners are drawn counterclockwise from (0, 0), so curve 3 closes the rectangle at
        // `first[0]` and curve 1 is opposite. It has to change with the order of the points above.
        const int lines[] = {3, 1, 0, 2};
        for (int i = 0; i < 4; ++i) {
            const int across = directions[i / 2];
            const Edge& edge = i < 2 ? first[i] : second[i - 2];
            addDimension(m_planes[across][edge.plane], outline->getCurveElem(lines[i]), vecGetBasis(axisOf(across)),
                         outline, true);
        }
        return outline;
    }
    // Extruded in any direction from the plane of one edge. The other end is locked to its plane.
    void addPart(const Part& part) {
        // Successive parts are extruded along width, height and depth in turn, so that all
        // directions occur.
        const int direction = m_numParts++ % 3, axis = axisOf(direction);
        const Edge(&ends)[2] = part.edges[direction];
        const RefPlane* plane = m_planes[direction][ends[0].plane];
        VarSketch* outline =
            addOutline(direction, part.edges[direction == 0 ? 1 : 0], part.edges[direction == 2 ? 1 : 2], plane);
        const auto measure = [&](const Edge& edge) {
            // Extrusions are measured along the normal of the sketch, which may point against the
            // axis. From a plane at 0.5, an edge at 2 is then at -1.5 rather than 1.5.
            return outline->getNorm()[axis] * (positionOf(direction, edge) - plane->getOrigin()[axis]);
        };
        const auto* form = ExtrusionElem::create(paper, outline, measure(ends[0]), measure(ends[1]));
        // The start needs no lock, as it keeps its distance from the plane of the sketch, which
        // moves with its edge.
        lock(vecGetBasis(axis), refTo(m_planes[direction][ends[1].plane]),
             GeomRef(form->getId(), form->getEndFaceId(1)));
    }

    Site* m_site;
    const HostedFamily& m_family;
    const Sizes& m_sizes;
    ElementId m_params[3];
    HostObj* m_sample = nullptr;
    // By direction and `Edge` plane. Low and high are used for width and height, and the other
    // planes for depth.
    RefPlane* m_planes[3][4] = {};
    int m_numParts = 0;
};

}  // namespace

std::pair<double, double> getSides(HostKind host, double thickness) {
    // Walls are centred on their line, floors hang below their level, and the rest rise from it. A
    // thickness of 0.5 gives -0.25 to 0.25, -0.5 to 0, and 0 to 0.5.
    const double low = host == HostKind::Wall ? -thickness / 2 : host == HostKind::Floor ? -thickness : 0;
    return {low, low + thickness};
}

HostedFamily HostedFamily::roll(Dice* dice, const std::string& name) {
    HostedFamily family;
    family.name = name;
    family.host = std::array{HostKind::Wall,    HostKind::Wall, HostKind::Floor,
                             HostKind::Ceiling, HostKind::Roof, HostKind::Worktop}[dice->roll(6)];
    const bool isWall = family.host == HostKind::Wall, isWorktop = family.host == HostKind::Worktop;
    // Two in three have openings, and those on worktops always do.
    family.hasOpening = dice->roll(3) || isWorktop;
    const bool isFurniture = family.host == HostKind::Floor && !family.hasOpening && dice->flip();
    family.category = isWorktop            ? OST_PlumbingFixtures
                      : isFurniture        ? OST_Furniture
                      : !isWall            ? OST_SpecialityEquipment
                      : !family.hasOpening ? OST_Casework
                      : dice->flip()       ? OST_Doors
                                           : OST_Windows;
    // Half of the casework turns into sockets. This must be known before the foot and the growth
    // are rolled, since sockets have no foot and may grow any way.
    family.isSocket = family.category == OST_Casework && dice->flip();
    if (family.isSocket)
        family.category = OST_ElectricalFixtures;
    else if (isWall && family.category != OST_Doors)
        family.foot = 1 + dice->roll(3);
    family.growth[0] = static_cast<Growth>(dice->roll(3));
    // Heights on walls start at the foot, as there is no plane to centre them on.
    family.growth[1] = isWall && !family.isSocket ? Upwards : static_cast<Growth>(dice->roll(3));
    const std::span<const Part> parts = getParts(family);
    for (const Part& part : parts)
        if (dice->flip())
            family.parts.push_back(&part);
    // A family without parts would have no solids to compare. The pointers lead into the constant
    // tables, so copies of a family can share them.
    if (family.parts.empty())
        family.parts.push_back(&dice->pick(parts));
    for (Sizes& sizes : family.types)
        for (double& size : sizes)
            size = 1.5 + 0.25 * dice->roll(8);
    for (bool& isOwn : family.isOwn)
        isOwn = dice->roll(3) == 0;
    return family;
}

std::string HostedFamily::describe() const {
    constexpr const char *kHosts[] = {"wall", "floor", "ceiling", "roof", "worktop"},
                         *kGrowths[] = {"low", "middle", "high"};
    // The names are found by the numeric values of the enums, so they must stay in the same order.
    std::string text = std::string(kHosts[static_cast<int>(host)]) +
                       (hasOpening ? ", cut by it"
                        : isSocket ? ", on its face"
                                   : "") +
                       ", placed by " + kGrowths[growth[0]] + " " + kGrowths[growth[1]] +
                       AString::format(", foot %g:", foot).c_str();
    for (const Part* part : parts)
        text += std::string(" ") + part->name;
    for (const int size : {Width, Height, Depth})
        text += AString::format(", %s%s %g or %g", isOwn[size] ? "own " : "", kSizeNames[size], types[0][size],
                                types[1][size])
                    .c_str();
    return text;
}

// The sizes, host and category stay the same, so components can keep their types when it is
// reloaded. Only the first growth is rolled again, because the second is bound to be upwards on
// walls. The new part may be one that the family already has.
HostedFamily HostedFamily::rollVersion(Dice* dice) const {
    HostedFamily next = *this;
    ++next.version;
    next.growth[0] = static_cast<Growth>(dice->roll(3));
    next.parts.push_back(&dice->pick(getParts(*this)));
    if (foot > 0)
        next.foot = 1 + dice->roll(3);
    return next;
}

bool HostedFamily::hasInitialWall() const { return category == OST_Doors || category == OST_Windows; }

bool HostedFamily::standsFreely() const { return host == HostKind::Worktop || category == OST_Furniture; }

void HostedFamily::save(Site* site) const {
    if (isSocket && host == HostKind::Wall) {  // drawn on a level plane
        // As a worktop it stands freely, with its face at 0 and its depth along z, so the
        // condition isn't met again in the call below. The parts have been chosen before, so they
        // remain those of a socket.
        HostedFamily drawn = *this;
        drawn.host = HostKind::Worktop;
        return drawn.save(site);
    }
    ADocument doc;
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    initStyleSettings(&doc, UnitSystem::Metric);
    module->initNewFamilyDocument(&doc, AString(), category);
    HostedFamilyAuthor author(site, &doc, *this);
    site->change([&] { author.drawContent(); }, &doc);
    // Only for families whose sample host was drawn by the author, so it must come after the
    // content. The types are added to the result.
    if (!hasInitialWall() && !standsFreely())
        module->initNewFamilyDocument(&doc, "Template", ElementId());
    site->change([&] { author.addTypes(); }, &doc);
    site->expect(DocumentFile::saveAs(&doc, site->pathOf(name)), "saving the family");
}

double HostedFamily::getPosition(int direction, const Edge& edge, const Sizes& sizes, double thickness) const {
    if (direction < 2) {
        // A size of 2 that grows both ways starts at -1, so a high edge with a distance of -0.2 is
        // at 0.8. The foot only raises the second direction.
        const double size = sizes[direction], low = growth[direction] == Upwards     ? 0
                                                    : growth[direction] == Downwards ? -size
                                                                                     : -size / 2;
        return low + (direction == 1 ? foot : 0) + (edge.plane == Edge::High ? size : 0) + edge.distance;
    }
    const double side = getRoomSide(host);
    const auto [low, high] = getSides(host, thickness);
    // Distances count towards the room, so they are subtracted on walls and ceilings. In a wall
    // 0.5 thick, the face is at -0.25, a depth of 2 puts the front at -2.25, and a handle 0.2 off
    // the face ends at -0.45.
    const double face = standsFreely() ? 0 : side > 0 ? high : low, back = side > 0 ? low : high;
    const double plane = edge.plane == Edge::Middle ? 0
                         : edge.plane == Edge::Back ? back
                         : edge.plane == Edge::Face ? face
                                                    : face + side * sizes[Depth];
    return plane + side * edge.distance;
}

Corners HostedFamily::makePart(const Part& part, const Sizes& sizes, double thickness) const {
    XYZ low, high;
    for (const int direction : {0, 1, 2}) {
        const int axis = getAxis(host, direction);
        // Where the room is on the negative side, depths decrease from the first edge to the
        // second, so `low` can be the greater one on that axis.
        low[axis] = getPosition(direction, part.edges[direction][0], sizes, thickness);
        high[axis] = getPosition(direction, part.edges[direction][1], sizes, thickness);
    }
    return makeBox(low, high);
}

std::vector<Corners> HostedFamily::makeSolids(const Sizes& sizes, double thickness) const {
    std::vector<Corners> solids;
    for (const Part* part : parts)
        solids.push_back(makePart(*part, sizes, thickness));
    return solids;
}

Corners HostedFamily::makeOpening(const Sizes& sizes, double thickness) const {
    if (!hasOpening)
        return {};
    // The depth edges are left at their defaults, since the loop below replaces these coordinates.
    Corners corners = makePart({"", {{kWhole[0], kWhole[1]}, {kWhole[0], kWhole[1]}, {}}}, sizes, thickness);
    const auto [low, high] = getSides(host, thickness);
    // An opening goes through the whole host, whatever the depth of the parts. Bit 1 of a corner's
    // index stands for y and bit 2 for z: corner 2 is on the high side of a wall, and corner 5 on
    // the top of a slab.
    for (size_t i = 0; i < corners.size(); ++i)
        corners[i][getAxis(host, 2)] = i >> (host == HostKind::Wall ? 1 : 2) & 1 ? high : low;
    return corners;
}
