/*
 * Draws the families of doors and windows so that they can be resized, and a small knob to go with
 * them. The constructor sets up four planes around the opening, ties their distances to the width
 * and height, and locks the lines of opening, frame and leaf to the nearest plane, so a new value
 * moves the planes and they take the shapes along. The knob and the swing are added to the
 * finished family afterwards, since they build on the planes and the leaf that the constructor
 * leaves in members. Everything is drawn in a document that the caller provides.
 */
#include "InsertFamily.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/Millimetres.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/VWall.h"

#include <cmath>
#include <numbers>

namespace {
constexpr double kFrameDepth = 150 * kMm, kLeafDepth = 40 * kMm;
constexpr double kKnobInset = 70 * kMm, kKnobHeight = 1000 * kMm;
// Plans show the open door instead.
FamElemVisibility getAllButPlans() {
    // Starts with everything visible and takes away the plan alone.
    FamElemVisibility visibility(true);
    visibility.set(FamElemVisibility::Bit::Plan, false);
    return visibility;
}
}  // namespace

void drawKnobFamily(ADocument* doc) {
    Drawing drawing(doc);
    initStyleSettings(doc, UnitSystem::Metric);
    // This makes the document a family, so it has to come before the owner family is asked for.
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), OST_GenericModel);
    asKindOf<Family>(doc->getOwnerFamilyBase())->setShared(true);
    // The knob is 60 mm square and reaches 100 mm to both sides of the plane y = 0, enough to
    // stick out of the leaf, which lies between y = 35 and 75.
    const double half = 30 * kMm, depth = 100 * kMm;
    const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(1, 0));
    ExtrusionElem::create(
        doc, drawing.addSketch(plane, {{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}}), -depth,
        depth);
}

InsertFamily::InsertFamily(ADocument* doc, ElementId category, double w, double h, double sill, double frameWidth)
    : Drawing(doc), m_isDoor(category == OST_Doors), m_frameWidth(frameWidth) {
    initStyleSettings(doc, UnitSystem::Metric);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), category);
    auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    width = addParameter("Width", w);
    height = addParameter("Height", h);
    // Each instance can have its own height, while the width is the same for all instances of a
    // type.
    family->getDefaultParamsForWrite()->setInstanceParam(height, true);

    const double left = -w / 2, right = w / 2, top = sill + h;
    RefPlane *middle = findPlane(FamilyPredefRef::CenterLeftRight),
             *center = findPlane(FamilyPredefRef::CenterFrontBack);
    for (RefPlane* plane : {middle, center})
        plane->setDefinesOrigin(true);  // instances are placed where the two planes intersect
    // The order of the edges is a rule that addLoop relies on: bottom and top are two apart, and
    // so are right and left. The corners below start at the bottom left, so edge i runs from
    // corner i to the next one.
    m_edges[0] = addPlane(2, sill, "Bottom");
    m_edges[1] = addPlane(0, right, "Right");
    m_edges[2] = addPlane(2, top, "Top");
    m_edges[3] = addPlane(0, left, "Left");
    // These names let dimensions find the sides of the opening.
    constexpr FamilyPredefRef::RefName kSides[] = {FamilyPredefRef::Bottom, FamilyPredefRef::Right,
                                                   FamilyPredefRef::Top, FamilyPredefRef::Left};
    for (int i = 0; i < 4; ++i)
        m_edges[i]->setReferenceName(kSides[i]);
    const XYZ corners[] = {{left, 0, sill}, {right, 0, sill}, {right, 0, top}, {left, 0, top}};
    std::copy(corners, corners + 4, m_corners);
    // Equal segments on both sides of the middle keep the opening centred when the width changes.
    const Arr<GeomRef> across = {refTo(m_edges[3]), refTo(middle), refTo(m_edges[1])};
    LinearConstraint::create(doc, across, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
    addDimension(m_edges[3], m_edges[1], {1, 0, 0})->setSegParamId(evaluator, 0, width);
    addDimension(m_edges[0], m_edges[2], {0, 0, 1})->setSegParamId(evaluator, 0, height);

    // If the wall is no higher than the gate, the opening would leave nothing of it.
    if (auto* wall = doc->getElementAs<VWall>(family->getDummyRefId(0)); wall && wall->getHeight() < top + frameWidth)
        wall->setHeight(top + frameWidth);
    const SketchPlane* plane = addSketchPlane(center);
    Opening::create(doc, family->getDummyRefId(0), addOutline(plane, {corners, corners + 4}));  // in the wall
    addFrame(plane);
    // The leaf of a door starts at the very bottom, that of a window above the lower part of the
    // frame. With a frame of 50, a door of 900 x 2100 gets a leaf 800 wide and 2050 high.
    const XYZ dx(frameWidth, 0, 0), dz(0, 0, frameWidth), low = m_isDoor ? XYZ() : dz;
    VarSketch* leaf =
        addOutline(plane, {corners[0] + dx + low, corners[1] - dx + low, corners[2] - dx - dz, corners[3] + dx - dz});
    // The leaf is flush with the frame on the +Y side. It is kept because addSwing hides it in
    // plans.
    m_leaf = ExtrusionElem::create(doc, leaf, kFrameDepth / 2 - kLeafDepth, kFrameDepth / 2);
}

RefPlane* InsertFamily::findPlane(FamilyPredefRef::RefName name) const {
    for (const ElementId id : paper->getAllElementIds())
        if (auto* plane = paper->getElementAs<RefPlane>(id); plane && plane->getReferenceName() == name)
            return plane;
    // No plane has this name. Otherwise the first match was returned.
    return nullptr;
}

// Frames surround windows on all sides, but doors have no threshold.
void InsertFamily::addFrame(const SketchPlane* plane) {
    const XYZ dx(m_frameWidth, 0, 0), dz(0, 0, m_frameWidth), *const outer = m_corners;
    // In the same order as the outer corners. Doors use only the upper two, 2 and 3.
    const std::vector<XYZ> inner = {outer[0] + dx + dz, outer[1] - dx + dz, outer[2] - dx - dz, outer[3] + dx - dz};
    VarSketch* sketch = nullptr;
    if (m_isDoor) {
        // A single loop in the shape of a gate: up the inner left side, across under the head,
        // down the inner right side and back around the outside.
        sketch = addOutline(plane,
                            {outer[0], outer[0] + dx, inner[3], inner[2], outer[1] - dx, outer[1], outer[2], outer[3]});
    } else {
        sketch = addOutline(plane, {outer, outer + 4});
        // The second loop within the first leaves the hole for the leaf.
        addLoop(sketch, inner);
    }
    ExtrusionElem::create(paper, sketch, -kFrameDepth / 2, kFrameDepth / 2);
}

VarSketch* InsertFamily::addOutline(const SketchPlane* plane, const std::vector<XYZ>& corners) {
    VarSketch* sketch = draw(new VarSketch(paper, plane->getId()));
    addLoop(sketch, corners);
    return sketch;
}

// Each line keeps its distance from the nearest plane.
void InsertFamily::addLoop(VarSketch* sketch, const std::vector<XYZ>& corners) {
    // The remainder closes the loop by joining the last corner to the first.
    for (size_t i = 0; i < corners.size(); ++i) {
        const XYZ from = corners[i], to = corners[(i + 1) % corners.size()];
        const CurveElem* line = sketch->addCurve(Owner<GCurve>(new GLine(from, to)));
        // The coordinate that stays the same along the line: z for level lines, x for upright
        // ones. Lines have to be parallel to one of these axes, as slanting ones have no such
        // coordinate.
        const int axis = std::abs(to.x - from.x) > std::abs(to.z - from.z) ? 2 : 0;
        const int first = axis == 2 ? 0 : 1;
        const auto getDistance = [&](int edge) { return std::abs(m_edges[edge]->getOrigin()[axis] - from[axis]); };
        // With a width of 900 and a frame of 50, the inner line at x = 400 is 50 from the right
        // plane and 850 from the left one, so it goes with the right one. At equal distances the
        // top or left plane is taken.
        const int edge = getDistance(first) < getDistance(first + 2) ? first : first + 2;
        addDimension(m_edges[edge], line, vecGetBasis(axis), sketch, true);
    }
}

void InsertFamily::addKnob(const ElementType* type) {
    // For a door of 900 with a frame of 50, the leaf ends at x = 400 and the knob sits at 330.
    const double leaf = m_edges[1]->getOrigin().x - m_frameWidth;  // for the current type
    const XYZ at(leaf - kKnobInset, 0, kKnobHeight);
    auto* knob = asKindOf<FamilyInstance>(place(type, at));
    if (knob)
        knob->setVisibility(getAllButPlans());
    // Locking the knob's middle to the right plane keeps it at the same distance from the edge of
    // the leaf when the width changes.
    GeomRef middle;
    if (knob &&
        knob->convertPickToGeomRef(*knob->getReferences(FamilyInstanceReferenceType::CenterLeftRight)[0], &middle))
        LinearConstraint::create(paper, {refTo(m_edges[1]), middle}, {1, 0, 0}, {0, 0, 1})
            ->setSegLocked(evaluator, 0, true);
}

void InsertFamily::addSwing() {
    m_leaf->setVisibility(getAllButPlans());

    // Doors open inwards, because the leaf is on that side. A plane at a distance of the door's width behind the wall
    // holds the end of the swing.
    const double left = m_edges[3]->getOrigin().x, out = m_edges[1]->getOrigin().x - left, face = -kFrameDepth / 2,
                 reach = out - 2 * m_frameWidth;
    // The leaf shortens with the width, and so does the distance of this plane. For 900 and a
    // frame of 50, the leaf ends at y = -75 - 800 = -875, 25 mm before the plane at -900. For 1000
    // it is -975 and -1000, so a locked distance of 25 stays right.
    const RefPlane* front = addPlane(1, -out, "Swing");
    addDimension(findPlane(FamilyPredefRef::CenterFrontBack), front, {0, 1, 0})->setSegParamId(evaluator, 0, width);
    const XYZ hinge(left + m_frameWidth, face, 0), open = hinge - XYZ(0, reach, 0);
    const SketchPlane* floor = addSketchPlane(addPlane(2, 0));
    const auto addCurve = [&](GCurve* curve) {
        return CurveElem::create(paper, Owner<GCurve>(curve), floor->getId(), CurveElem::Type::Symbolic)->getId();
    };
    const ElementId leaf = addCurve(new GLine(hinge, open));
    // The arc starts at the edge of the closed leaf, in direction +X from the hinge, and ends
    // after a quarter turn where the open leaf ends.
    const ElementId arc = addCurve(new GArc(hinge, {1, 0, 0}, {0, -1, 0}, reach, 0, std::numbers::pi / 2));
    // Locks one end of a curve at its present distance from a plane, measured along the given
    // direction.
    const auto hold = [&](const RefPlane* plane, ElementId curve, int end, const XYZ& way) {
        LinearConstraint::create(paper, {refTo(plane), GeomRef(curve, -1, end)}, way, {0, 0, 1})
            ->setSegLocked(evaluator, 0, true);
    };
    const XYZ along(1, 0, 0), away(0, 1, 0);
    // Both ends of the open leaf are held to the left plane, so it stays at right angles to the
    // wall. Only its far end follows the swing plane, because the hinge keeps its y at every
    // width.
    for (const int end : {0, 1})
        hold(m_edges[3], leaf, end, along);
    hold(front, leaf, 1, away);
    hold(m_edges[1], arc, 0, along);
    hold(m_edges[3], arc, 1, along);
    hold(front, arc, 1, away);
}
