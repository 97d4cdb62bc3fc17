// Derives the measurements of a solid at a member's end: the half-widths across the member, the
// depth, and the part of the neighbour's curve that is covered. The constructor runs two stages in
// a fixed order, since the second needs the directions and the cross line that the first stores. A
// failing stage only gives a warning, so an object can exist without all its results. `makePath`
// turns the stored footprint into curves; the curve passed to it must have the same parameters as
// the one that was measured.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinSolidParams.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveLoop.h"
#include "Formex/Plane.h"
#include "Formex/TessEpsCntrl.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GArc.h"
#include "Positioning/GeomPosUtil.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

double getJoinElemSpan(const Element* element) {
    if (const auto* wall = asKindOf<VWall>(element))
        return wall->getWidth();
    const auto* inst = asKindOf<FamilyInstance>(element);
    const FamilySymbol* type = inst ? inst->getMasterFamilySymbol() : nullptr;
    XYZ low, high;
    // The diagonal of the section in y and z, so it holds however the member is turned about its x
    // axis. A section of 3 by 4 gives 5.
    return type && type->getBBox(&low, &high) ? std::hypot(high.y - low.y, high.z - low.z) : 0.0;
}

bool getJoinedDirectionAtEnd(const Element* joined, const Element* member, int end, XYZ* direction) {
    const CurveDriver *driver = joined->getCurveDriver(), *memberDriver = member->getCurveDriver();
    const GCurve* curve = driver ? GeomPosUtil::getInsertionCurve(driver) : nullptr;
    const GCurve* memberCurve = memberDriver ? GeomPosUtil::getInsertionCurve(memberDriver) : nullptr;
    double param = 0.0;
    // On an arc, the direction depends on where the member meets it, so the tangent is taken at
    // the projection of the member's end. Callers normalise it.
    if (!curve || !memberCurve || curve->projectPoint(memberCurve->getEnd(end), nullptr, &param))
        return false;
    *direction = curve->getTangent(param, false);
    return true;
}

double getAngleBetweenLines(const XYZ& first, const XYZ& second) {
    // Lines have no sense of direction, so 210 degrees becomes 30. Slightly less than 180 becomes
    // 0, so that callers need only one test for parallel lines.
    const double angle = std::fmod(vecAngle(first, second, {0, 0, 1}), std::numbers::pi);
    return std::numbers::pi - angle < kTenthOfDegree ? 0.0 : angle;
}

JoinSolidParams::JoinSolidParams(const FamilyInstance* member, int end, const Element* joined, int joinedEnd,
                                 double setback)
    : m_pMember(member), m_pJoined(joined), m_end(end), m_joinedEnd(joinedEnd), m_setback(setback) {
    if (!A_ASSERT(member && joined))
        return;
    if (computeHalfWidths())
        A_WARN("Error computing radii");
    if (computeSolidParams())
        A_WARN("Error computing solid parameters");
}

// ---- Width of the member -------------------------------------------------------------------------------------------

Err JoinSolidParams::getJoinPlane(Plane* plane) const {
    XYZ origin, normal;
    if (!m_pMember->getCurveDriver())
        return Err_InvalidInput;
    const auto takePlaneOf = [&](const FamilyInstance* inst) {
        return FamInstUtil::getSketchOrComputedPlaneParams(inst, &origin, &normal, true) == Err_Success;
    };
    if (const auto* inst = asKindOf<FamilyInstance>(m_pJoined)) {
        // The neighbour's plane is of no use if the member is at right angles to it, because the
        // member would shrink to a point there. The member's own plane then replaces it.
        if (!takePlaneOf(inst) || (vecsAreParallel(normal, m_memberDir) && !takePlaneOf(m_pMember)))
            return Err_Failure;
    } else if (!asKindOf<VWall>(m_pJoined)) {
        return Err_Failure;
    } else if (!vecsAreParallel(m_memberDir, {0, 0, 1})) {
        normal = {0, 0, 1};
        origin = m_pMember->getCurveDriver()->getCurve()->getEnd(m_end);
    } else if (!takePlaneOf(m_pMember)) {
        return Err_Failure;
    }
    return plane->setArbitraryPlane(normal, origin);
}

Err JoinSolidParams::computeHalfWidths() {
    const CurveDriver* driver = m_pMember->getCurveDriver();
    if (!driver)
        return Err_InvalidInput;
    Plane plane;
    // `getJoinPlane` must come last: it reads m_memberDir, which the calls before it fill in and
    // normalise.
    if (!getJoinedDirectionAtEnd(m_pJoined, m_pMember, m_end, &m_joinedDir) || vecUnit(&m_joinedDir) ||
        !getCurveDirectionAtEnd(m_pMember, m_end, &m_memberDir, false) || vecUnit(&m_memberDir) || getJoinPlane(&plane))
        return Err_Failure;
    XYZ normal = vecCross(m_memberDir, m_joinedDir);
    // Parallel directions have no usable cross product, so the join plane supplies the normal.
    if (vecsAreParallel(m_memberDir, m_joinedDir) || vecUnit(&normal)) {
        A_WARN("Could not get plane normal vector.");
        normal = plane.getNorm();
    }
    // With the member along x and the neighbour along y, `normal` is z and `across` is -y, so
    // m_halfWidth0 is measured towards +y, the neighbour's direction.
    const XYZ point = GeomPosUtil::getInsertionCurve(driver)->getEnd(m_end), across = vecCross(m_memberDir, normal);
    // Starting from 0 keeps the insertion point within the range, even if the whole section is to
    // one side of it. Corners at 0.2 and 0.5 give half-widths of `margin` and `margin` + 0.5.
    double from = 0, to = 0;
    for (const auto vertical : {VCurveShiftDir::Top, VCurveShiftDir::Bottom})
        for (const auto horizontal : {HCurveShiftDir::Side1, HCurveShiftDir::Side2}) {
            Owner<GCurve> edge;
            if (driver->getCenterCurve(m_pMember, edge, vertical, horizontal))
                return Err_Failure;
            const double at = vecDot(edge->getEnd(m_end) - point, across);
            from = std::min(from, at);
            to = std::max(to, at);
        }
    const double margin = 150 * TessEpsCntrl().getVertexEps();
    m_halfWidth0 = margin - from;
    m_halfWidth1 = margin + to;
    m_oCrossLine.reset(new GLine(point - m_halfWidth0 * across, point + m_halfWidth1 * across));
    return Err_Success;
}

// ---- Depth ---------------------------------------------------------------------------------------------------------

Err JoinSolidParams::computeSolidParams() {
    if (!m_oCrossLine)
        return Err_Failure;
    const double angle = getAngleBetweenLines(m_joinedDir, m_memberDir);
    const bool isBlunt = angle > std::numbers::pi / 2 + kTenthOfDegree;
    const double nearHalfWidth = isBlunt ? m_halfWidth1 : m_halfWidth0;
    m_memberSpan = getJoinElemSpan(m_pMember);
    // This depth is at right angles to the neighbour. At 30 degrees, a half-width of 1 and a
    // set-back of 2 give 0.87 + 1 = 1.87; at 90 degrees only the set-back counts.
    m_extension = std::fabs(std::cos(angle)) * nearHalfWidth + std::sin(angle) * m_setback;
    const CurveDriver* joined = m_pJoined->getCurveDriver();
    if (joined && (isBehindBent(angle) || asKindOf<const GLine>(joined->getGeomCurve())))
        m_extension += std::max(getJoinElemSpan(m_pJoined) / 2, getLengthBeyondCrossing(*m_pMember));
    // The footprint can depend on m_extension, so it comes after it. The limit for round walls is
    // applied last and doesn't change the footprint.
    if (const Err err = computeFootprint(angle, nearHalfWidth))
        return err;
    keepWithinRoundWall();
    return Err_Success;
}

// With a set-back of zero, the end is already behind a bent neighbour, unless both are almost parallel.
bool JoinSolidParams::isBehindBent(double angle) const {
    return m_setback == 0 && std::sin(angle) > std::sin(50 * kTenthOfDegree);
}

// The length of the part of the member that is beyond the line of a straight neighbour.
double JoinSolidParams::getLengthBeyondCrossing(const FamilyInstance& member) const {
    const GCurve* joined = GeomPosUtil::getInsertionCurve(m_pJoined->getCurveDriver());
    const GCurve* own = GeomPosUtil::getInsertionCurve(member.getCurveDriver());
    XYZ point;
    if (m_joinedEnd < 2)
        point = joined->getEnd(m_joinedEnd);
    else if (joined->closestPoint(own->getEnd(m_end), &point))
        return 0.0;
    double param = 0.0;
    // A crossing at or beyond either end of the member cuts nothing off.
    if (own->projectPoint(point, nullptr, &param) || param <= own->getEndParam(0) + kVecTolerance ||
        param >= own->getEndParam(1) - kVecTolerance)
        return 0.0;
    Owner<GCurve> part = own->copy();
    // Moves the opposite end to the crossing. On a straight member, a crossing 2 before the end
    // leaves a length of 2.
    part->setEndParam(1 - m_end, param);
    return part->exactLengthSlowlyComputed();
}

// A member that points at the centre of a round wall must not reach its opposite side.
void JoinSolidParams::keepWithinRoundWall() {
    const auto* wall = asKindOf<VWall>(m_pJoined);
    const auto* arc = wall ? asKindOf<const GArc>(wall->getCurve_()) : nullptr;
    const GCurve* own = m_pMember->getCurveDriver()->getCurve();
    if (!arc || m_extension <= arc->getRadius() - kVecTolerance)
        return;
    const XYZ end = own->getEnd(m_end), way = end - own->getEnd(1 - m_end);
    // A negative product means that the end is heading towards the centre. With a radius of 10 and
    // a width of 0.5, the depth becomes slightly less than 9.5.
    if (vecDot(way, end - arc->getCenter()) < kVecTolerance)
        m_extension = (arc->getRadius() - wall->getWidth()) * 0.999999999;
}

// ---- Covered part of the curve -------------------------------------------------------------------------------------

OwnerArr<GLine> JoinSolidParams::getSideLines(double angle, double nearHalfWidth) const {
    OwnerArr<GLine> lines;
    // The sine of this angle is almost zero and can't be divided by below, so the cross line alone
    // stands for the end.
    if (angle < kTenthOfDegree) {
        lines.append(new GLine(*m_oCrossLine));
        return lines;
    }
    const bool areStraight = GeomPosUtil::isGeomJustificationEnabledForElement(m_pMember) &&
                             asKindOf<const GLine>(m_pMember->getCurveDriver()->getGeomCurve()) &&
                             asKindOf<const GLine>(m_pJoined->getCurveDriver()->getGeomCurve());
    const double width = areStraight ? m_halfWidth0 + m_halfWidth1 : nearHalfWidth;
    // The two corners are staggered along a slanting neighbour, so the lines start further back:
    // by `width` at 45 degrees, and not at all at 90. Behind a bent neighbour, the depth is added.
    const double behind =
        (width * std::fabs(std::cos(angle)) + (isBehindBent(angle) ? m_extension : 0)) / std::sin(angle);
    for (int side = 0; side < 2; ++side) {
        const XYZ corner = m_oCrossLine->getEnd(side);
        lines.append(new GLine(corner - behind * m_memberDir, corner + m_setback * m_memberDir));
    }
    return lines;
}

namespace {

// The part of a curve that is next to a set of points.
class Footprint {
public:
    explicit Footprint(const GCurve& curve) : m_curve(curve) {}

    // Must be called before `add`. If the point is beyond an end, both entries hold its distance
    // until other points replace them: 2 past end 1 gives {2, 2}.
    Err start(const XYZ& point) {
        double param = 0;
        if (m_curve.projectPoint(point, nullptr, &param))
            return Err_Failure;
        startBeyondEnd = findEndBeyond(param);
        if (startBeyondEnd != -1) {
            beyondEnd[0] = beyondEnd[1] = true;
            param = getDistanceBeyond(startBeyondEnd, point);
        }
        at[0] = at[1] = param;
        return Err_Success;
    }

    // Example for a line with parameters 0 to 10, started at 4: the point at 7 sets at[1] to 7,
    // the point at 12 turns it into a distance of 2, and one at 9 no longer changes it. Points
    // that can't be projected are ignored.
    void add(const XYZ& point) {
        double param = 0;
        if (m_curve.projectPoint(point, nullptr, &param))
            return;
        const int end = findEndBeyond(param);
        if (end != -1) {
            // The entry was a parameter until now and mustn't be compared with a distance.
            if (!beyondEnd[end])
                at[end] = 0.0;
            beyondEnd[end] = true;
            at[end] = std::max(at[end], getDistanceBeyond(end, point));
        } else if (startBeyondEnd != -1) {
            // The first point on the curve itself after a start beyond its end. The opposite entry
            // was only a placeholder and now becomes a parameter.
            at[1 - startBeyondEnd] = param;
            beyondEnd[1 - startBeyondEnd] = false;
            startBeyondEnd = -1;
        } else if (param > at[1] + kVecTolerance && !beyondEnd[1]) {
            at[1] = param;
        } else if (param < at[0] - kVecTolerance && !beyondEnd[0]) {
            at[0] = param;
        }
    }

    // A parameter of the curve, or a distance past its end where beyondEnd is set.
    double at[2] = {0, 0};
    bool beyondEnd[2] = {false, false};
    // The end that the first point was beyond; back to -1 as soon as a point falls on the curve.
    int startBeyondEnd = -1;

private:
    int findEndBeyond(double param) const {
        return param >= m_curve.getEndParam(1) + kVecTolerance   ? 1
               : param <= m_curve.getEndParam(0) - kVecTolerance ? 0
                                                                 : -1;
    }
    double getDistanceBeyond(int end, const XYZ& point) const {
        // Measured straight along the tangent, the way `makePath` prolongs the curve. The tangent
        // at end 0 points inwards, hence the change of sign.
        const double along = vecDot(point - m_curve.getEnd(end), m_curve.getTangent(end));
        return end == 0 ? -along : along;
    }

    // Not copied, so the curve must outlive the footprint.
    const GCurve& m_curve;
};

}  // namespace

// Merges collinear parts. Otherwise there would be a seam across the face that is built from them.
CurveLoop JoinSolidParams::makePath(const GCurve& curve, bool leadsOn) const {
    const XYZ outward[] = {-curve.getTangent(0), curve.getTangent(1)};
    XYZ ends[2];
    double bounds[2];
    for (int end = 0; end < 2; ++end) {
        // Past an end, m_footprint is a distance and not a parameter. The curve's own end is then
        // the bound, and the distance is added only if `leadsOn`.
        bounds[end] = m_beyondEnd[end] ? curve.getEndParam(end) : m_footprint[end];
        ends[end] = curve.getPoint(bounds[end], false);
        if (m_beyondEnd[end] && leadsOn)
            ends[end] += m_footprint[end] * outward[end];
    }
    CurveLoop path;
    if (asKindOf<const GLine>(&curve)) {
        path.append(Owner<GCurve>(new GLine(ends[0], ends[1])));
        return path;
    }
    Owner<GCurve> part = curve.copy();
    part->boundCurve(std::min(bounds[0], bounds[1]), std::max(bounds[0], bounds[1]));
    const XYZ inner[] = {part->getEnd(0), part->getEnd(1)};
    // Leaves out a straight piece of almost no length, as at an end that isn't prolonged.
    if (!vecAlmostEqual(inner[0], ends[0]))
        path.append(Owner<GCurve>(new GLine(ends[0], inner[0])));
    path.append(std::move(part));
    if (!vecAlmostEqual(inner[1], ends[1]))
        path.append(Owner<GCurve>(new GLine(inner[1], ends[1])));
    return path;
}

Err JoinSolidParams::computeFootprint(double angle, double nearHalfWidth) {
    Plane plane;
    if (getJoinPlane(&plane))
        return Err_Success;
    const GCurve* own = GeomPosUtil::getInsertionCurve(m_pMember->getCurveDriver());
    Footprint footprint(*m_pJoined->getCurveDriver()->getCurve());
    if (footprint.start(own->getEnd(m_end)))
        return Err_Failure;
    for (const GLine* line : getSideLines(angle, nearHalfWidth))
        for (int i = 0; i < 2; ++i) {
            XYZ flat;
            // Drops the offset at right angles to the plane, so that only the position within it
            // decides where the point falls on the curve.
            if (plane.projectPntToSurf(line->getEnd(i), nullptr, nullptr, &flat))
                return Err_Failure;
            footprint.add(flat);
        }
    // Stored only after all points are done, so a failure above leaves the fields as they were.
    for (int i = 0; i < 2; ++i) {
        m_footprint[i] = footprint.at[i];
        m_beyondEnd[i] = footprint.beyondEnd[i];
    }
    m_startBeyondEnd = footprint.startBeyondEnd;
    return Err_Success;
}
