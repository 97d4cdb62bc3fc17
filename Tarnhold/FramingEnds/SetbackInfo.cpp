// Reduces a wall, column, beam or brace to a centre curve and the long edges of its outline, and
// answers how such outlines cross. determineCurves must run first; it finds the centre curve
// before the edges, since walls derive their edges from it. projectDefiningCurves then overwrites
// both with their images in a plane, and filterCurves works on whatever is held at that moment.
// The rest describes the cross-section and builds an oriented box around a member. Curve-driven
// columns and the box share getSectionUpDirection, so outline and box are turned alike.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "FramingEnds/SetbackInfo.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SectionBox.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Positioning/GeomPosUtil.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

namespace {

constexpr double kQuarterTurn = 1.570796326794895;

bool isFraming(const FamilyInstance& inst) {
    const StructuralType::Enum type = inst.getStructType();
    return type == StructuralType::Beam || type == StructuralType::Brace;
}

// Checks only the angles. Mirrored axes pass, so flipped components are accepted, while a skewed
// frame is refused.
bool areSquare(const XYZ& x, const XYZ& y, const XYZ& z) {
    return vecsAreOrthogonal(x, y) && vecsAreOrthogonal(y, z) && vecsAreOrthogonal(z, x);
}

// The index is a bit mask: 4 picks high x, 2 high y and 1 high z. Corner 6 is thus (high x, high
// y, low z), and corners that differ in one bit share an edge of the box.
XYZ getCorner(const Outline& box, int index) {
    const XYZ &low = box.getMin(), &high = box.getMax();
    return {(index & 4 ? high : low).x, (index & 2 ? high : low).y, (index & 1 ? high : low).z};
}

// The transform of a component placed at a point, including its flips.
Trf getPlacementFrame(const FamilyInstance& inst, const XYZ& origin) {
    Trf frame = inst.getTrf();
    frame.setOrigin(origin);
    return frame;
}

}  // namespace

// ---- The curves of an element --------------------------------------------------------------------------------------

Err SetbackInfo::determineCurves() {
    // A missing element leads to a null driver, which determineCenterCurve refuses with
    // Err_InvalidInput.
    const Err err = determineCenterCurve(m_element ? m_element->getCurveDriver() : nullptr);
    return err ? err : determineDefiningCurves();
}

Err SetbackInfo::determineCenterCurve(const CurveDriver* driver) {
    const auto* inst = asKindOf<const FamilyInstance>(m_element);
    // Only columns may lack a driver. Their centre curve is the straight line from base to top.
    if (!driver) {
        XYZ base, top;
        if (!inst || inst->getStructType() != StructuralType::Column)
            return Err_InvalidInput;
        if (const Err err = inst->getEnds(&base, &top))
            return err;
        m_center = Owner<GCurve>(new GLine(base, top));
        return Err_Success;
    }
    Owner<GCurve> curve;
    if (asKindOf<const FamInstCurveDriver>(driver)) {
        // With justification enabled, the curve must come from the same source as the edges in
        // determineDefiningCurvesForFramers, or the two would be offset from each other.
        const Err err = inst && GeomPosUtil::isGeomJustificationEnabledForElement(inst)
                            ? GeomPosUtil::computeJustifiedCurve(inst, curve, false)
                            : driver->getCenterCurve(inst, curve, VCurveShiftDir::None, HCurveShiftDir::None);
        if (err)
            return Err_Failure;
    } else if (driver->getCurve()) {
        // Copied because the driver keeps its own curve, while m_center gets projected later.
        curve = driver->getCurve()->copy();
    }
    if (!curve)
        return Err_Failure;
    // Assigned only on success, so an earlier centre curve survives a failure.
    m_center = std::move(curve);
    return Err_Success;
}

Err SetbackInfo::determineDefiningCurves() {
    if (!m_element || !m_center)
        return Err_InvalidInput;
    if (asKindOf<const VWall>(m_element))
        return determineDefiningCurvesForWall();
    const auto* inst = asKindOf<const FamilyInstance>(m_element);
    if (inst && inst->getStructType() == StructuralType::Column)
        return determineDefiningCurvesForColumns(inst);
    return inst && isFraming(*inst) ? determineDefiningCurvesForFramers(inst) : Err_InvalidInput;
}

Err SetbackInfo::determineDefiningCurvesForColumns(const FamilyInstance* column) {
    Outline box;
    if (FamInstUtil::getSymbolBBox(column, &box, true))
        return Err_InvalidInput;
    OwnerArr<GCurve> edges;
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    // A column that follows a curve gets four shifted copies of it; any other column gets the four
    // upright edges of its placed bounding box.
    if (const GCurve* curve = driver ? driver->getCurve() : nullptr) {
        XYZ up;
        getSectionUpDirection(column, &up);
        const XYZ aside = vecCross(up, curve->getTangent(0));
        // These four have low z and differ in x and y only, so they are the corners of the
        // cross-section. The z value isn't used.
        for (const int corner : {4, 6, 0, 2}) {
            const XYZ at = getCorner(box, corner);
            Owner<GCurve> edge = curve->copy();
            // Each copy is shifted as a whole, using the section directions at the start of the
            // curve. Corner 6 moves by high x sideways and high y upwards.
            edge->move(at.x * aside + at.y * up);
            edges.append(std::move(edge));
        }
    } else {
        XYZ origin;
        column->getInstanceOrigin(&origin, true);
        const Trf frame = getPlacementFrame(*column, origin);
        // A bounding box mapped by a skewed frame would no longer be a box.
        if (!areSquare(frame.getX(), frame.getY(), frame.getZ()))
            return Err_Failure;
        // Even indices have low z, and adding 1 switches to high z at the same x and y. Corner 2,
        // for example, is joined to corner 3.
        for (int corner = 0; corner < 8; corner += 2)
            edges.append(Owner<GCurve>(
                new GLine(frame.mapPoint(getCorner(box, corner)), frame.mapPoint(getCorner(box, corner + 1)))));
    }
    m_edges = std::move(edges);
    return Err_Success;
}

Err SetbackInfo::determineDefiningCurvesForFramers(const FamilyInstance* framer) {
    const FamInstCurveDriver* driver = framer->getFamInstCurveDriver();
    if (!driver)
        return Err_InvalidInput;
    OwnerArr<GCurve> edges;
    if (GeomPosUtil::isGeomJustificationEnabledForElement(framer)
            ? GeomPosUtil::getJustifiedBoundingCurves(framer, &edges)
            : driver->getBoundingCurves(framer, &edges, false))
        return Err_Failure;
    m_edges = std::move(edges);
    return Err_Success;
}

Err SetbackInfo::determineDefiningCurvesForWall() {
    const auto* wall = asKindOf<const VWall>(m_element);
    double span[2];
    if (wall->getZSpan(span))
        return Err_Failure;
    // Offsets run from the middle of the wall's width, and the height of the centre curve's start
    // is the base for the vertical moves.
    const double half = 0.5 * wall->getWidth(), height = m_center->getEnd(0).z;
    OwnerArr<GCurve> edges;
    for (const double z : {span[1], span[0]})
        for (const double side : {half, -half}) {
            // Gives two sides at two heights, four edges in all. For a width of 0.8 the offsets
            // are 0.4 and -0.4.
            Owner<GCurve> edge = m_center->offset(side, {0, 0, 1});
            if (!edge)
                return Err_Failure;
            // Moves by the difference only: from a centre curve at height 10, an edge for z = 13
            // goes up by 3.
            edge->move({0, 0, z - height});
            edges.append(std::move(edge));
        }
    m_edges = std::move(edges);
    return Err_Success;
}

// ---- Projection to the plane of a join -----------------------------------------------------------------------------

namespace {

// A curve that can't be projected exactly is treated as straight.
Owner<GCurve> projectIntoPlane(const GCurve& curve, const Plane& plane) {
    if (Owner<GCurve> projected = projectCurveOnToPlane(curve, plane))
        return projected;
    GLine tangent = GLine::unbounded(curve.getEnd(0), curve.getTangent(0));
    double start = 0.0, end = 0.0;
    if (projectCurveOnLine(curve, tangent, &start, &end) || tangent.boundCurve(start, end))
        return nullptr;
    return projectCurveOnToPlane(tangent, plane);
}

}  // namespace

// The spatial curves are lost after this call. A curve that can't be projected leaves a null
// entry, and the centre curve can become null too, so users of either must test for that.
const OwnerArr<GCurve>& SetbackInfo::projectDefiningCurves(const Plane& plane) {
    OwnerArr<GCurve> projected;
    for (const GCurve* curve : m_edges)
        projected.append(curve ? projectIntoPlane(*curve, plane) : nullptr);
    m_edges = std::move(projected);
    if (m_center)
        m_center = projectIntoPlane(*m_center, plane);
    return m_edges;
}

// Keeps the candidates that the centre curve meets in points; overlapping or missing ones are left
// out. The result doesn't own its curves and is valid only as long as the candidates are.
Err SetbackInfo::filterCurves(const OwnerArr<GCurve>& candidates, Arr<const GCurve*>* kept) const {
    if (!kept || !m_center)
        return Err_InvalidInput;
    kept->clear();
    for (const GCurve* candidate : candidates)
        if (candidate && intersectCurves(*m_center, *candidate, true) == IntersectionResult::Points)
            kept->append(candidate);
    return Err_Success;
}

// Collects the feet of the point on those edges that lie in the given direction from it, either
// way. Anything but exactly two is a failure, so callers may index both.
Err getDefiningCurvePointsAlong(const SetbackInfo& info, const XYZ& point, const XYZ& direction, Arr<XYZ>* points) {
    if (!info.getCenterCurve() || info.getCurves().empty())
        return A_WARNED(Err_InvalidInput, "bad argument");
    points->clear();
    for (const GCurve* curve : info.getCurves()) {
        XYZ foot;
        // A foot that coincides with the point has no direction to compare, so it is accepted
        // separately.
        if (curve && !curve->projectPoint(point, &foot) &&
            (vecAlmostEqual(foot, point) || vecsAreParallel(foot - point, direction)))
            points->append(foot);
    }
    return points->size() == 2 ? Err_Success : Err_Failure;
}

// Compares the turn from one centre curve to the other with the turn between the edges at the
// crossing. For centres along x and y the cross product points to +z; edges along x and -y give
// -z, and the crossing is refused.
bool isSameCrossingSense(const GCurve* edge, const GCurve* center, const GCurve* otherEdge, const GCurve* otherCenter,
                         const XYZ& point, int end) {
    if (!edge || !center || !otherEdge || !otherCenter)
        return false;
    const auto getTangentAt = [](const GCurve& curve, const XYZ& place, XYZ* tangent) {
        double param = 0.0;
        if (curve.projectPoint(place, nullptr, &param))
            return false;
        *tangent = curve.getTangent(param, false);
        return true;
    };
    const XYZ own = center->getTangent(end);
    XYZ theirs, ownEdge, theirEdge;
    if (!getTangentAt(*otherCenter, center->getEnd(end), &theirs))
        return false;
    // Parallel centre curves have no turn to compare with, so every crossing is accepted.
    if (vecsAreParallel(own, theirs))
        return true;
    return getTangentAt(*edge, point, &ownEdge) && getTangentAt(*otherEdge, point, &theirEdge) &&
           vecDot(vecCross(own, theirs), vecCross(ownEdge, theirEdge)) > kVecTolerance;
}

// ---- The cross-section ---------------------------------------------------------------------------------------------

namespace {

// Zero for members that don't rotate about their line.
XYZ getTurningAxis(const FamilyInstance& inst, const StructCurveDriverBase& driver) {
    // Other drivers turn about the tangent at the start of their curve, so callers must make sure
    // that getGeomCurve isn't null.
    const auto* framing = asKindOf<const FamInstCurveDriver>(&driver);
    if (!framing)
        return -driver.getGeomCurve()->getTangent(0);
    const auto* line = asKindOf<const GLine>(driver.getInsertionCurve());
    // A null vector tells the caller to skip the rotation, as for bent beams and those without a
    // straight insertion line.
    return framing->isCurvedBeam(&inst) || !line ? XYZ() : -line->getDirection();
}

}  // namespace

// If no plane can be found for an instance without justification, up keeps the value that the
// caller gave it.
void getSectionUpDirection(const FamilyInstance* inst, XYZOut up) {
    XYZ direction;
    const bool isJustified = GeomPosUtil::isGeomJustificationEnabledForElement(inst);
    if (isJustified ? GeomPosUtil::getJustifiedCurveZDir(inst, direction)
                    : FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &direction, true)) {
        if (isJustified)
            up = direction;
        return;
    }
    const StructCurveDriverBase* driver = inst->getStructCurveDriverBase();
    const double rotation = driver ? driver->getRotation() : 0.0;
    Trf turn;
    // A rotation other than zero implies that the driver exists, since it is taken as zero without
    // one.
    if (std::abs(rotation) > kVecTolerance && driver->getGeomCurve())
        if (const XYZ axis = getTurningAxis(*inst, *driver); !vecIsNull(axis))
            turn.setToRotation(axis, rotation);
    up = turn.mapVector(direction);
}

// Gives the distance from the origin of the section to its side in the direction of the angle,
// rounded to the nearest quarter turn. A wall has half its width at any angle.
double getHalfSectionExtentAtAngle(const FamilyInstance* inst, const VWall* wall, double angle) {
    if (wall)
        return 0.5 * wall->getWidth();
    if (!A_ASSERT(inst))
        return 0.0;
    // Adding half a quarter centres each sector on its axis. An angle of 0.3 gives 0, 1.2 gives 1,
    // and 6.18, just short of a full turn, gives 4 and wraps to 0.
    const int quarter = static_cast<int>((angle + 0.5 * kQuarterTurn) / kQuarterTurn) % 4;
    Outline box;
    XYZ origin;
    if (!A_ASSERT(quarter >= 0) || FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(inst, &box, &origin))
        return 0.0;
    // Both are measured outwards from the origin: a box from -0.2 to 0.5 around zero has low 0.2
    // and high 0.5.
    const XYZ high = box.getMax() - origin, low = origin - box.getMin();
    const StructuralType::Enum type = inst->getStructType();
    const bool liesInPlan = type == StructuralType::NonStructural || type == StructuralType::Column;
    // The first row is for members whose section stands in y and z, the second for those whose
    // section lies in x and y. Quarter 1 of a beam reads low.y, that of a column high.y.
    const double extents[2][4] = {{high.z, low.y, low.z, high.y}, {high.x, high.y, low.x, low.y}};
    return extents[liesInPlan][quarter];
}

// ---- The box -------------------------------------------------------------------------------------------------------

namespace {

// The line that the box is built around; null for bent members.
Owner<GCurve> getBoxAxis(const FamilyInstance& inst, bool extended) {
    // The extended flag matters only with justification enabled; otherwise the line runs between
    // the driver's centre line ends.
    const CurveDriver* driver = inst.getCurveDriver();
    Owner<GCurve> curve;
    if (GeomPosUtil::isGeomJustificationEnabledForElement(&inst)) {
        if (extended ? GeomPosUtil::computeExtendedInsertionCurve(&inst, curve)
                     : GeomPosUtil::computeJustifiedCurve(&inst, curve, false))
            return nullptr;
    } else if (driver && asKindOf<const GLine>(driver->getCurve())) {
        XYZ start, end;
        driver->getCenterLineEnds(&inst, &start, &end);
        curve = Owner<GCurve>(new GLine(start, end));
    }
    return curve && asKindOf<const GLine>(curve.get()) ? std::move(curve) : nullptr;
}

Err findBoxFrame(const FamilyInstance& inst, bool extended, Trf* frame, double* length) {
    const bool isColumn = inst.getStructType() == StructuralType::Column;
    // The negative length tells getStructMemberBox to keep the height of the symbol's own extents,
    // as there is no axis to measure.
    if (isColumn && !inst.isCurveDrivenColumn()) {
        *frame = getPlacementFrame(inst, inst.getTrf().getOrigin());
        *length = -1.0;
        return Err_Success;
    }
    const Owner<GCurve> axis = getBoxAxis(inst, extended);
    if (!axis)
        return Err_Failure;
    XYZ up;
    getSectionUpDirection(&inst, &up);
    // The frame sits at the middle of the axis, which is why the box later reaches half the length
    // to both sides. The axis becomes z for columns and x for framing.
    const XYZ along = axis->getTangent(0), middle = axis->getPoint(0.5);
    *frame = isColumn ? Trf(vecCross(up, along), up, along, middle) : Trf(along, vecCross(up, along), up, middle);
    *length = axis->exactLengthSlowlyComputed();
    return Err_Success;
}

Err findExtents(const FamilyInstance& inst, const FamilySymbol* type, Outline* extents) {
    if (!type)
        return Err_Failure;
    // Framing takes only its section from here; its extent along x is replaced by the real length
    // afterwards.
    if (isFraming(inst))
        return getSectionBox(*type, extents) ? Err_Success : Err_Failure;
    XYZ low, high;
    const bool isFound = type->getBBox(&low, &high);
    *extents = Outline(low, high);
    return isFound ? Err_Success : Err_Failure;
}

// Sets a face from a corner and two directions; the normal points outwards.
void setFace(const Trf& frame, const XYZ& first, const XYZ& second, const XYZ& normal, const XYZ& corner,
             const XYZ& size, Plane* face) {
    const XYZ x = frame.mapVector(first), y = frame.mapVector(second), z = frame.mapVector(normal);
    face->setVecs(&x, &y, &z, &corner);
    face->unsetEnvelope();
    face->updateEnvelopeForPnt({0, 0});
    // The directions may be negative, so the absolute value gives the side length: -y with a size
    // of (10, 0.5, 1) yields 0.5.
    face->updateEnvelopeForPnt({std::abs(vecDot(first, size)), std::abs(vecDot(second, size))});
}

}  // namespace

// Builds corners, edges and faces in the member's own frame and maps them to the model. The box
// isn't written to until frame and extents are found, so a failure leaves it unchanged.
Err getStructMemberBox(const FamilyInstance* inst, StructMemberBox* box, bool extended) {
    if (!inst)
        return Err_InvalidInput;
    Trf frame;
    double length = 0.0;
    if (findBoxFrame(*inst, extended, &frame, &length) || !areSquare(frame.getX(), frame.getY(), frame.getZ()))
        return Err_Failure;
    Outline extents;
    // The master symbol is asked only if the computed one is missing or gives no extents.
    if (findExtents(*inst, inst->getComputedSymbol(), &extents) &&
        findExtents(*inst, inst->getMasterFamilySymbol(), &extents))
        return Err_Failure;
    // The symbol's own size along the axis is dropped for the measured one: a length of 20 gives
    // -10 to 10.
    if (length >= 0.0) {
        const bool isColumn = inst->getStructType() == StructuralType::Column;
        XYZ low = extents.getMin(), high = extents.getMax();
        (isColumn ? low.z : low.x) = -0.5 * length;
        (isColumn ? high.z : high.x) = 0.5 * length;
        extents = Outline(low, high);
    }
    for (int i = 0; i < 8; ++i)
        box->corners[i] = frame.mapPoint(getCorner(extents, i));
    // Each pair differs in one bit of the corner index: the first four edges run along x, the next
    // four along z and the last four along y.
    constexpr int ends[12][2] = {{0, 4}, {1, 5}, {2, 6}, {3, 7}, {0, 1}, {2, 3},
                                 {4, 5}, {6, 7}, {0, 2}, {1, 3}, {4, 6}, {5, 7}};
    for (int i = 0; i < 12; ++i)
        box->edges[i] = GLine(box->corners[ends[i][0]], box->corners[ends[i][1]]);
    const XYZ x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), size = extents.getSize();
    // Each corner is chosen so that both directions stay on the face, and first cross second
    // equals the normal. Here corner 2 has low x, high y and low z, and -y cross z gives -x.
    setFace(frame, -y, z, -x, box->corners[2], size, &box->faces[0]);
    setFace(frame, y, z, x, box->corners[4], size, &box->faces[1]);
    setFace(frame, x, y, z, box->corners[1], size, &box->faces[2]);
    setFace(frame, x, -z, y, box->corners[3], size, &box->faces[3]);
    setFace(frame, x, -y, -z, box->corners[2], size, &box->faces[4]);
    setFace(frame, x, z, -y, box->corners[0], size, &box->faces[5]);
    return Err_Success;
}
