// How the ends of beams and braces follow their supports, and when they have to be unjoined.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/ColumnSteps.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "FramingEnds/UnjoinStructElement.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FindViews.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

using AttachmentType = FamInstStructuralAttachment::AttachmentType;

namespace {

// Shorter moves count as none, so rounding noise in a computed position doesn't make an end move
// or a join look broken.
bool isNonZeroMove(const XYZ& move) { return vecLength(move) > kVecTolerance; }

// The normal must have unit length, because the signed distance is multiplied by it without
// dividing. For point (1, 2, 5), origin (0, 0, 3) and normal (0, 0, 1) the distance is 2 and the
// result (1, 2, 3).
XYZ projectOnPlane(const XYZ& point, const XYZ& origin, const XYZ& normal) {
    return point - vecDot(point - origin, normal) * normal;
}
// Expects a unit direction too. The line is endless, so the result may lie beyond the ends of the
// member that it stands for.
XYZ projectOnLine(const XYZ& point, const XYZ& origin, const XYZ& direction) {
    return origin + vecDot(point - origin, direction) * direction;
}

// Handed to posted failures as their test. It runs the check in its asking mode, and an element
// that no longer exists or has no structural driver counts as free.
bool isFreeOfAttachedStructElems(const ADocument* doc, ElementId id) {
    const auto* member = doc->getElementAs<FamilyInstance>(id);
    const StructCurveDriverBase* driver = member ? member->getStructCurveDriverBase() : nullptr;
    bool isHeld = false;
    if (driver)
        driver->checkForAttachedStructElems(member, true, &isHeld);
    return !isHeld;
}

// Computes how far an end has to move to stay on the element in a slot, or on a given one.
class EndMove {
public:
    // If the join can't be kept, `checkOnly` sets `lost`; otherwise a failure is posted.
    EndMove(const FamilyInstance& member, int slot, bool useAttachment, ElementId joinedId, bool checkOnly, bool* lost)
        : m_member(member),
          m_driver(member.getFamInstCurveDriver()),
          m_doc(member.getDocument()),
          m_slot(slot),
          m_end(slot % 2),
          m_useAttachment(useAttachment),
          m_targetId(joinedId),
          m_checkOnly(checkOnly),
          m_lost(lost) {}

    // Collects the geometry that both searches share, then hands over by structural type. A zero
    // vector means that the end can stay, but also that nothing could be computed, so callers
    // learn of a broken join from the lost flag or a posted failure instead.
    XYZ find() {
        if (!m_driver)
            return A_WARNED(XYZ(), "No curve driver in family instance");
        const StructuralType::Enum type = m_member.getStructType();
        XYZ ends[2];
        // The geometry calls return an error code, so a non-zero result means that the ends or the
        // work plane are unavailable.
        if ((type != StructuralType::Beam && type != StructuralType::Brace) || m_driver->getEnds(&ends[0], &ends[1]) ||
            FamInstUtil::getSketchOrComputedPlaneParams(&m_member, &m_origin, &m_normal, true))
            return XYZ();
        m_point = ends[m_end];
        // Moves are measured from this projection, not from the end itself, so an end slightly off
        // the work plane doesn't add its own offset to the move.
        m_foot = projectOnPlane(m_point, m_origin, m_normal);
        m_along = ends[1] - ends[0];
        // Curved beams, and curves other than lines, use the chord as their direction. A chord
        // without length can't be made a unit vector, and then the end stays.
        if (const GLine* line =
                m_driver->isCurvedBeam(&m_member) ? nullptr : asKindOf<const GLine>(m_driver->getCurve()))
            m_along = line->getDirection();
        else if (vecUnit(&m_along))
            return XYZ();
        return type == StructuralType::Beam ? findForBeam() : findForBrace();
    }

private:
    const FamInstStructuralAttachment& getRecord() const { return m_driver->attachmentData(); }
    bool isInTypeBox(const FamilyInstance& column, XYZ point, bool inPlan = false) const {
        Outline box;
        if (FamInstUtil::getSymbolBBox(&column, &box, true))
            return true;  // without a bounding box, assume that the point is still in the column
        // The box is in the coordinates of the column's family, so the point has to be taken there
        // before it is compared. This also covers rotated columns.
        point = column.getTrf().invert().mapPoint(point);
        if (!inPlan)
            return FamInstUtil::isPointInBBox(box, point, kJoinReach);
        // Setting the heights of both the box and the point to zero leaves a comparison in the
        // column's own x and y, whatever the height of the point.
        const XYZ low = box.getMin(), high = box.getMax();
        return FamInstUtil::isPointInBBox(Outline({low.x, low.y, 0}, {high.x, high.y, 0}), {point.x, point.y, 0},
                                          kJoinReach);
    }

    // ---- Joins that can't be kept
    void lose(UnjoinStructElement::IsFree isFree = nullptr) {
        // With `m_checkOnly` the flag is written without a test, so whoever asks for a check must
        // pass a valid pointer.
        if (m_checkOnly)
            *m_lost = true;
        else
            postCannotKeepJoinedError(m_doc, m_member.getId(), m_end, {m_member.getId(), m_targetId}, isFree);
    }
    // The end is no longer at its column. Members of trusses move with the truss.
    XYZ releaseFromColumn() {
        if (m_checkOnly || !m_member.isTrussMember()) {
            lose(isFreeOfAttachedStructElems);
            return XYZ();
        }
        // The pointer is tested here because checkForAttachedStructElems passes on its own
        // argument, which may be null when it isn't only checking.
        if (m_lost)
            *m_lost = true;
        // This vector isn't a measured distance. Being non-zero, it makes
        // checkForAttachedStructElems see the end as away, while the flag turns the result of
        // getEndMoveBasedOnJoin into a failure.
        return {1, 0, 0};
    }
    // For an attachment to an element that can't carry this member. The failure is put on that
    // other element, with its deletion as the resolution, and the end gets no move.
    XYZ refuse(const FamilyInstance& other) const {
        const FamilySymbol* type = other.getMasterFamilySymbol();
        if (!type || !type->getSymbolFamily())
            return XYZ();  // its type was lost from a damaged file, so the end stays where it is
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::CannotChangeCategory));
        failure->setFailingElement(other.getId());
        failure->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(other.getId()));
        m_doc->postFailure(std::move(failure));
        return XYZ();
    }

    // ---- Beams end at columns
    ElementId findFreeColumn() const {
        Arr<EndInfo> joined;
        m_driver->getElemsAtControlJoin(m_end, &joined);
        // Takes the first joined column, but passes over one whose referenced end is itself driven
        // by this beam; otherwise beam and column would each take their position from the other.
        for (const EndInfo& info : joined) {
            const auto* column = m_doc->getElementAs<FamilyInstance>(info.getElementId());
            const StructColumnCurveDriver* driver = column ? column->getStructColumnCurveDriver() : nullptr;
            ElementId beam;
            if (driver && !(driver->isDrivenByBeam(column, getRecord().getEndOfReferencedElement(m_end), &beam) &&
                            beam == m_member.getId()))
                return column->getId();
        }
        return ElementId();
    }

    // For curve-driven columns the nearest point of the axis decides. With a vertical axis from
    // height 0 to 10 and the end at height 12, the nearest point is at 10, so the heights differ
    // and the beam doesn't touch, even if it is inside the section in plan.
    bool touches(const FamilyInstance& column) const {
        if (!column.isCurveDrivenColumn())
            return isInTypeBox(column, m_point);
        const GCurve& axis = *column.getCurveDriver()->getCurve();
        XYZ nearest;
        if (axis.closestPoint(m_point, &nearest))
            return false;
        // In a vertical column the beam may be off-centre.
        return vecAlmostEqual(nearest, m_point) ||
               (vecAlmostEqual2d(axis.getEnd(0), axis.getEnd(1)) && std::abs(nearest.z - m_point.z) <= kVecTolerance &&
                isInTypeBox(column, m_point, true));
    }

    XYZ findForBeam() {
        // A recorded distance fixes the height on the column, so the tests that let the end stay
        // where it is are skipped and the point is always recomputed.
        const bool keepsDistance = m_useAttachment && getRecord().getAttachmentType(m_end) == AttachmentType::Distance;
        bool isStructRef = false;
        // The given element comes first, then the reference stored in the slot. Joined columns are
        // searched only for a kept distance and in the first slot of each end, since a second slot
        // speaks only for its own reference.
        if (!m_targetId.isValid()) {
            m_targetId = m_driver->getStructRef(m_slot);
            isStructRef = !keepsDistance;
            if (keepsDistance && !m_targetId.isValid() && m_slot < 2)
                m_targetId = findFreeColumn();
        }
        const auto* column = m_doc->getElementAs<FamilyInstance>(m_targetId);
        if (!column)
            return XYZ();
        // Beams can be attached to columns only; a reference to a member of another type is
        // refused.
        if (column->getStructType() != StructuralType::Column)
            return refuse(*column);
        if (isStructRef && column->isCurveDrivenColumn()) {  // curves are joined instead; the reference is outdated
            // The unjoining is postponed until after execution, so the reference isn't changed
            // while the move is being computed.
            if (m_checkOnly)
                *m_lost = true;
            else
                m_doc->postAfterExecutionCallback(new SilentUnjoinStructElemCB(m_member.getId(), m_end), nullptr);
            return XYZ();
        }
        if (!keepsDistance) {
            if (touches(*column))
                return XYZ();
            // Being outside the column in plan can be mended by a move, but once the vertical span
            // of the end misses the column's box there is nothing left to end at.
            if (!FamInstUtil::doesEndZSpanIntersectBBox(&m_member, m_end, column, kJoinReach, nullptr))
                return releaseFromColumn();
            // The heights are known to overlap here, so the position in plan is enough. This lets
            // an end stay whose point is above the column's top while its span still meets the
            // column.
            if (!column->isCurveDrivenColumn() && isInTypeBox(*column, m_point, true))
                return XYZ();
        }

        // These defaults, the instance origin and a vertical axis, stay in force for a column
        // without curve driver, and wherever findOnAxis finds nothing better.
        XYZ axisPoint, axis(0, 0, 1);
        column->getInstanceOrigin(&axisPoint, true);
        if (column->getCurveDriver() || keepsDistance)
            findOnAxis(*column, keepsDistance, &axisPoint, &axis);
        const bool hasOwnPlane = m_driver->hasComputedSketchPlane(&m_member);
        // The target on the axis would turn an off-centre beam. With the foot at (0, 0, 0), the
        // beam along x and the axis point at (10, 0.3, 0), the straight continuation ends at (10,
        // 0, 0); if that is still in the column's box it replaces the axis point and the beam
        // keeps its direction.
        if (!column->isCurveDrivenColumn()) {
            // Lengthen or shorten the beam in its own direction if that takes it into the column.
            XYZ across, straightOn = projectOnLine(axisPoint, m_foot, m_along);
            // Here `across` is perpendicular to the beam within its plane, so this only removes
            // the sideways offset and leaves the height of the axis point alone, unlike the
            // projection on the line.
            if (hasOwnPlane && !vecCrossUnit(m_normal, m_along, &across))
                straightOn = projectOnPlane(axisPoint, m_foot, across);
            if (keepsDistance)
                straightOn.z = axisPoint.z;
            if (isInTypeBox(*column, straightOn))
                axisPoint = straightOn;
        }
        // The recorded height has to be kept, so the point isn't brought back onto the work plane
        // as it is below.
        if (keepsDistance)
            return axisPoint - m_foot;
        // Close to zero when the axis runs nearly parallel to the work plane. It is the divisor
        // below, so small values have to be handled separately or the crossing would be flung far
        // away.
        const double slope = vecDot(axis, m_normal);
        if (hasOwnPlane) {
            // A computed plane follows the beam, so the end keeps its height and only moves in
            // plan. If the axis point at that height is outside the column, the join is given up.
            axisPoint.z = m_foot.z;
            if (!isInTypeBox(*column, axisPoint))
                return releaseFromColumn();
        } else if (std::fabs(slope) < kTenthOfDegree) {
            // The axis practically lies along the work plane and has no usable crossing with it,
            // so the point of the axis nearest to the end is taken.
            axisPoint = projectOnLine(m_foot, axisPoint, axis);
        } else {
            // Slides along the axis to its crossing with the work plane. For a horizontal plane at
            // height 12, an axis point at height 10 and axis (0, 0.6, 0.8), the slope is 0.8 and
            // the step 2 / 0.8 = 2.5, which adds (0, 1.5, 2) and arrives at height 12.
            axisPoint = axisPoint + (vecDot(m_origin - axisPoint, m_normal) / slope) * axis;
        }
        return axisPoint - m_foot;
    }

    // The point on the column's axis at the height of the end, or at the recorded distance from an end of the column.
    void findOnAxis(const FamilyInstance& column, bool keepsDistance, XYZ* point, XYZ* direction) {
        // Owns the curve if it has to be built for a column without driver, so it must live as
        // long as `curve` is used.
        Owner<GCurve> copy;
        const GCurve* curve = column.getCurveDriver() ? column.getCurveDriver()->getCurve() : column.getCurve(copy);
        if (!curve)
            return;
        XYZ from = m_point;
        // Distances run from the recorded end into the column, upwards from end 0 and downwards
        // from end 1. With end 1 at height 10 and a distance of 3 the end belongs at height 7.
        // Only the height matters, since `from` just places a horizontal plane.
        if (const int refEnd = getRecord().getEndOfReferencedElement(m_end); keepsDistance && isEnd(refEnd)) {
            const double distance = getRecord().getAttachmentDistance(m_end);
            from = curve->getEnd(refEnd) + XYZ(0, 0, refEnd == 0 ? distance : -distance);
            // The distance is vertical, so it is compared with the column's height and not with
            // the length of its axis.
            if (distance > std::fabs(curve->getEnd(1).z - curve->getEnd(0).z) + kVecTolerance)
                lose();
        }
        // If the plane crosses the axis, the first crossing is used and the direction stays as the
        // caller set it.
        Arr<XYZ> crossings;
        if (intersectSurfWithCurve(Plane({0, 0, 1}, from), *curve, true, true, nullptr, &crossings) ==
                IntersectionResult::Points &&
            !crossings.empty()) {
            *point = crossings[0];
            return;
        }
        // The column doesn't reach the wanted height. The point of its axis nearest to the end is
        // used, together with the tangent there, so that the caller can follow the axis on to the
        // work plane.
        double param = 0.0;
        if (!curve->closestPoint(m_point, point, &param))
            curve->evaluate(param, false, nullptr, nullptr, direction);
    }

    // ---- Braces end at members of any kind
    ElementId findJoined() const {
        Arr<EndInfo> joined;
        m_driver->getElemsAtControlJoin(m_end, &joined);
        // The first joined element counts, whatever its kind; findForBrace judges whether it can
        // carry a brace. Walls are passed over, as is the brace itself.
        for (const EndInfo& info : joined)
            if (info.getElementId().isValid() && info.getElementId() != m_member.getId() &&
                !m_doc->getElementAs<VWall>(info.getElementId()))
                return info.getElementId();
        return ElementId();
    }

    XYZ findForBrace() {
        if (!m_targetId.isValid())
            m_targetId = m_driver->getStructRef(m_slot);
        // As for beams, only the first slot of an end falls back on the joined elements, so a
        // second slot without a reference gives no move.
        if (!m_targetId.isValid() && m_slot < 2)
            m_targetId = findJoined();
        const auto* other = m_doc->getElementAs<FamilyInstance>(m_targetId);
        if (!other)
            return XYZ();
        const StructuralType::Enum type = other->getStructType();
        if (type == StructuralType::Column && !other->getCurveDriver())
            return findOnUprightColumn(*other);
        // Everything below needs the other member's curve, and only beams, braces and columns can
        // hold a brace.
        if (!other->getCurveDriver() || !other->getCurveDriver()->getCurve() ||
            (type != StructuralType::Beam && type != StructuralType::Brace && type != StructuralType::Column))
            return refuse(*other);
        const Owner<GCurve> curve = getCurveOfMember(*other);
        if (!curve)
            return XYZ();
        // Without the attachment data the end goes to the nearest place on the other member. With
        // it, the recorded place is restored: a height on a leaning column, a distance or ratio
        // along a beam or brace.
        if (!m_useAttachment)
            return findNearest(*other, *curve) - m_foot;
        XYZ place;
        const bool isKept = type == StructuralType::Column ? findAtHeight(*curve, &place) : findAlong(*curve, &place);
        if (isKept)
            return place - m_foot;
        lose();
        return XYZ();
    }

    // The justified curve, which may be offset from the member's line.
    static Owner<GCurve> getCurveOfMember(const FamilyInstance& other) {
        Owner<GCurve> curve;
        if (GeomPosUtil::isGeomJustificationEnabledForElement(&other) &&
            !GeomPosUtil::computeJustifiedCurve(&other, curve, false) && curve)
            return curve;
        // A copy, because it is shifted below and the other member's own curve must not change.
        curve = other.getCurveDriver()->getCurve()->copy();
        const FamInstCurveDriver* framing = other.getFamInstCurveDriver();
        XYZ normal, along, aside;
        if (!framing || other.getStructType() != StructuralType::Beam ||
            FamInstUtil::getSketchOrComputedPlaneParams(&other, nullptr, &normal, true))
            return curve;
        curve->evaluate(0, true, nullptr, nullptr, &along);
        // The offsets are applied as one translation, using the tangent at the start of the curve.
        // If the tangent is parallel to the normal there is no sideways direction, and only the
        // offset along the normal remains.
        XYZ shift = framing->getInsertionZ() * normal;
        if (!vecCrossUnit(normal, along, &aside))
            shift = shift + framing->computeInsertionS(&other, framing->getBeamHJustification()) * aside;
        curve->transform(Trf::translation(shift));
        return curve;
    }

    XYZ findNearest(const FamilyInstance& other, const GCurve& curve) {
        // Members of trusses look straight up and down for the other curve, so the end keeps its
        // position in plan. getEndMoveBasedOnJoin reports a failure for truss members that would
        // move sideways.
        if (m_member.isTrussMember() && other.getStructType() != StructuralType::Column) {
            XYZ crossing;
            Outline box;
            if (intersectCurvesNearPnt(curve, GLine(m_foot - XYZ(0, 0, 1), m_foot + XYZ(0, 0, 1)), m_foot, false, false,
                                       &crossing)) {
                // When checking, the end may be off the curve by at most half the height of the
                // type's box. With a box from -0.4 to 0.6 that is 0.5, so a crossing 0.7 above the
                // foot loses the join.
                if (m_checkOnly && !FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(&other, &box, nullptr) &&
                    std::fabs(crossing.z - m_foot.z) > (box.getMax().z - box.getMin().z) / 2 + kVecTolerance)
                    *m_lost = true;
                return crossing;
            }
        }
        XYZ foot, within;
        // projectPoint may land beyond the end of the curve while closestPoint stays within it, so
        // the distance between the two is the overshoot. If there is no projection, returning the
        // foot makes the move zero.
        if (curve.projectPoint(m_foot, &foot))
            return m_foot;
        // Slightly beyond the end the join still holds, but no further.
        return !curve.closestPoint(m_foot, &within) && vecDist(foot, within) > kJoinReach ? within : foot;
    }

    // At the recorded distance from one end, or at the recorded fraction of the length. Both are measured from that end
    // inwards.
    bool findAlong(const GCurve& curve, XYZ* place) const {
        const double length = curve.exactLengthSlowlyComputed();
        const bool isRatio = getRecord().getAttachmentType(m_end) == AttachmentType::Ratio;
        // A ratio is turned into a length first, so both kinds share the test below: a ratio of
        // 0.25 on a curve of length 8 becomes 2.
        const double distance =
            isRatio ? getRecord().getAttachmentRatio(m_end) * length : getRecord().getAttachmentDistance(m_end);
        // The other member has become too short for the recorded place, or has no length at all.
        // The caller then gives up the join.
        if (length <= kVecTolerance || distance > length + kVecTolerance)
            return false;
        const int refEnd = getRecord().getEndOfReferencedElement(m_end);
        // Without a recorded end there is nothing to measure from, so the nearest point of the
        // curve serves.
        if (!isEnd(refEnd))
            return !curve.closestPoint(m_point, place);
        *place = GeomPosTools::findAttachedPoint(curve, getRecord(), m_end, refEnd);
        return true;
    }

    // For leaning columns the record contains a height above a level.
    bool findAtHeight(const GCurve& curve, XYZ* place) const {
        const auto* level = m_doc->getElementAs<Level>(getRecord().getStoredLevelReference(m_end));
        Arr<XYZ> crossings;
        if (!level)
            return false;
        // With the level at 3 and a recorded distance of 1.2 the plane is at height 4.2. Exactly
        // one crossing is required, because a curved axis could pass that height twice and the
        // record doesn't tell which place is meant.
        const Plane atHeight({0, 0, 1}, {0, 0, level->getElevation() + getRecord().getAttachmentDistance(m_end)});
        if (intersectSurfWithCurve(atHeight, curve, true, true, nullptr, &crossings) != IntersectionResult::Points ||
            crossings.size() != 1)
            return false;
        *place = crossings[0];
        return true;
    }

    XYZ findOnUprightColumn(const FamilyInstance& column) {
        XYZ place;
        column.getInstanceOrigin(&place, true);
        // Taking over the foot's own height keeps the move horizontal: the brace is centred on the
        // column but neither raised nor lowered.
        if (!m_useAttachment)
            return XYZ(place.x, place.y, m_foot.z) - m_foot;
        // The distance counts from this level. If the level can't be found, the height of the
        // instance origin serves as the base.
        const auto* level = m_doc->getElementAs<Level>(getRecord().getStoredLevelReference(m_end));
        if (level)
            place.z = level->getElevation();
        Owner<GCurve> axis;
        const GCurve* curve = column.getCurve(axis);
        const double length = curve ? curve->exactLengthSlowlyComputed() : 0.0,
                     distance = getRecord().getAttachmentDistance(m_end);
        const Owner<ParameterValue> offset = column.getParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM);
        const double base = offset && offset->isDouble() ? offset->asDouble() : 0.0;
        // The distance may fit the column measured from its foot or from the level below it. With
        // length 10 and base offset 2, a distance of 11 exceeds the length but lies between 2 and
        // 12 and is kept; 13 fits neither way and loses the join.
        if (distance > length + kVecTolerance &&
            (distance < base - kVecTolerance || distance > base + length + kVecTolerance)) {
            lose();
            return XYZ();
        }
        return place + XYZ(0, 0, distance) - m_foot;
    }

    // Held by reference, so the member must outlive this object.
    const FamilyInstance& m_member;
    const FamInstCurveDriver* m_driver;
    ADocument* m_doc;
    // The end is the slot modulo 2, so a slot number of 3 would belong to end 1.
    int m_slot, m_end;
    bool m_useAttachment;
    // May be invalid at first. The search fills it in, and lose() then names it in the failure.
    ElementId m_targetId;
    bool m_checkOnly;
    bool* m_lost;
    XYZ m_origin, m_normal;  // of the member's work plane
    XYZ m_point, m_foot;     // the end, and its projection onto that plane
    XYZ m_along;
};

}  // namespace

// Whether the end leans against a beam in the same vertical plane, as in a knee brace. Compares transforms, not lines,
// because the lines may be skew until both ends have followed.
static bool isStrutAtEnd(const FamilyInstance& inst, int end) {
    // The caller must make sure that there is a curve driver.
    ElementId carrierId;
    const bool isOnSide = inst.getCurveDriver()->isEndAtSideJoin(end, &carrierId);
    const auto* carrier = isOnSide ? inst.getDocument()->getElementAs<FamilyInstance>(carrierId) : nullptr;
    if (!carrier || !carrier->getFamInstCurveDriver())
        return false;
    // A beam along (1, 0, 0) and a brace along (0.7, 0, 0.7) aren't parallel but coincide in plan,
    // so the brace is a strut. A brace along (0, 0.7, 0.7) crosses the beam in plan and isn't.
    const XYZ own = inst.getTrf().getX(), theirs = carrier->getTrf().getX();
    return !vecsAreParallel(own, theirs) && vecsAreParallel({own.x, own.y, 0}, {theirs.x, theirs.y, 0});
}

// ---- The required move of an end -----------------------------------------------------------------------------------

Err FamInstCurveDriver::getEndMoveBasedOnJoin(const FamilyInstance* inst, int end, bool useAttachment, XYZ* move,
                                              ElementId joinedId, bool checkOnly) const {
    if (!A_ASSERT(inst && move && isEnd(end)))
        return Err_Failure;
    const ADocument* doc = inst->getDocument();
    // Shared by all searches started through the lambda, so one lost join is enough for a failure
    // at the end.
    bool isLost = false;
    const auto findMove = [&](int slot, ElementId id, bool asksOnly) {
        return EndMove(*inst, slot, useAttachment, id, asksOnly, &isLost).find();
    };
    XYZ first, second;
    if (inst->getStructType() == StructuralType::Brace) {
        // One element is enough. Columns are tried before beams.
        const FamilyInstance* others[] = {
            doc->getElementAs<FamilyInstance>(joinedId.isValid() ? joinedId : getStructRef(end)),
            doc->getElementAs<FamilyInstance>(getCarriers(end)[1])};
        // The loops don't stop at a match, so the last one wins: a beam replaces a column, and the
        // first slot's element replaces a second carrier of the same type. With a column in
        // others[0] and a beam in others[1], `chosen` goes from 0 to 1 and only the second carrier
        // moves the end.
        int chosen = -1;
        for (const StructuralType::Enum type : {StructuralType::Column, StructuralType::Beam})
            for (const int i : {1, 0})
                if (others[i] && others[i]->getStructType() == type)
                    chosen = i;
        // If neither element is a column or beam, `chosen` stays -1 and both slots are asked.
        if (chosen != 1)
            first = findMove(end, joinedId, checkOnly);
        if (chosen != 0)
            second = findMove(getCarrierSlots(end)[1], ElementId(), checkOnly);
    } else if (!joinedId.isValid() && !hasCarrier(end)) {
        Arr<ElementId> columns;
        getCurveJoinedColumns(inst, end, &columns, nullptr);
        for (const ElementId column : columns) {
            // Each column gets a fresh start, or a rejected one would spoil the next. If all of
            // them are lost, the flag of the last stays set and causes the failure below.
            isLost = false;
            first = findMove(end, column, true);
            if (!isLost)
                break;
        }
    } else {
        // A beam can follow two carriers at this end, and their moves are added up.
        first = findMove(end, joinedId, checkOnly);
        second = findMove(getCarrierSlots(end)[1], ElementId(), checkOnly);
    }
    *move = isNonZeroMove(first) || isNonZeroMove(second) ? first + second : XYZ();
    // The move has already been written here, so it is filled in even if one of the following
    // tests returns an error.
    XYZ ends[2], normal;
    if (isLost || getEnds(&ends[0], &ends[1]) ||
        FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &normal, true))
        return Err_Failure;
    // An end may leave its work plane only if that plane is computed from the member and so goes
    // along with it. Replaying journals from before 1.600 keeps the stricter rule.
    if (std::fabs(vecDot(normal, *move)) > kVecTolerance &&
        (!hasComputedSketchPlane(inst) || JournalData::filePlayingIsOlderThan("1.600")))
        return Err_Failure;
    // Members of a system may only get longer or shorter in plan. For a chord along x, a move of
    // (0.5, 0, 1) is accepted and (0, 0.5, 0) is not.
    if (DLLAccess_Trussel::getInstance().isMemberOfSystem(inst) && isNonZeroMove(*move)) {
        const XYZ chord = ends[0] - ends[1];
        return vecsAreParallel({move->x, move->y, 0}, {chord.x, chord.y, 0}) ? Err_Success : Err_Failure;
    }
    // Ends of truss members may move up or down, but not sideways.
    return vecLength2d(*move) > kVecTolerance && inst->isTrussMember() ? Err_Failure : Err_Success;
}

// Returns Err_Success on every path; trouble is reported by posted failures. `nothingDone` stays
// true if the end needn't move or its move is refused.
Err FamInstCurveDriver::regenForAttachedStructElem(Element* element, int end, bool useAttachment, bool* nothingDone,
                                                   const Arr<ElementId>* candidates) {
    auto* inst = asKindOf<FamilyInstance>(element);
    bool ignored = false;
    bool& didNothing = nothingDone ? *nothingDone : ignored;
    didNothing = true;
    XYZ move, normal, ends[2];
    if (!A_ASSERT(inst && inst->getCurveDriver() == this && isEnd(end)))
        return Err_Success;
    if (!candidates) {
        getEndMoveBasedOnJoin(inst, end, useAttachment, &move, ElementId(), false);
    } else {
        // Candidates are only asked, so rejected ones post no failure. The first that accepts the
        // end supplies the move.
        for (const ElementId candidate : *candidates)
            if (candidate.isValid() && !getEndMoveBasedOnJoin(inst, end, useAttachment, &move, candidate, true))
                break;
    }
    if (!isNonZeroMove(move) || getEnds(&ends[0], &ends[1]) ||
        FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &normal, true))
        return Err_Success;
    ADocument* doc = inst->getDocument();
    // The same rule for leaving the work plane as in getEndMoveBasedOnJoin, repeated because the
    // result of that call isn't kept.
    if (std::fabs(vecDot(normal, move)) <= kVecTolerance ||
        (hasComputedSketchPlane(inst) && !JournalData::filePlayingIsOlderThan("1.600"))) {
        didNothing = false;
        const XYZ chord = ends[0] - ends[1];
        // Such a member can't be pushed sideways by its support, so it is detached after execution
        // instead of moved.
        if (DLLAccess_Trussel::getInstance().placesItself(inst) &&
            !vecsAreParallel({move.x, move.y, 0}, {chord.x, chord.y, 0}))
            doc->postAfterExecutionCallback(new SilentUnjoinStructElemCB(inst->getId(), end), nullptr);
        else if (isStrutAtEnd(*inst, 1 - end))  // it keeps its slope and slides along its support
            CDUtil::moveCurve(inst, move);
        else {
            XYZ onwards;
            // Asks whether the other end has a move pending as well, without posting anything.
            // That end may be about to follow the same change.
            const bool isOtherToFollow =
                !getEndMoveBasedOnJoin(inst, 1 - end, useAttachment, &onwards, ElementId(), true) &&
                isNonZeroMove(onwards);
            // The entry for the other end is used only if that end is to follow.
            const XYZ now[] = {ends[0] + (end == 0 ? move : onwards), ends[1] + (end == 1 ? move : onwards)};
            if (isOtherToFollow && asKindOf<const GLine>(getCurve())) {
                CDUtil::setLineEnds(inst, now[0], now[1]);  // both at once, so that attached members keep their place
                return Err_Success;
            }
            // If this end would reach the current position of the other end or pass it, move the other end first.
            const XYZ towards = ends[1 - end] - ends[end];
            // Compares the length that would remain, measured along the old chord, with the join
            // reach. With 5 between the ends and a move of 6 towards the other end, -1 remains, so
            // the other end has to make room first or the curve would collapse or turn round.
            if (isOtherToFollow && vecDot(towards - move, towards) < kJoinReach * vecLength(towards))
                setCurveEnd(inst, 1 - end, now[1 - end], false);
            setCurveEnd(inst, end, now[end], false);
        }
        return Err_Success;
    }
    // The end would leave the user's work plane.
    kvo::Set<ElementId> shown{inst->getId()};
    // All elements involved at this end are collected, so that the failure shows the supports
    // together with the member.
    for (const ElementId carrier : getCarriers(end))
        if (carrier.isValid())
            shown.insert(carrier);
    Arr<ElementId> columns;
    getCurveJoinedColumns(inst, end, &columns, nullptr);
    shown.insert(columns.begin(), columns.end());
    postCannotKeepJoinedError(doc, inst->getId(), end, shown);
    return Err_Success;
}

// ---- Checking the ends ---------------------------------------------------------------------------------------------

Err FamInstCurveDriver::checkForAttachedStructElems(const Element* element, bool checkOnly, bool* attached) const {
    // Sorts the trouble at each end into two kinds, away from its support or merely misplaced at a
    // joined column, and reports once for the whole member. Attachment data is ignored throughout;
    // only the geometry counts.
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!A_ASSERT(inst && inst->getCurveDriver() == this && (!checkOnly || attached)))
        return Err_Success;
    if (checkOnly)
        *attached = false;
    kvo::Set<ElementId> shown{inst->getId()};
    int lastEnd = -1, numEnds = 0;
    bool isSilent = true;
    for (int end = 0; end < 2; ++end) {
        bool isAway = false, isMisplaced = false;
        // `checkOnly` is passed on, so outside of checks these searches may post failures of their
        // own. A move counts only if the slot really holds a reference.
        for (const int slot : getCarrierSlots(end))
            if (isNonZeroMove(EndMove(*inst, slot, false, ElementId(), checkOnly, attached).find()) &&
                getStructRef(slot).isValid()) {
                isAway = true;
                shown.insert(getStructRef(slot));
            }
        Arr<ElementId> columns;
        Arr<int> columnEnds;
        getCurveJoinedColumns(inst, end, &columns, &columnEnds);
        for (int i = 0; i < columns.size(); ++i) {
            bool isLost = false;
            // Always asked in checking mode with a flag of its own, so a single column neither
            // posts a failure nor touches `attached`; the result is gathered for the report below.
            if (isNonZeroMove(EndMove(*inst, end, false, columns[i], true, &isLost).find()) || isLost)
                isAway = true;
            else if (!isAway && !isMisplaced && !isEndAtJoinPosition(inst, end, columns[i], columnEnds[i]))
                isMisplaced = true;
            else
                continue;
            shown.insert(columns[i]);
        }
        if (!isAway && !isMisplaced)
            continue;
        lastEnd = end;
        ++numEnds;
        isSilent = isSilent && !isAway;
    }
    // When checking, `attached` may already be true here, because a search that lost its join sets
    // it and still returns a zero move.
    if (numEnds == 0)
        return Err_Success;
    if (checkOnly) {
        *attached = true;
        return Err_Success;
    }
    // The value 2 stands for both ends.
    const int end = numEnds == 2 ? 2 : lastEnd;
    ADocument* doc = inst->getDocument();
    // If ends are only misplaced and none is away, the member is unjoined without bothering the
    // user.
    if (doc && (isSilent || shouldPreferSilentUnjoin(inst, end)))
        doc->postAfterExecutionCallback(new SilentUnjoinStructElemCB(inst->getId(), end), nullptr);
    else if (doc)
        postCannotKeepJoinedError(doc, inst->getId(), end, shown, isFreeOfAttachedStructElems);
    return Err_Success;
}

bool FamInstCurveDriver::isStructJoinViable(const Element* first, const Element* second, bool checkAutojoin,
                                            bool checkVertical) {
    Outline a, b;
    if (!first || !second || !first->getBBox(&a) || !second->getBBox(&b) || !a.intersects(b, kJoinReach) ||
        !elemsCoexist(first, second))
        return false;
    // The order of the elements matters. If the first stands exactly on top of the second, the
    // vertex tolerance already rejects the pair; if the second stands on the first, it is accepted
    // up to a gap of the join reach.
    if (checkVertical &&
        (a.getMin().z + TessEpsCntrl().getVertexEps() > b.getMax().z || b.getMin().z > a.getMax().z + kJoinReach))
        return false;
    return !checkAutojoin ||
           (!CleanPairGStep::doNotAutojoinIsSet(first) && !CleanPairGStep::doNotAutojoinIsSet(second));
}

// ---- Dragging a joined end -----------------------------------------------------------------------------------------

Err FamInstCurveDriver::getAllowedMovePlaneForJoinDragControl(const Element* element, int end, const DBView* view,
                                                              double* point, double* normal, bool* staysInPlane) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    XYZ ends[2], across;
    if (!inst || inst->getCurveDriver() != this || !view || getEnds(&ends[0], &ends[1]))
        return A_WARNED(Err_InvalidInput, "Bad Args");
    // Any value other than 1 gives the start, including 2 for a control that belongs to neither
    // end.
    if (point)
        XYZOut{point} = ends[end == 1];
    const bool hasOwnPlane = hasComputedSketchPlane(inst), isStraight = asKindOf<const GLine>(getCurve()) != nullptr;
    // Only the ends of straight members with a computed plane may leave it, since that plane is
    // computed anew from the member.
    if (staysInPlane)
        *staysInPlane = !(hasOwnPlane && end < 2 && isStraight);
    if (!normal)
        return Err_Success;
    const XYZOut result(normal);
    // In a plane chosen by the user the drag has to stay in that plane, whatever the view.
    if (!hasOwnPlane)
        return inst->getSketchPlaneParams(nullptr, result);
    const bool isBeam = inst->getStructType() == StructuralType::Beam;
    result = {0, 0, 1};
    if (view->getViewType() != ViewType::ThreeD && isVerticalModelView(view)) {
        if (const Err err = getComputedSketchPlaneParams(inst, nullptr, &across))
            return err;
        // In elevations and sections a horizontal drag plane would be seen edge-on. For a straight
        // beam along x whose plane normal is z, `aside` points along y, so the end moves in the
        // vertical plane through the beam.
        result = across;
        XYZ aside;
        if (isBeam && !isVerticalCurvedBeam(inst) && isEnd(end) && !vecCrossUnit(ends[1] - ends[0], across, &aside))
            result = aside;
        return Err_Success;
    }
    // Braces and the ends of straight beams keep the horizontal plane set above. Curved beams and
    // controls between the ends go on to use the beam's own plane, so that dragging doesn't take
    // the curve out of it.
    if (!isBeam || (isEnd(end) && isStraight))
        return Err_Success;
    if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &across, true))
        return Err_Failure;
    result = across;
    return Err_Success;
}
