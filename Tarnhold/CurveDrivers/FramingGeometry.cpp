// Geometric queries on framing: its curve at a face, its length, its bend, and its bounding box.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryEnumerations.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"

#include <algorithm>
#include <numbers>

// ---- The curve -----------------------------------------------------------------------------------------------------

Err FamInstCurveDriver::getCenterCurveImpl(const Element* element, Owner<GCurve>& out, VCurveShiftDir::Enum vertical,
                                           HCurveShiftDir::Enum horizontal) const {
    // The insertion offsets and the rotation used below are stored in the driver, so an instance
    // that has another driver is refused.
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!inst || inst->getCurveDriver() != this)
        return Err_InvalidInput;
    if (GeomPosUtil::hasInsertionCurve(inst))
        return GeomPosUtil::getInsertionCurveShifted(inst, out, vertical, horizontal);
    if (!getGeomCurve())
        return Err_Failure;
    out = getGeomCurve()->copy();
    // Both offsets run from the driver's curve to the wanted line. Without a shift they are the
    // stored insertion offsets; for a face, the offset of that justification is subtracted. If
    // m_insertionZ is 0.5 and the Top offset is 1.25, up becomes -0.75.
    double up = m_insertionZ, sideways = m_insertionS;
    if (vertical == VCurveShiftDir::Top)
        up -= computeInsertionZ(inst, BeamVJustification::Top);
    else if (vertical == VCurveShiftDir::Bottom)
        up -= computeInsertionZ(inst, BeamVJustification::Bottom);
    // Side1 goes with the right justification and Side2 with the left. kCorners relies on this
    // pairing.
    if (horizontal == HCurveShiftDir::Side1)
        sideways -= computeInsertionS(inst, BeamHJustification::Right);
    else if (horizontal == HCurveShiftDir::Side2)
        sideways -= computeInsertionS(inst, BeamHJustification::Left);
    if (std::abs(up) <= kVecTolerance && std::abs(sideways) <= kVecTolerance)
        return Err_Success;
    if (const double r = getRotation(); std::abs(r) > kVecTolerance) {
        // Turns the pair (sideways, up) by the rotation. The old sideways value is kept because up
        // still needs it after sideways is overwritten. With (0, 1) and a rotation of 90 degrees,
        // the result is (-1, 0).
        const double before = sideways;
        sideways = std::cos(r) * before - std::sin(r) * up;
        up = std::sin(r) * before + std::cos(r) * up;
    }
    XYZ normal;
    // Without a plane there is no direction to shift in, so the caller gets the unshifted copy and
    // a success.
    if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &normal, true))
        return Err_Success;
    if (std::abs(up) > kVecTolerance)
        out->move(up * normal);
    // The move above changes the copy in place, but an offset makes a new curve, which replaces
    // the copy only if it exists. Some offsets are impossible, such as an arc moved past its own
    // centre.
    if (std::abs(sideways) > kVecTolerance) {
        Owner<GCurve> beside = out->offset(sideways, normal);
        if (!beside)
            return Err_Failure;
        out = std::move(beside);
    }
    return Err_Success;
}

// If the centre curve fails or is null, the driver's own ends are returned instead.
void FamInstCurveDriver::getCenterLineEnds(const Element* element, XYZ* start, XYZ* end) const {
    A_ASSERT(element && element->getCurveDriver() == this);
    Owner<GCurve> curve;
    if (getCenterCurve(element, curve, VCurveShiftDir::None, HCurveShiftDir::None) || !curve)
        getEnds(start, end);
    else
        curve->getEnds(start, end);
}

// The width is the y extent of the box of the family definition. It is 0 if the instance has
// another driver or the box can't be found.
double FamInstCurveDriver::getWidth(const Element* element) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    Outline box;
    if (!A_ASSERT(inst && inst->getCurveDriver() == this) || getFamDefinitionBBoxAndOrigin(inst, &box, nullptr))
        return 0.0;
    return box.getSize().y;
}

FailureDefinitionId FamInstCurveDriver::getInaccurateCurveIDS(const Element*) const {
    return InaccurateFailures::InaccurateBeamOrBrace;
}

// ---- Lengths -------------------------------------------------------------------------------------------------------

namespace {

// An interval on a curve, in raw parameters.
struct Span {
    // The bounds start inverted, so the first point sets both of them, and an empty span has no
    // length because 1e30 is not below -1e30.
    double low = 1e30, high = -1e30;
    void add(double param) {
        low = std::min(low, param);
        high = std::max(high, param);
    }
    bool hasLength() const { return low + kVecTolerance < high; }
};

// Widens the span by projecting points of the solid's edges onto the curve. A point that can't be
// evaluated or projected is skipped without stopping the rest.
void addEdges(const Geometry& solid, const Trf& place, const GCurve& curve, Span* span) {
    for (int i = 0; i < solid.getNumEdges(); ++i) {
        const Edge* edge = solid.getEdge(i);
        // The two ends of a straight edge are enough. A curved edge gets two steps for each piece
        // between its inner points: 3 inner points make 4 pieces, 8 steps and 9 samples.
        const int steps = edge->isStraight() ? 1 : 2 * (edge->getNumInnerPnts() + 1);
        for (int step = 0; step <= steps; ++step) {
            XYZ point;
            double param = 0.0;
            if (!edge->evalxyz(double(step) / steps, &point) &&
                !curve.projectPoint(place.mapPoint(point), nullptr, &param))
                span->add(param);
        }
    }
}

}  // namespace

// Projects the member's solids onto its curve and measures the stretch they cover. The whole curve
// is measured instead if there is no type, no graphics or no solid with an extent along it, or if
// the stretch can't be cut out.
Err FamInstCurveDriver::getCutLength(const FamilyInstance* inst, double* length) const {
    const GCurve* curve = GeomPosUtil::isGeomJustificationEnabledForElement(inst) ? getInsertionCurve() : getCurve();
    if (!curve)
        return Err_Success;
    const FamilySymbol* type = inst->getComputedSymbol();
    const GRep* graphics = inst->getGRep();
    // Starts with the finest graphics. A coarser level is tried only if the finer one gives no
    // span with a length.
    for (const int detail : {ViewDetailLevel::Detailed, ViewDetailLevel::Middle, ViewDetailLevel::Coarse}) {
        if (!type || !graphics)
            break;
        Arr<const Geometry*> solids;
        Arr<Trf> places;
        parseForGeometry(graphics, GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, detail), &solids,
                         &places);
        Span span;
        for (int i = 0; i < solids.size(); ++i)
            addEdges(*solids[i], places[i], *curve, &span);
        if (!span.hasLength())
            continue;
        Owner<GCurve> part = curve->copy();
        if (part->boundCurve(span.low, span.high))
            break;
        *length = part->exactLengthSlowlyComputed();
        return Err_Success;
    }
    *length = curve->exactLengthSlowlyComputed();
    return Err_Success;
}

Err FamInstCurveDriver::getRoundedLength(const FamilyInstance* inst, double* length) const {
    if (!A_ASSERT(inst && inst->getCurveDriver() == this))
        return Err_InvalidInput;
    const FamilySymbol* type = inst->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return Err_Failure;
    // Works on local copies, so the driver keeps its own setback, and the rounded one is dropped
    // here.
    double rounded = getLength(), setback = m_setbacks[0];
    roundLength(inst, *family, 0, &rounded, &setback);
    if (length)
        *length = rounded;
    return Err_Success;
}

void FamInstCurveDriver::roundLength(const FamilyInstance* inst, const Family& family, int end, double* length,
                                     double* setback) const {
    // A round-off that is missing, not a double or practically zero turns rounding off; length and
    // setback then stay as they were.
    const Owner<ParameterValue> roundOff = family.getParameterValue(FRAMING_LENGTH_ROUNDOFF);
    if (!roundOff || !roundOff->isDouble() || roundOff->asDouble() <= kVecTolerance)
        return;
    const bool isWood = inst->structMaterial() == StructuralMaterialType::Wood;
    const auto getGap = [&](int at) { return m_bAddCutback[at] && !isWood ? getJoinCutback(inst, at) : 0.0; };
    // The gap is added before rounding and taken off afterwards, so *setback stays without it. A
    // setback of 0.10 with a gap of 0.04 goes in as 0.14; if it comes back as 0.20, then 0.16 is
    // stored.
    double rounded = *setback + getGap(end);
    GeomPosUtil::roundLengthAndSetback_(*length, rounded, m_setbacks[1 - end] + getGap(1 - end), roundOff->asDouble());
    rounded -= getGap(end);
    *setback = std::abs(rounded) <= kVecTolerance ? 0.0 : rounded;
}

double FamInstCurveDriver::getJoinCutback(const FamilyInstance* inst, int end) {
    // The parameter of the end is used only if it is enabled for this member and holds a double.
    // Every other case falls through to the fixed value.
    if (GeomPosUtil::isParameterizedJoinCutbackEnabledForElement(inst)) {
        const Owner<ParameterValue> value = inst->getParameterValue(end == 0 ? START_JOIN_CUTBACK : END_JOIN_CUTBACK);
        if (value && value->isDouble())
            return value->asDouble();
    }
    return 0.04166666666667;  // keep these digits: stored types have them
}

// ---- Curvature -----------------------------------------------------------------------------------------------------

Err FamInstCurveDriver::getBendCurve(const FamilyInstance* inst, Owner<GCurve>& curve) const {
    if (!isCurvedBeam(inst))
        return Err_NotApplicable;
    if (const Err err = GeomPosUtil::isGeomJustificationEnabledForElement(inst)
                            ? GeomPosUtil::getInsertionCurveCopy(this, curve)
                            : getCenterCurve(inst, curve, VCurveShiftDir::None, HCurveShiftDir::None))
        return err;
    // The result is relative to the member, so the curve is taken through the inverse of the
    // member's frame.
    Trf frame;
    if (const Err err = computeTrfFromLineForSketchPlane(inst, &frame, nullptr))
        return err;
    Err err = Err_Success;
    const Trf toMember = frame.invert(&err);
    // If the frame can't be inverted, the curve is already filled but not yet transformed. Check
    // the result before using it.
    return err ? err : curve->transform(toMember);
}

Err FamInstCurveDriver::getBendDirection(const FamilyInstance* inst, XYZOut direction) const {
    if (!isCurvedBeam(inst))
        return Err_NotApplicable;
    // The direction is the z axis turned towards y by the rotation: 30 degrees gives (0, 0.5,
    // 0.866). Angles near 0 and 90 degrees return exact axes, because the computed cosine of pi/2
    // is not quite zero.
    const double r = getRotation();
    if (std::abs(r) <= kVecTolerance)
        direction = XYZ(0, 0, 1);
    else if (std::abs(r - std::numbers::pi / 2) <= kVecTolerance)
        direction = XYZ(0, 1, 0);
    else
        direction = XYZ(0, std::sin(r), std::cos(r));
    return Err_Success;
}

Err FamInstCurveDriver::getVerticalCurvedBeamTopSide(const FamilyInstance* inst, int* side) const {
    A_ASSERT(isVerticalCurvedBeam(inst));
    const GCurve* curve = getGeomCurve();
    if (!curve)
        return A_WARNED(Err_Failure, "No geom curve in curvedriver");
    // A failed tessellation only warns. Without parameters nothing is counted and the side is 0,
    // as in a tie.
    Arr<XYZ> points;
    Arr<double> params;
    if (tessellateCurve(*curve, TessellationTols(), &points, &params))
        A_WARN("Can't tessellate curve");
    XYZ across;  // as in the future frame, which a new member lacks
    if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &across, true))
        return A_WARNED(Err_Failure, "No plane of a vertical curved beam");
    int balance = 0;  // how much more of the section faces down than up
    for (const double param : params) {
        XYZ up;
        // Each point votes with the cross product of the plane's normal and the tangent. For (0,
        // 1, 0) and (1, 0, 0) it is (0, 0, -1), which points down and adds 1. Where the tangent is
        // vertical the product is level, so the point has no vote.
        if (!vecCrossUnit(across, curve->getTangent(param, false), &up) && !vecsAreOrthogonal(up, {0, 0, 1}))
            balance += up.z > kVecTolerance ? -1 : 1;
    }
    *side = balance > 0 ? 1 : 0;
    return Err_Success;
}

// ---- Bounding box --------------------------------------------------------------------------------------------------

namespace {

// The values are indices into kCorners and into the curves from getBoundingCurves, so all three
// must keep the same order.
enum Corner { TopLeft, TopRight, BottomLeft, BottomRight, NumCorners };
constexpr std::pair<VCurveShiftDir::Enum, HCurveShiftDir::Enum> kCorners[] = {
    {VCurveShiftDir::Top, HCurveShiftDir::Side2},
    {VCurveShiftDir::Top, HCurveShiftDir::Side1},
    {VCurveShiftDir::Bottom, HCurveShiftDir::Side2},
    {VCurveShiftDir::Bottom, HCurveShiftDir::Side1},
};
// Top, right, bottom and left; then the corners of the start and the end, in boundary order.
constexpr Corner kSides[][2] = {
    {TopLeft, TopRight}, {TopRight, BottomRight}, {BottomRight, BottomLeft}, {BottomLeft, TopLeft}};
// The corners of the end run round the section the opposite way to those of the start, which gives
// the two cap loops opposite senses.
constexpr Corner kCaps[][4] = {{TopLeft, TopRight, BottomRight, BottomLeft},
                               {TopRight, TopLeft, BottomLeft, BottomRight}};

Owner<GCurve> makeLine(const XYZ& start, const XYZ& end) { return Owner<GCurve>(new GLine(start, end)); }

// Runs out along the first curve and back along the second, with a line across at both ends. The
// second is flipped as a copy, so each piece starts where the previous one stopped.
CurveLoop makeSideLoop(const GCurve& first, const GCurve& second) {
    CurveLoop loop;
    Owner<GCurve> back = second.copy();
    back->flip();
    loop.append(first.copy());
    loop.append(makeLine(first.getEnd(1), second.getEnd(1)));
    loop.append(std::move(back));
    loop.append(makeLine(second.getEnd(0), first.getEnd(0)));
    return loop;
}

CurveLoop makeCapLoop(const OwnerArr<GCurve>& edges, int end) {
    CurveLoop loop;
    for (int i = 0; i < 4; ++i)
        loop.append(makeLine(edges[kCaps[end][i]]->getEnd(end), edges[kCaps[end][(i + 1) % 4]]->getEnd(end)));
    return loop;
}

}  // namespace

// Returns the four long edges in the order of Corner. The list is cleared first, and a failure can
// leave it with fewer than four curves.
Err FamInstCurveDriver::getBoundingCurves(const FamilyInstance* inst, OwnerArr<GCurve>* curves,
                                          bool boundByRealGeometry) const {
    if (!inst || !curves)
        return Err_InvalidInput;
    curves->clear();
    for (const auto& [vertical, horizontal] : kCorners) {
        Owner<GCurve> edge;
        if (getCenterCurve(inst, edge, vertical, horizontal) || !edge)
            return Err_Failure;
        curves->append(std::move(edge));
    }
    // Trouble with the real geometry only warns, and the edge stays in the list. If its start
    // fails, its end is not tried.
    if (boundByRealGeometry)
        for (GCurve* edge : *curves)
            if (boundCurveByRealGeomEnd(inst, 0, edge) || boundCurveByRealGeomEnd(inst, 1, edge))
                A_WARN("Error while recomputing bounding curve ends wrt real geometry");
    return Err_Success;
}

// Appends the four sides in the order of kSides, then the start cap and the end cap.
// getBoundingFaces matches surfaces to loops by index and depends on this order.
Err FamInstCurveDriver::getBoundingSurfaces(const FamilyInstance* inst, OwnerArr<Surface>* surfaces) const {
    OwnerArr<GCurve> edges;
    if (!surfaces || getBoundingCurves(inst, &edges, false))
        return Err_Failure;
    XYZ normal;
    if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &normal, true))
        return Err_Failure;
    for (const auto& [first, second] : kSides)
        surfaces->append(createRuledSurf_DEPRECATED(*edges[first], *edges[second]));
    const auto addCap = [&](Corner corner, Corner first, Corner second, int end) {
        const XYZ from = edges[corner]->getEnd(end);
        surfaces->append(
            createSurfaceFromCurves(GLine(from, edges[first]->getEnd(end)), GLine(from, edges[second]->getEnd(end))));
    };
    // Each cap is spanned by two lines from one corner. The end starts from the other top corner,
    // so its directions mirror those of the start.
    addCap(TopLeft, BottomLeft, TopRight, 0);
    addCap(TopRight, BottomRight, TopLeft, 1);
    return std::all_of(surfaces->begin(), surfaces->end(), [](const Surface* surface) { return surface; })
               ? Err_Success
               : Err_Failure;
}

Err FamInstCurveDriver::getBoundingFaces(const FamilyInstance* inst, Geometry* geometry,
                                         Arr<const Face*>* faces) const {
    if (!geometry)
        return Err_InvalidInput;
    OwnerArr<GCurve> edges;
    OwnerArr<Surface> surfaces;
    if (getBoundingCurves(inst, &edges, false) || getBoundingSurfaces(inst, &surfaces) || surfaces.size() != 6)
        return Err_Failure;
    // The faces are collected in a separate box, so a face that fails leaves the caller's geometry
    // unchanged.
    Geometry box;
    // Surfaces 0 to 3 are sides and need side loops. For 4 and 5, i - 4 is the end of the member,
    // 0 or 1.
    for (int i = 0; i < 6; ++i)
        if (!box.addFace(*surfaces[i],
                         i < 4 ? makeSideLoop(*edges[kSides[i][0]], *edges[kSides[i][1]]) : makeCapLoop(edges, i - 4)))
            return Err_Failure;
    const int before = geometry->getNumFaces();
    geometry->acquireGeometry(Owner<Geometry>(new Geometry(box)));
    for (int i = before; faces && i < geometry->getNumFaces(); ++i)
        faces->append(geometry->getFace(i));
    return Err_Success;
}

namespace {

// Searches for the face that bounds a curve along the member: the closest one to its end, unless that is closer to the
// other end.
class EndSearch {
public:
    // Both end parameters are stored now, because visitFace moves the end while later faces are
    // still measured from where it was. The limit starts at half the length: with ends at 0 and
    // 10, a face more than 5 from the searched end is out.
    EndSearch(GCurve* curve, int end, const XYZ& tangent)
        : m_curve(curve),
          m_end(end),
          m_tangent(tangent),
          m_own(curve->getEndParam(end)),
          m_other(curve->getEndParam(1 - end)),
          m_best(0.5 * std::abs(m_other - m_own)) {}

    void visit(const Geometry& solid, const Trf& place) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face* face = solid.getFace(i);
            if (face->getTag() >= 0 && face->isFaceVisible())
                visitFace(*face, place);
        }
    }

    // Only a curve with ends about 1e30 away starts with such a distance. A bounded curve is
    // therefore never reported here, even if no face was found, and keeps its end.
    bool isStillUnbounded() const { return m_best >= 1e30; }

private:
    void visitFace(const Face& face, const Trf& place) {
        const Owner<Surface> surface = face.getSurface()->copy();
        XYZ normal, point;
        // A face whose normal is square to the member's tangent runs along the member and can't
        // end it.
        if (surface->transform(place) || surface->evaluateAtCenterOfEnvelope(nullptr, &normal) ||
            std::abs(vecDot(normal, m_tangent)) <= kVecTolerance)
            return;
        double param = 0.0;
        if (!intersectSurfWithCurveNearEnd(*surface, *m_curve, m_end, &param, &point))
            return;
        const double way = std::abs(m_own - param);
        const bool isBehindOther = m_own < m_other ? param > m_other + kVecTolerance : param < m_other - kVecTolerance;
        // With ends at 0 and 10 and a search from 10, a face at 12 is accepted at distance 2. One
        // at 7, at distance 3, then loses to it.
        if (way > m_best + kVecTolerance || way > std::abs(m_other - param) + kVecTolerance || isBehindOther ||
            !isWithin(*surface, point))
            return;
        m_curve->setEndParam(m_end, param);
        m_best = way;
    }
    static bool isWithin(const Surface& surface, const XYZ& point) {
        // The test uses the envelope of the surface, not the edges of the face. A point that can't
        // be projected counts as outside.
        UV uv;
        if (surface.projectPntToSurf(point, &uv))
            return false;
        return surface.getEnvelope().pntInside(uv, TessEpsCntrl().getVertexEps());
    }

    GCurve* m_curve;
    const int m_end;
    const XYZ m_tangent;
    const double m_own, m_other;
    double m_best;
};

// An unbounded curve that no face cuts is bounded by the family's end references.
Err boundByReferenceFace(const FamilyInstance& inst, int end, GCurve* curve) {
    const FamilySymbol* type = inst.getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "No symbol");
    // The reference face belongs to the type, so a copy of its surface is placed by the instance's
    // transform before it is cut with the curve.
    const Face* face = type->getRefFace(end == 0 ? 0 : 2);
    const Owner<Surface> surface = face ? face->getSurface()->copy() : nullptr;
    double param = 0.0;
    if (!surface || surface->transform(inst.getTrf()) || !intersectSurfWithCurveNearEnd(*surface, *curve, end, &param))
        return Err_Failure;
    curve->setEndParam(end, param);
    return Err_Success;
}

}  // namespace

Err FamInstCurveDriver::boundCurveByRealGeomEnd(const FamilyInstance* inst, int end, GCurve* curve) const {
    if (!inst || !curve || (end != 0 && end != 1))
        return Err_InvalidInput;
    XYZ tangent;
    if (getTangAtControl(end, &tangent, true, true))
        return Err_Failure;
    OwnerArr<ElemGeometry> solids;
    CleanPairGStep::getConstGeomForCleaning(inst, &solids);
    // One search runs over all the solids, so the closest face wins whichever solid it belongs to.
    EndSearch search(curve, end, tangent);
    for (const ElemGeometry* solid : solids)
        search.visit(*solid->getGeometry(), solid->getTrf());
    return search.isStillUnbounded() ? boundByReferenceFace(*inst, end, curve) : Err_Success;
}
