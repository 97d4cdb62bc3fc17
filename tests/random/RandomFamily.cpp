/*
 * Composes a family from dice rolls, and gives its constructions the helpers that they draw with.
 * The protected constructor rolls parameters first, then planes; the public one builds on it and
 * rolls further constructions that pick from those planes. A construction joins one list, and its
 * index there is the piece number by which others need it. Drawing comes later, on a Sheet, whose
 * helpers report a failure to the site and carry on.
 */
#include "RandomFamily.h"

#include "NestedParts.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/PEP.h"

#include <cmath>

void ExpectedShape::add(const ExpectedShape& other, const Trf& place) {
    for (const Corners& solid : other.solids)
        solids.push_back(moved(solid, place));
    for (const Outlet& outlet : other.outlets)
        outlets.push_back({place.mapPoint(outlet.at), place.mapVector(outlet.facing)});
}

// ---- Drawing --------------------------------------------------------------------------------------------------------
ElementType* Sheet::findPart(const std::string& name) { return findNestedPart(site, this, name); }
// The witness direction is the next axis in the cycle, so Z (2) takes X (0). Returns null after
// reporting, which the callers here have to check.
LinearConstraint* Sheet::measure(int axis, const Arr<GeomRef>& refs) {
    auto* dimension = LinearConstraint::create(paper, refs, vecGetBasis(axis), vecGetBasis((axis + 1) % 3));
    if (!dimension)
        site.fail("no dimension");
    return dimension;
}
void Sheet::lock(int axis, const GeomRef& first, const GeomRef& second) {
    if (LinearConstraint* dimension = measure(axis, {first, second}))
        dimension->setSegLocked(evaluator, 0, true);
}
void Sheet::label(LinearConstraint* dimension, int parameter) {
    if (dimension)
        site.expect(dimension->setSegParamId(evaluator, 0, getParameter(parameter)), "setSegParamId");
}
void Sheet::spaceEvenly(int axis, const Arr<GeomRef>& refs) {
    if (LinearConstraint* dimension = measure(axis, refs))
        dimension->setSegsEqual(true);
}
void Sheet::bind(Element* element, ElementId property, int parameter) {
    site.expect(PEP::bindProp(element, property, getParameter(parameter)), "bindProp");
}

// ---- Rolling --------------------------------------------------------------------------------------------------------
RandomFamily::RandomFamily(int seed, OnlyPlanes) : dice(seed) {
    rollParameters();
    for (const int axis : {0, 1, 2})
        addFirstPlane(axis);
    // A labelled plane starts from one already there, so the first planes must exist by now.
    for (const int axis : {0, 1, 2}) {
        addLabelledPlane(axis);
        addPlane(axis);
        addPlane(axis);
    }
    for (const int axis : {0, 1, 2})
        if (dice.roll(4) == 0)
            moveOrigin(axis);
    for (const int axis : {0, 1, 2})
        if (dice.roll(4) == 0)
            addFreePlane(axis);
}
RandomFamily::RandomFamily(int seed) : RandomFamily(seed, OnlyPlanes()) {
    static constexpr void (RandomFamily::*kConstructions[])() = {
        &RandomFamily::addBox,          &RandomFamily::addPerforatedBoard,
        &RandomFamily::addBlend,        &RandomFamily::addSweep,
        &RandomFamily::addText,         &RandomFamily::addOutletOnBox,
        &RandomFamily::addOutletOnPart, &RandomFamily::addNozzle,
        &RandomFamily::addLeaf,         &RandomFamily::addForearm,
        &RandomFamily::addPartOnLeaf,   &RandomFamily::addSlat,
        &RandomFamily::addPart,         &RandomFamily::addChosenCube,
        &RandomFamily::addRow,          &RandomFamily::addRing,
    };
    // Eight attempts, not eight constructions: an add function returns without a trace if it finds
    // no suitable planes.
    for (int i = 0; i < 8; ++i)
        (this->*dice.pick(kConstructions))();
}

// The second plane lies above the first by more than `minDistance`, judged by the drawn values
// only. Other values can bring them closer, which `fits` has to catch. Gives up after 30 pairs.
std::optional<std::array<PlaneAt, 2>> RandomFamily::pickPlanes(int axis, double minDistance) {
    for (int i = 0; i < 30; ++i)
        if (const std::array planes{pickPlane(axis), pickPlane(axis)};
            planes[1].at(drawn) - planes[0].at(drawn) > minDistance)
            return planes;
    return {};
}

// Planes are told apart by name, so a copy doesn't count as its own neighbour. With planes at 1
// and 1.15, neither is alone.
bool RandomFamily::isAlone(const PlaneAt& plane) const {
    return std::ranges::none_of(m_planes[plane.axis], [&](const PlaneAt& other) {
        return other.name != plane.name && std::fabs(other.at(drawn) - plane.at(drawn)) < 0.2;
    });
}

// Whatever moved the origin is needed by all that is added afterwards. Returns the index of the
// new piece.
int RandomFamily::add(Construction construction) {
    construction.needs.insert(m_originPieces.begin(), m_originPieces.end());
    constructions.push_back(std::move(construction));
    return getNextPiece() - 1;
}
