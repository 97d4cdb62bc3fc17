// Cuts off the end of a member that comes third or later in a joint. It stops at its neighbours on either side: the cut
// follows a line along one neighbour to where both lines meet, and from there the line along the other.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/AdjustEndTarget.h"
#include "JoinCleanup/JoinNeighbours.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kHalfTurn = std::numbers::pi, kDegree = kHalfTurn / 180;
const XYZ kUp(0, 0, 1);

// Null also stands for a driver without a curve, so callers that have checked the result can
// dereference getCurve().
const CurveDriver* getDriver(const Element* element) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    return driver && driver->getCurve() ? driver : nullptr;
}

// ---- Neighbours and the lines along them ---------------------------------------------------------------------------

struct Neighbour {
    // The element may be missing from the document; `driver` is null then, and LaterTarget::build
    // checks that before any other method uses it.
    Neighbour(const ADocument* doc, const OffsetEndInfo& record, bool isLargest)
        : record(record),
          element(doc->getElement(record.getElementId())),
          driver(getDriver(element)),
          isLargest(isLargest) {}

    bool isSide() const { return record.getEndInfo().isSide(); }
    int getEnd() const { return record.getEnd(); }
    // True if the neighbour's curve leads away from the joint, so that its parameters grow with
    // the distance from it.
    bool startsHere() const { return driver->isTangAtControlSameAsCurve(getEnd()); }
    // The side of the neighbour that the member is on.
    int getSide() const { return isSide() ? getEnd() - LeftSide : startsHere() == isLargest ? 0 : 1; }

    // A positive offset points away from the member.
    bool makeLine(const Plane& plane) {
        // The line is the centre curve shifted by the recorded offset, so 0.2 becomes +0.2 on side
        // 0 and -0.2 on side 1. The record and the side both enter into it, so it has to be made
        // again when the record changes.
        middle = projectCurveOnToPlane(*driver->getCurve(), plane);
        const double offset = clampJoinOffset(record.getOffset(), getHalfJoinWidth(element));
        if (middle)  // to a sloping member a round wall looks like an ellipse, which can't be offset
            line = offset == 0.0 ? middle->copy() : middle->offset(getSide() == 0 ? offset : -offset, plane.getNorm());
        return line != nullptr;
    }
    // Returns true on success. At an end this is the tangent at the control, at a side the tangent
    // of the centre curve where it is nearest to `point`.
    bool getDirection(const XYZ& point, XYZ* direction) const {
        double param = 0.5;
        if (!isSide())
            return !driver->getTangAtControl(getEnd(), direction, true, true);
        if (middle->projectPoint(point, nullptr, &param))
            return false;
        *direction = middle->getTangent(param, false);
        return true;
    }
    // Stores the position on the line in `param` as well, which is how parallel neighbours get
    // their meeting parameters without an intersection. Needs a record with a real end control.
    bool projectEnd(XYZ* point) {
        XYZ control;
        return !driver->getControlPnt(getEnd(), &control) && !line->projectPoint(control, point, &param);
    }

    OffsetEndInfo record;
    const Element* element;
    // Must stay declared after `element`, because the constructor initialises it from that member.
    const CurveDriver* driver;
    bool isLargest;
    Owner<GCurve> middle, line;  // in the plane of the member
    double param = 0;            // where the two lines meet
    double angle = 0;            // between the member and the rest of the line
    bool runsOn = true;          // keep the part from `param` to the end, otherwise the part before `param`
    bool isDropped = false;      // the member doesn't reach the line
};

// Works out the cutting geometry for one end: a line along each neighbour, the point where the
// lines meet, the neighbours that don't matter, and then a shell along both lines or a face along
// the one that is left. It refers to the member and to the merged list without copying them, so
// both must outlive it. build() changes the neighbours and moves m_step away, so it can run once
// per object.
class LaterTarget {
public:
    LaterTarget(const FamilyInstance& member, int end, int index, const Arr<OffsetEndInfo>& merged, int largest,
                int smallest)
        : m_member(member),
          m_driver(*member.getCurveDriver()),
          m_end(end),
          m_index(index),
          m_merged(merged),
          m_doc(member.getDocument()),
          m_a(m_doc, merged[largest], true),
          m_b(m_doc, merged[smallest], false),
          m_isSameNeighbour(merged[largest].getEndInfo() == merged[smallest].getEndInfo()) {
        m_driver.getControlPnt(end, &m_point);
        m_driver.getNormal(&member, &m_normal);
        m_direction = getOutwardDirection(m_driver, end);
    }

    Err build(Geometry* target, Arr<ShapeHandleForEndAdjust>* handles) {
        if (!m_a.driver || !m_b.driver)
            return A_WARNED(Err_Failure, m_a.element && m_b.element ? "Null curvedrivers elem" : "Null nbr elem");
        // A single neighbour that runs past the end is treated as in a joint of two, with this
        // member as the second, hence the index 1 and the list of two records. Two different
        // neighbours that both run past are refused.
        if (m_a.isSide() && m_b.isSide())
            return m_isSameNeighbour ? buildFirstElementsTargetGeom(1, &m_member, m_end,
                                                                    {m_a.record, m_merged[m_index]}, target, handles)
                                     : Err_InvalidInput;
        const Plane plane(m_normal, m_point);
        if (m_isSameNeighbour && detectCollinearNeighbour())
            return Err_Failure;
        // Both lines must exist before the test for parallel neighbours, which intersects them.
        if (!m_a.makeLine(plane) || !m_b.makeLine(plane) || detectParallelNeighbours(plane))
            return Err_Failure;
        // Here both neighbours are the same record, seen from its two sides. Dropping one leaves a
        // cut along a single side, so no meeting point is needed.
        if (m_isStraightOn) {
            m_a.isDropped = m_turnsLeft;
            m_b.isDropped = !m_turnsLeft;
        } else if (findMeetingPoint() || dropUnreachedNeighbours()) {
            return Err_Failure;
        }
        // Two dropped neighbours leave nothing to cut with. That is an expected result when both
        // are the same element with parallel lines, and a failure otherwise.
        if (m_a.isDropped && m_b.isDropped)
            return m_isParallel && m_a.record.getElementId() == m_b.record.getElementId() ? Err_NotApplicable
                                                                                          : Err_Failure;
        if (!m_a.isDropped && !m_b.isDropped)
            return buildAlongBoth(target, handles);
        // The surface is made from the kept record, which turnIntoEndJoin may have replaced by
        // then.
        const Neighbour& kept = m_a.isDropped ? m_b : m_a;
        Owner<Surface> surface = getJoinTargetSurface(kept.record, kept.element, kept.getSide());
        if (!surface)
            return Err_Failure;
        buildSideJoinTargetFace(&m_member, m_end, kept.element->getId(), std::move(surface), target, handles);
        return Err_Success;
    }

private:
    // ---- A single neighbour, met end to end. It may be in line with a third member.
    Err detectCollinearNeighbour() {
        double angle = 0;
        bool isSquare = false;
        if (getJoinAngle(&m_member, &m_driver, m_end, m_a.element, m_a.driver, m_a.getEnd(), &angle, &isSquare))
            return Err_Failure;
        // Has to be set before the early return below, since the sign of the angle is what later
        // selects the side to drop.
        m_turnsLeft = angle > 0;
        if (isSquare || m_merged.size() != 3)
            return Err_Success;
        // With three records, the first two belong to the neighbour and to the other member,
        // because this member comes third. If record 0 is the neighbour, record 1 is the other
        // one, and the reverse.
        const OffsetEndInfo& other = m_merged[m_merged[0].getElementId() == m_a.record.getElementId() ? 1 : 0];
        const CurveDriver* driver = getDriver(m_doc->getElement(other.getElementId()));
        if (!driver)
            return A_WARNED(Err_Failure, "Null joiner");
        const auto *own = asKindOf<const GLine>(m_driver.getCurve()),
                   *theirs = asKindOf<const GLine>(driver->getCurve());
        // Only straight members can be in line here; 0 means that they aren't parallel or that one
        // of them is curved, and both neighbour lines are then kept for the normal route.
        const int sense = own && theirs ? vecsAreParallel(own->getDirection(), theirs->getDirection()) : 0;
        if (sense == 0)
            return Err_Success;
        if (other.getEndInfo().isSide()) {
            m_isStraightOn = other.getEnd() == (sense == 1 && !m_turnsLeft ? 2 : 3);
        } else {
            // The sign tells on which side of this member the other one lies. With a direction of
            // (1, 0, 0) and an origin 0.3 further along y, the volume is 0.3, which counts as
            // straight on if the neighbour turns left and not if it turns right.
            const double side = vecVolume(m_direction, theirs->getOrigin() - own->getOrigin(), kUp);
            m_isStraightOn = m_turnsLeft ? side > kVecTolerance : side < -kVecTolerance;
        }
        return Err_Success;
    }

    // ---- Parallel neighbours
    Err detectParallelNeighbours(const Plane& plane) {
        XYZ directionOfA, directionOfB, crossing;
        if (!m_a.getDirection(m_point, &directionOfA) || !m_b.getDirection(m_point, &directionOfB))
            return Err_Failure;
        // For unit vectors in the plane of the member this is the sine of the angle between the
        // neighbours.
        const double volume = std::fabs(vecVolume(directionOfA, directionOfB, m_normal));
        // Below the tolerance the lines count as parallel outright. Up to 0.1 degrees, a sine of
        // about 0.00175, they do so only if no crossing is found near the end: at 0.05 degrees a
        // crossing that is found still makes them an ordinary corner.
        m_isParallel = m_isSameNeighbour || volume <= kVecTolerance ||
                       (volume <= 0.1 * kDegree &&
                        !intersectCurvesNearPnt(*m_a.line, *m_b.line, m_point, false, false, &crossing));
        // The parallel case projects end controls, which a record at a side doesn't have. If no
        // control of such a neighbour is reached, the flag is cleared and the lines are
        // intersected after all.
        for (Neighbour* neighbour : {&m_a, &m_b})
            if (m_isParallel && neighbour->isSide())
                m_isParallel = turnIntoEndJoin(neighbour, plane);
        return Err_Success;
    }

    // Uses the neighbour's nearest control that the member reaches.
    bool turnIntoEndJoin(Neighbour* neighbour, const Plane& plane) const {
        Arr<int> controls;
        neighbour->driver->getControlParamIds(&controls);
        int best = -1;
        double leastDistance = 0;
        for (const int control : controls) {
            XYZ point;
            if (neighbour->driver->getControlPnt(control, &point) ||
                !endIntersectsJoin(&m_member, m_end, neighbour->element, control))
                continue;
            // A later control has to be nearer by more than the tolerance, so of two equally
            // distant ones the first listed wins.
            if (const double distance = vecDist(point, m_point);
                best == -1 || distance < leastDistance - kVecTolerance) {
                best = control;
                leastDistance = distance;
            }
        }
        if (best == -1)
            return false;
        // Read before the record is overwritten in the next statement, so the offset survives the
        // change from side to end.
        const double offset = clampJoinOffset(neighbour->record.getOffset(), getHalfJoinWidth(neighbour->element));
        neighbour->record = OffsetEndInfo(EndInfo(neighbour->element->getId(), best), offset);
        // With an end record getSide() follows the curve's direction, which can turn the offset
        // round, so the old line is out of date.
        return neighbour->makeLine(plane);
    }

    // ---- Where the lines meet
    Err findMeetingPoint() {
        XYZ crossing;
        // The intersection fills in both parameters, and these decide later where each line is
        // cut.
        if (!m_isParallel)
            return intersectCurvesNearPnt(*m_a.line, *m_b.line, m_point, false, false, &crossing, &m_a.param,
                                          &m_b.param)
                       ? Err_Success
                       : Err_Failure;
        // A record for the whole element has no end control to project, so end 0 stands in for it.
        for (Neighbour* neighbour : {&m_a, &m_b})
            if (isJoinedAsWhole(neighbour->record.getEndInfo())) {
                A_WARN_SEVERITY(5, "End control is -1 in buildLaterElementTargetGeom");
                neighbour->record.setEndInfo(EndInfo(neighbour->element->getId(), 0));
            }
        XYZ endOfA, endOfB;
        if (!m_a.projectEnd(&endOfA) || !m_b.projectEnd(&endOfB))
            return Err_Failure;
        const double distance = vecDist(endOfA, endOfB);
        // The projections above have already set both parameters to this common point.
        if (m_isSameNeighbour || distance <= kVecTolerance)
            return Err_Success;
        // The gap is too small to become an edge of its own, so the cut follows the first
        // neighbour alone.
        if (distance <= TessEpsCntrl().getVertexEps()) {
            m_b.isDropped = true;
            return Err_Success;
        }
        // Tells dropUnreachedNeighbours that the ends are apart, so it doesn't try to merge the
        // lines.
        m_triedStep = true;
        if (const Err err = getZigZagMiddleCurve())
            return err;
        if (m_step)
            return Err_Success;
        XYZ way = endOfA - endOfB;
        if (vecUnit(&way))
            return Err_Failure;
        // Positive if the first neighbour's end lies further out. That one is dropped and the
        // member stops at the nearer line: 0.8 drops the first, -0.8 the second, and a value
        // within the tolerance the first again. A neighbour recorded at a side isn't dropped here.
        const double along = vecDot(m_direction, way);
        const bool canDropA = !m_a.isSide(), canDropB = !m_b.isSide();
        if (canDropA && (along > kVecTolerance || !(canDropB && along < -kVecTolerance)))
            m_a.isDropped = true;
        else if (canDropB)
            m_b.isDropped = true;
        return Err_Success;
    }

    // For parallel lines, the end of the member gets a step from one to the other, unless that would lead backwards.
    Err getZigZagMiddleCurve() {
        XYZ pointOfA = m_a.line->getPoint(m_a.param, false), pointOfB = m_b.line->getPoint(m_b.param, false);
        double paramOfA = m_a.param, paramOfB = m_b.param;
        bool isCorner = false;
        if (const Err err = moveToFirstOfJoint(&pointOfA, &paramOfA, &pointOfB, &paramOfB, &isCorner))
            return err;
        XYZ way = pointOfA - pointOfB;
        if (vecUnit(&way))
            return Err_Failure;
        // Looks at the step from the second neighbour to the first, seen from above. For a member
        // along (1, 0, 0), a step along (0, 1, 0) gives 1 and is made, while (0, -1, 0) gives -1
        // and would lead backwards. No step is then a success with m_step left null.
        if (vecVolume(m_direction, way, kUp) <= -kVecTolerance)
            return Err_Success;
        // Runs from the second neighbour to the first, the order in which buildAlongBoth chains
        // the parts.
        m_step.reset(new GLine(pointOfB, pointOfA));
        // The corner points lie elsewhere on the lines, so the parts must be cut there to join up
        // with the step. Without a corner the parameters already fit.
        if (isCorner) {
            m_a.param = paramOfA;
            m_b.param = paramOfB;
        }
        return Err_Success;
    }

    // If only one of the neighbours is among the first two members of the joint, the step follows the side of the other
    // one of these two.
    Err moveToFirstOfJoint(XYZ* pointOfA, double* paramOfA, XYZ* pointOfB, double* paramOfB, bool* isCorner) const {
        int indexOfA = -1, indexOfB = -1;
        if (getElemIndexInEndInfoList(m_a.element->getId(), m_merged, &indexOfA) ||
            getElemIndexInEndInfoList(m_b.element->getId(), m_merged, &indexOfB))
            return Err_Failure;
        // Needs two end joins with exactly one of them among the first two records. For positions
        // 0 and 2 the other member is record 1, for 1 and 3 it is record 0. In the remaining cases
        // the points stay as they are.
        if (m_a.isSide() || m_b.isSide() || (indexOfA < 2) == (indexOfB < 2))
            return Err_Success;
        const OffsetEndInfo& other = m_merged[1 - std::min(indexOfA, indexOfB)];
        const Element* element = m_doc->getElement(other.getElementId());
        const CurveDriver* driver = getDriver(element);
        if (other.getEndInfo().isSide())
            return Err_Success;
        if (!driver || isJoinedAsWhole(other.getEndInfo()))
            return A_WARNED(Err_Failure, "Cannot get other elem at join.");
        const XYZ direction = getOutwardDirection(*driver, other.getEnd());
        // A side parallel to one of the neighbours would have no usable crossing with its line.
        if (vecsAreParallel(direction, getOutwardDirection(*m_a.driver, m_a.getEnd())) ||
            vecsAreParallel(direction, getOutwardDirection(*m_b.driver, m_b.getEnd())))
            return Err_Success;
        const bool isAFurther = vecDot(*pointOfA - *pointOfB, m_direction) > kVecTolerance;
        // The two conditions cancel each other out: the side changes when the first neighbour is
        // the nearer one, and again when the other member's curve runs the opposite way.
        const bool isToTheRight = isAFurther != driver->isTangAtControlSameAsCurve(other.getEnd());
        const Owner<GCurve> side = driver->getCurve()->offset((isToTheRight ? 1 : -1) * getHalfJoinWidth(element), kUp);
        if (!side)
            return A_WARNED(Err_Failure, "Cannot offset curve.");
        // The curve was offset at its own height. It is brought level with the neighbours' points
        // so that it can meet their lines.
        side->move({0, 0, pointOfB->z - side->getEnd(0).z});
        // A copy, because the first intersection overwrites `pointOfB` while the second still
        // needs the starting point.
        const XYZ near = *pointOfB;
        if (!intersectCurvesNearPnt(*side, *m_b.line, near, false, false, pointOfB, nullptr, paramOfB) ||
            !intersectCurvesNearPnt(*side, *m_a.line, near, false, false, pointOfA, nullptr, paramOfA)) {
            A_WARN("Expected curves to intersect.");
            return Err_Failure;
        }
        *isCorner = true;
        return Err_Success;
    }

    // ---- Lines that the member reaches
    Err dropUnreachedNeighbours() {
        const double halfWidth = 0.5 * m_driver.getJoinWidth(&m_member), eps = TessEpsCntrl().getVertexEps();
        // Signed offset to the edge of the member that faces the first neighbour; the opposite
        // edge faces the second. For a width of 0.4 these are 0.2 and -0.2, or the reverse if the
        // curve runs the other way at this end.
        const double toA = m_driver.isTangAtControlSameAsCurve(m_end) ? halfWidth : -halfWidth;
        const XYZ meeting = m_a.line->getPoint(m_a.param, false);
        for (Neighbour* neighbour : {&m_a, &m_b}) {
            const Owner<GCurve> side = m_driver.getCurve()->offset(neighbour->isLargest ? toA : -toA, m_normal);
            double distance = 0;
            if (!side)
                return Err_Failure;
            // If the lines meet on the edge facing this neighbour, its line touches the member
            // there without crossing it and contributes nothing to the cut.
            if (!side->projectPoint(meeting, nullptr, nullptr, false, nullptr, &distance) && distance < eps)
                neighbour->isDropped = true;
            // Sets the angle and the kept part, which makePart relies on. It can add a reason to
            // drop the neighbour but doesn't take one back.
            findKeptPart(neighbour);
        }
        // Merge lines that coincide.
        if (m_isParallel && !m_a.isDropped && !m_b.isDropped && !m_triedStep) {
            // The two lines may lead away from the meeting point in opposite directions and so not
            // overlap as they are. Extending one by five spans each way reveals that they
            // coincide: with a span of 3 and a meeting parameter of 0 it covers -15 to 15.
            const Owner<GCurve> longer = m_b.line->copy();
            const double span = longer->getEndParam(1) - longer->getEndParam(0);
            longer->boundCurve(m_b.param - 5 * span, m_b.param + 5 * span);
            if (curvesOverlap(*longer, *m_a.line, &kUp))
                m_b.isDropped = true;
        }
        return Err_Success;
    }

    void findKeptPart(Neighbour* neighbour) const {
        // For an end join the tangent is turned to point away from the joint; for a side it keeps
        // the direction of the curve.
        XYZ along = neighbour->line->getTangent(neighbour->param, false);
        if (!neighbour->isSide() && !neighbour->startsHere())
            along = -along;
        // The order of the vectors is swapped for the second neighbour, so both angles open from
        // the member towards their own side and can be compared with the same limits.
        neighbour->angle =
            neighbour->isLargest ? vecAngle(m_direction, along, m_normal) : vecAngle(along, m_direction, m_normal);
        if (neighbour->isSide()) {
            // At exactly 180 degrees the two neighbours choose differently: the first keeps the
            // part before the meeting point, the second the part after it.
            neighbour->runsOn = neighbour->isLargest ? neighbour->angle < kHalfTurn - kVecTolerance
                                                     : neighbour->angle <= kHalfTurn + kVecTolerance;
        } else {
            neighbour->runsOn = neighbour->startsHere();
            // An end neighbour almost in line with the member gives no usable cut. An angle of 90
            // degrees is kept, 3 or 178 is dropped.
            if (neighbour->angle <= 5 * kDegree || neighbour->angle >= 175 * kDegree)
                neighbour->isDropped = true;
        }
        const double length = neighbour->runsOn ? neighbour->line->getEndParam(1) - neighbour->param
                                                : neighbour->param - neighbour->line->getEndParam(0);
        // Nothing of the line is left beyond the meeting point, for example if it runs from 0 to
        // 4, meets at 4 and should run on.
        if (length <= kVecTolerance)
            neighbour->isDropped = true;
    }

    // ---- The surface along both neighbours
    Err buildAlongBoth(Geometry* target, Arr<ShapeHandleForEndAdjust>* handles) {
        Owner<GCurve> top, bottom;
        XYZ normal;
        if (m_driver.getCenterCurve(&m_member, top, VCurveShiftDir::Top, HCurveShiftDir::None) ||
            m_driver.getCenterCurve(&m_member, bottom, VCurveShiftDir::Bottom, HCurveShiftDir::None) ||
            FamInstUtil::getSketchOrComputedPlaneParams(&m_member, nullptr, &normal, true))
            return Err_Failure;
        const double height = vecDist(top->getEnd(m_end), bottom->getEnd(m_end));
        // Lowers the curves to half a height below the member, so that the shell of twice the
        // height overlaps it at top and bottom. With an upright normal, a height of 0.6, the
        // bottom at 2.4 and the end point at 3.0, they move by -0.9 to 2.1, and the shell reaches
        // 3.3.
        const XYZ toBottom = -(m_point.z - bottom->getEnd(m_end).z + 0.5 * height) * normal;
        CurveLoop loop;
        // The second neighbour comes first because its part leads to the meeting point; the step
        // and the first neighbour's part follow on from there.
        for (const Neighbour* neighbour : {&m_b, &m_a}) {
            Owner<GCurve> part = makePart(*neighbour, handles);
            if (!part)
                return Err_Failure;
            // Moved only after makePart has placed the control, which therefore stays in the plane
            // of the member.
            part->move(toBottom);
            loop.append(std::move(part));
            if (m_step && neighbour == &m_b) {
                m_step->move(toBottom);
                // Larger than the absolute value of either id, so it differs from the tags of both
                // parts: ids 120 and 45 give 166.
                m_step->setTag(std::abs(m_a.element->getId().getInt()) + 1 + std::abs(m_b.element->getId().getInt()));
                loop.append(std::move(m_step));
            }
        }
        loop.flip();
        return extrudeShellFromCurveLoop(target, loop, normal, 2 * height) ? Err_Failure : Err_Success;
    }

    // The part along the second neighbour leads to the meeting point, the part along the first one away from it.
    Owner<GCurve> makePart(const Neighbour& neighbour, Arr<ShapeHandleForEndAdjust>* handles) const {
        Owner<GCurve> part = neighbour.line->copy();
        const double from = neighbour.runsOn ? neighbour.param : part->getEndParam(0);
        const double to = neighbour.runsOn ? part->getEndParam(1) : neighbour.param;
        if (part->boundCurve(from, to))
            return nullptr;
        // Curves run from low to high parameters. A part that starts at the meeting point has to
        // be turned for the second neighbour, one that stops there for the first.
        if (neighbour.runsOn != neighbour.isLargest)
            part->flip();
        part->setTag(neighbour.element->getId().getInt());
        // Extends the end away from the meeting point, so that the corner stays where it is.
        if (!extendTargetCurve(part.get(), neighbour.isLargest ? 1 : 0, neighbour.angle))
            return nullptr;
        XYZ foot;
        double param = 0.5;
        // The control sits on the part where it is nearest to the member's end and points across
        // the curve. If that fails, the part is still used, just without a control.
        if (!part->closestPoint(m_driver.getCurve()->getEnd(m_end), &foot, &param)) {
            XYZ direction = vecCross(part->getTangent(param, false), m_normal);
            if (!vecUnit(&direction))
                handles->push_back(makeEndHandle(foot, direction, neighbour.element->getId()));
        }
        return part;
    }

    // Extends the curve at one end until it covers the full width of the member.
    bool extendTargetCurve(GCurve* part, int end, double angle) const {
        double length = m_driver.getCurve()->approxLength();
        // A slanting cut needs more length to cross the member: with a width of 0.4 and 30 degrees
        // it is 0.8 / 0.5 = 1.6. Near 0 or 180 degrees the sine would blow this up, so the
        // member's own length has to do.
        if (const double sine = std::fabs(std::sin(angle)); sine > kVecTolerance)
            length = std::max(length, 2 * m_driver.getJoinWidth(&m_member) / sine);
        double start = 0, stop = 0, period = 0;
        XYZ derivative;
        part->getEndParams(&start, &stop);
        part->evaluateRaw(0.5 * (start + stop), nullptr, &derivative);
        // Converts lengths into parameters, judged at the middle of the curve: at a speed of 2, a
        // length of 6 needs a span of 3.
        const double speed = vecLength(derivative);
        if (part->approxLength() >= length || speed <= kVecTolerance || stop - start >= length / speed)
            return true;
        double span = length / speed;
        // On a closed curve the span stops at half the period, so that the part doesn't run round
        // into itself, but it isn't made shorter than it already is.
        if (part->isParamCyclic(&period))
            span = std::max(stop - start, std::min(span, 0.5 * period));
        return !part->boundCurve(end == 0 ? stop - span : start, end == 0 ? stop : start + span);
    }

    const FamilyInstance& m_member;
    const CurveDriver& m_driver;
    const int m_end, m_index;
    const Arr<OffsetEndInfo>& m_merged;
    const ADocument* m_doc;
    Neighbour m_a, m_b;  // with the largest and the smallest angle
    const bool m_isSameNeighbour;
    XYZ m_point, m_normal, m_direction;  // of the end, pointing outwards
    bool m_isParallel = false, m_isStraightOn = false, m_turnsLeft = false;
    bool m_triedStep = false;
    Owner<GCurve> m_step;
};

// The records with the largest and the smallest angle among those before `ownIndex`; -1 if there are none.
void findLegacyJoinNeighbourIndices(const FamilyInstance& inst, const Arr<OffsetEndInfo>& records, int ownIndex,
                                    int end, int* largest, int* smallest) {
    const ViewFromEnd view(inst, end);
    JoinNeighbour one, first, second;
    // The wider angle decides, then the larger overlap, and the ids last, so the choice between
    // equal records is definite.
    const auto isNearer = [](double beyond, double overlap, bool winsWhenEqual) {
        return !almostEqual(beyond, 0) ? beyond > 0 : !almostEqual(overlap, 0) ? overlap > 0 : winsWhenEqual;
    };
    // Only earlier records count, so members that come later in the joint don't affect this cut.
    for (int i = 0; i < ownIndex; ++i) {
        if (!view.find(i, records[i].getEndInfo(), false, &one))
            continue;
        if (first.index == -1 ||
            isNearer(one.angleAsFirst - first.angleAsFirst, one.overlap - first.overlap, one.id >= inst.getId()))
            first = one;
        // The difference is reversed because the smallest angle wins here: 1.0 replaces 1.2. A
        // single usable record becomes both the largest and the smallest, which LaterTarget treats
        // as one neighbour.
        if (second.index == -1 ||
            isNearer(second.angleAsSecond - one.angleAsSecond, one.overlap - second.overlap, one.id <= inst.getId()))
            second = one;
    }
    *largest = first.index;
    *smallest = second.index;
}

}  // namespace

Err AdjustEndGStep::buildLaterElementTargetGeom(int index, FamilyInstance* inst, const Arr<OffsetEndInfo>& merged,
                                                Geometry* target, Arr<ShapeHandleForEndAdjust>& handles) const {
    if (!inst || !getDriver(inst) || !target)
        return Err_InvalidInput;
    int largest = -1, smallest = -1;
    findLegacyJoinNeighbourIndices(*inst, merged, index, m_end, &largest, &smallest);
    // Testing one index is enough, because the first usable record sets both.
    return largest == -1 ? Err_InvalidInput
                         : LaterTarget(*inst, m_end, index, merged, largest, smallest).build(target, &handles);
}
