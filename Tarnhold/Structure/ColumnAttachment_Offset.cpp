// Measures how far the attached end of a column is from its level. Rays from the column at level height find the
// target; the justification decides which of them counts.
#define A_SOURCE "Elem\\ColumnAttachment"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/ColumnAttachmentSteps.h"
#include "Structure/ColumnTarget.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

using Justification = ColumnAttachmentJustification;

namespace {

// The line of a leaning column; null for all others.
const GLine* getAxis(const FamilyInstance& column) {
    // Null has two causes: the column has no driver of this kind, or its curve isn't a straight
    // line. Callers treat both as having no axis.
    const StructColumnCurveDriver* driver = column.getStructColumnCurveDriver();
    return driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
}

// A leaning column driven by its end points gives false even though it has an axis, and is then
// measured vertically.
bool keepsItsAngle(const FamilyInstance& column) { return getAxis(column) && column.isCurveDrivenColumnAngleDriven(); }

}  // namespace

// ---- Placement of the column ---------------------------------------------------------------------------------------

// For columns that follow a line and have no levels, this is the height of that end.
double ColumnAttachment::getLevelElev(const FamilyInstance* column, int baseOrTop) {
    const CurveDriver* driver = column->getCurveDriver();
    const StructColumnCurveDriver* leaning = column->getStructColumnCurveDriver();
    // A driver that isn't the leaning kind means a column on a line without levels.
    if (driver && !leaning) {
        // The higher end counts as the top whichever way the line was drawn: with ends at heights
        // 12 and 3, the top is 12 and the base 3.
        XYZ ends[2];
        driver->getEnds(&ends[0], &ends[1]);
        return baseOrTop == FamInstBaseOrTop::Top ? std::max(ends[0].z, ends[1].z) : std::min(ends[0].z, ends[1].z);
    }
    // A leaning column keeps its level in its driver; others refer to it through the family
    // reference of that end. With neither, the id stays empty.
    const ElementId id = leaning                           ? leaning->getRefLevelId(baseOrTop)
                         : column->getFamilyRef(baseOrTop) ? column->getRefId(baseOrTop)
                                                           : ElementId();
    const auto* level = column->getDocument()->getElementAs<Level>(id);
    // Without a level the height is taken as 0.0 and the work goes on, so offsets then count from
    // zero height.
    if (!level)
        A_WARN("Failed to get a level from the column");
    return level ? level->getElevation() : 0.0;
}

// Reads the column's parameter, which is the value last written and not a new measurement. A
// result of 0.0 can be a real offset or the fallback after the warning.
double ColumnAttachment::getOffset(int baseOrTop) const {
    const Owner<ParameterValue> offset = getColumn()->getParameterValue(getOffsetParamId(baseOrTop));
    if (offset && offset->isDouble())
        return offset->asDouble();
    A_WARN("Getting Offset Error");
    return 0.0;
}

// The point on the axis at level height. Uses the column's own origin, because after drawing or moving the column its
// transform is updated later.
XYZ ColumnAttachment::calculateColumnProperties() const {
    const FamilyInstance& column = *getColumn();
    const double level = getLevelElev(&column, m_baseOrTop);
    XYZ point;
    if (const GLine* axis = getAxis(column)) {
        const XYZ start = axis->getEnd(0), end = axis->getEnd(1);
        // An end-point-driven column is measured vertically, so the ray has to start straight
        // above or below the end itself. Only the height is moved to the level.
        if (column.isCurveDrivenColumnEndPointDriven()) {
            point = m_baseOrTop == FamInstBaseOrTop::Top ? end : start;
            point.z = level;
        } else {
            // Follows the slope to the level, beyond the ends if need be. From (0,0,0) to
            // (4,0,10), level 5 gives (2,0,5) and level 20 gives (8,0,20). An axis with almost no
            // rise would mean dividing by nearly zero, so its start is used instead.
            const double rise = end.z - start.z;
            point = std::fabs(rise) <= kVecTolerance ? start : start + ((level - start.z) / rise) * (end - start);
        }
    } else if (!column.isCurveDrivenColumn()) {
        column.getInstanceOrigin(&point);
        point.z = level;
    }
    return point;
}

// ---- Measuring -----------------------------------------------------------------------------------------------------

// Nine rays, from the corners, edge midpoints and centre of the section, in the column's own orientation.
Err ColumnAttachment::shootRaysToFindAttachment(const XYZ& columnPoint, const XYZ& boxMin, const XYZ& boxMax,
                                                ColumnTarget& target, double* distance) const {
    const FamilyInstance& column = *getColumn();
    const FamilySymbol* type = column.getComputedSymbol();
    const Trf& place = column.getTrf();
    // The box is given in the type's coordinates, so the type's origin is subtracted below to get
    // positions relative to the column's point.
    XYZ typeOrigin;
    if (type)
        type->getOrigin(&typeOrigin);
    // Minimum makes the column as short as the target allows; all others make it as long as possible.
    const bool wantsHighest = isAtTop() == (m_justification != Justification::Minimum);
    // Marks the first hit, so the value that *distance had on entry never takes part in the
    // comparison. At the top, hits at 3.0 and 3.4 give 3.4 for Maximum and 3.0 for Minimum; at the
    // base, hits at -0.5 and -0.2 give -0.5 for Maximum and -0.2 for Minimum.
    bool isMet = false;
    for (const double x : {boxMin.x, (boxMin.x + boxMax.x) / 2, boxMax.x})
        for (const double y : {boxMin.y, (boxMin.y + boxMax.y) / 2, boxMax.y}) {
            // Mapped as a vector, so the column's rotation applies but its position doesn't; that
            // comes from columnPoint alone.
            XYZ from = columnPoint + place.mapVector({x - typeOrigin.x, y - typeOrigin.y, 0});
            // Puts the start back at level height in case the mapping changed it. The distances
            // can be compared only if all rays start at the same height.
            from.z = columnPoint.z;
            double found = 0.0;
            // A ray that misses is left out. One hit among the nine is enough for a result.
            if (!target.meet(from, {0, 0, 1}, isAtTop(), &found))
                continue;
            *distance = !isMet ? found : wantsHighest ? std::max(*distance, found) : std::min(*distance, found);
            isMet = true;
        }
    return isMet ? Err_Success : Err_Failure;
}

// Measures along the axis if the column keeps its angle, otherwise vertically.
Err ColumnAttachment::calculateHitDistance(const XYZ& point, ColumnTarget& target, double* distance,
                                           XYZ* normal) const {
    // Against a plane, even a column that keeps its angle is measured vertically. The
    // multiplication by up.z turns a length along the axis into a height: a hit at 5 along a
    // direction with z 0.8 gives 4. For a vertical ray up.z is 1 and nothing changes.
    const FamilyInstance& column = *getColumn();
    const XYZ up = keepsItsAngle(column) && !target.isPlane() ? getAxis(column)->getDirection() : XYZ(0, 0, 1);
    if (!target.meet(point, up, isAtTop(), distance, normal))
        return Err_Failure;
    *distance *= up.z;
    return Err_Success;
}

Err ColumnAttachment::calculateOffset(const XYZ& boxMin, const XYZ& boxMax, const Element* target,
                                      double* offset) const {
    // The result starts as the offset the column has now, so a caller still gets a usable value
    // when the measurement fails.
    const FamilyInstance* column = getColumn();
    *offset = getOffset(m_baseOrTop);
    // Null stands for the target this attachment already holds.
    if (!target)
        target = getTarget();
    if (!target || !mayRelyOn(column, target))
        return Err_Failure;
    // A leaning column is always measured with the single ray, whatever its justification, and
    // attachOffset isn't added to its result. For an upright one it is: a hit at 3.2 with an
    // attachOffset of -0.5 gives 2.7.
    const bool isLeaning = column->isCurveDrivenColumn();
    const bool isBySection =
        !isLeaning && (m_justification == Justification::Minimum || m_justification == Justification::Maximum);
    const XYZ point = calculateColumnProperties();
    ColumnTarget met(*target);
    double distance = 0.0;
    // A nonzero Err means that no ray met the target. The early return leaves *offset at the
    // present value.
    if (const Err err = isBySection ? shootRaysToFindAttachment(point, boxMin, boxMax, met, &distance)
                                    : calculateHitDistance(point, met, &distance, nullptr))
        return err;
    *offset = isLeaning ? distance : distance + m_attachOffset;
    return Err_Success;
}

// Works from the stored section box, so that box has to be up to date; regen renews it just before
// calling this.
Err ColumnAttachment::calculateOffset(double* offset, const Element* target) const {
    return calculateOffset(m_BBoxMin, m_BBoxMax, target, offset);
}

// Gives the bare hit on the centre line: justification and attachOffset play no part, and
// mayRelyOn isn't asked.
Err ColumnAttachment::calculateCenterHitInfo(const Element* target, double* distance, XYZ* normal) const {
    if (!target)
        target = getTarget();
    if (!target)
        return Err_Failure;
    ColumnTarget met(*target);
    return calculateHitDistance(calculateColumnProperties(), met, distance, normal);
}

Err DLLAccess_TarnholdImpl::getColumnTargetNormal(const Element* element, int end, XYZ* normal) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    const ColumnAttachment* attachment = column ? ColumnAttachment::getColumnAttachment(column, end) : nullptr;
    double distance = 0.0;
    // A missing attachment, a dormant one and a missed target all come out as Err_NotApplicable.
    // The distance is needed for the call and then dropped.
    return attachment && !attachment->isDormant() && !attachment->calculateCenterHitInfo(nullptr, &distance, normal)
               ? Err_Success
               : Err_NotApplicable;
}

bool DLLAccess_TarnholdImpl::suppressColumnJoinCut(const Element* first, const Element* second) {
    return ColumnAttachment::suppressColumnJoinCut(first, second);
}

// ---- Regeneration --------------------------------------------------------------------------------------------------

Atom ColumnAttachment::getAtom() const { return Atom(AtomType::ColumnAttachment, ownerId(), m_baseOrTop); }
// Has to name the same atom as getAtom, by type and by end, so change the two together.
void ColumnAttachment::markMyAtomTouched() const {
    getElement_()->markAtomTouched(AtomType::ColumnAttachment, m_baseOrTop);
}

void ColumnAttachment::getParents(Arr<Atom>* parents) const {
    const FamilyInstance* column = getColumn();
    const Element* target = getTarget();
    // Without both elements, or when either has a dummy reference counterpart, no parents are
    // listed at all.
    if (!column || !target || getNonOwnerDummyRefCounterpart(column).isValid() ||
        getNonOwnerDummyRefCounterpart(target).isValid())
        return;
    const ElementId id = column->getId();
    // Adds four atoms, the created and demolished phase of both the column and the target.
    for (const ElementId one : {id, m_targetId})
        for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
            parents->append(Atom(AtomType::Param, one, phase));
    if (asKindOf<const RefPlane>(target))
        parents->append(Atom(AtomType::DatumPlane, m_targetId));
    parents->append(GeomStepList::snapshotAtom(m_targetId, 2));
    parents->append(Atom(AtomType::SettledTypeAndTransform, m_targetId));
    // regen both reads and writes this parameter. It can be listed as a parent because regen
    // leaves a value alone that is already almost equal.
    parents->append(Atom(AtomType::Param, id, getOffsetParamId()));
    parents->append(Atom(AtomType::Param, id, getLevelParamId()));
    if (column->getFamilyRef(m_baseOrTop))
        parents->append(Atom(AtomType::DatumPlane, column->getRefId(m_baseOrTop)));
    if (column->getCurveDriver())
        parents->append(Atom(AtomType::Curve, id));
    // This offset and the justification below both enter into calculateOffset, so a change to
    // either has to lead to a new measurement.
    parents->append(Atom(AtomType::Param, id, getAttachmentOffsetParamId()));
    parents->append(Atom(AtomType::Param, id, getJustificationParamId()));
    parents->append(Atom(AtomType::InstancePlacement, id));
}

// Every path returns Err_Success. A missed target makes the attachment dormant with a warning, and
// an impossible height is posted as a failure of its own.
Err ColumnAttachment::regen() {
    FamilyInstance* column = getColumn();
    // Set early and taken back only when the new offset is refused, so that isAboutToDoNothing
    // can't skip the next run after a refusal.
    m_isMeasured = true;
    if (!getTarget())
        return Err_Success;
    // Must come before the measurement, because the short form of calculateOffset uses the stored
    // box.
    setSymbolBBox(getSymbolBBox());
    double offset = 0.0;
    if (calculateOffset(&offset)) {
        // The warning is tied to the change into the dormant state, so a target that stays out of
        // reach doesn't raise it on each run. The column keeps its last offset.
        if (!m_dormant) {
            setDormant(true);
            BadColumnJoinWarning(column->getId(), m_targetId).updateWarning(column->getDocument(), true);
        }
        return Err_Success;
    }
    // A hit wakes the attachment even if the offset turns out to be unchanged and the method
    // returns early.
    setDormant(false);
    const Owner<ParameterValue> present = column->getParameterValue(getOffsetParamId());
    if (!present || !present->isDouble())
        A_WARN("Couldn't get param");
    else if (almostEqual(present->asDouble(), offset))
        return Err_Success;
    // Tested before the parameter is written, so an offset that would turn the column upside down
    // never reaches it.
    if (!hasPositiveLength(offset)) {
        m_isMeasured = false;
        postHeightFailure();
        return Err_Success;
    }
    const DoubleParameterValue value(offset);
    if (column->setParameterValue(getOffsetParamId(), &value))
        A_WARN("Couldn't set param");
    return Err_Success;
}

// A trial run of regen that changes nothing. It measures with the current box instead of the
// stored one, and answers true only if dormancy and offset would both stay as they are. A dormant
// attachment that still misses gives true; one that now hits gives false.
bool ColumnAttachment::isAboutToDoNothing() const {
    const Owner<ParameterValue> present = getColumn()->getParameterValue(getOffsetParamId());
    // With no valid earlier measurement or no readable offset there is nothing to compare, so
    // regen has to run.
    if (!m_isMeasured || !present || !present->isDouble())
        return false;
    const Stand stand = getSymbolBBox();
    double offset = 0.0;
    const bool isMissed = calculateOffset(stand.boxMin, stand.boxMax, nullptr, &offset) != Err_Success;
    return isMissed == m_dormant && (isMissed || almostEqual(present->asDouble(), offset));
}

// ---- Validity ------------------------------------------------------------------------------------------------------

// If the other end is attached too, compare with its target: the end itself may not have moved yet.
bool ColumnAttachment::hasPositiveLength(double offset) const {
    const FamilyInstance* column = getColumn();
    // The ends are numbered 0 and 1, so this gives the opposite one.
    const int otherEnd = 1 - m_baseOrTop;
    const ColumnAttachment* held = getColumnAttachment(column, otherEnd);
    double otherOffset = 0.0;
    // The stored offset is used when the other end is free or its own measurement fails.
    if (!held || held->calculateOffset(&otherOffset))
        otherOffset = getOffset(otherEnd);
    // Offsets count from each end's own level, so both are turned into heights first. A top at
    // level 10 with offset -1 is at 9; against a base at 9.5 the result is false. Equal heights
    // fail too, as the gap has to exceed the tolerance.
    const double own = getLevelElev(column, m_baseOrTop) + offset;
    const double other = getLevelElev(column, otherEnd) + otherOffset;
    return isAtTop() ? own > other + kVecTolerance : own < other - kVecTolerance;
}

void ColumnAttachment::postHeightFailure() const {
    // The wording depends on which end this attachment holds, and the resolution offered detaches
    // this same column from this target.
    const ElementId column = ownerId();
    Owner<FailureMessage> message(new FailureMessage(isAtTop() ? ColumnAttachmentFailures::TopBelowBase
                                                               : ColumnAttachmentFailures::BaseAboveTop));
    message->setRefsToShow({column, m_targetId});
    message->addResolution(FailureResolutionType::Detach, new UnjoinColumnFromTarget(column, m_targetId));
    getDocument_()->postError(std::move(message));
}

// A column that supports the end of a beam can't also be attached to that beam.
bool ColumnAttachment::refuseBeamThatRestsOn(const FamilyInstance* column, const Element* target) {
    // Answering true has a side effect: the error has already been posted, so callers needn't
    // report it again.
    const auto* beam = asKindOf<const FamilyInstance>(target);
    const FamInstCurveDriver* driver = beam ? beam->getFamInstCurveDriver() : nullptr;
    if (!driver || beam->getCategoryId() != OST_StructuralFraming || column->getCategoryId() != OST_StructuralColumns)
        return false;
    for (const int end : {0, 1}) {
        ElementId carrier;
        // Only this column counts as the carrier. A beam resting on other columns can still be a
        // target.
        if (!driver->isAttachedToColumn(beam, end, &carrier) || carrier != column->getId())
            continue;
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::TryingToAttachWhenJoined));
        message->setRefsToShow({column->getId(), beam->getId()});
        column->getDocument()->postError(std::move(message));
        return true;
    }
    return false;
}

// The target's openings may have changed since.
bool ColumnAttachment::endsAsMeasured() const {
    // Compares like isAboutToDoNothing but with the stored box. An offset without positive length
    // also counts as a match, because regen refuses to write it and the column is expected to
    // differ from the measurement.
    double offset = 0.0;
    const bool isMissed = calculateOffset(&offset) != Err_Success;
    return isMissed == m_dormant &&
           (isMissed || almostEqual(getOffset(m_baseOrTop), offset) || !hasPositiveLength(offset));
}

// Gives two answers: the result says that the attachment no longer fits, and *remove says that it
// has to go. A true result with *remove false means the attachment can stay but its measurement is
// out of date.
bool ColumnAttachment::attachmentIsWrong(bool* remove) const {
    *remove = !getTarget();
    // Has to return here, since the checks below use the target.
    if (*remove)
        return true;
    const FamilyInstance* column = getColumn();
    *remove = refuseBeamThatRestsOn(column, getTarget());
    // Built from the stored offsets, so this judges the column as it stands now. With the base at
    // level 0 and offset 3, and the top at level 10 and offset -8, the heights are 3 and 2 and a
    // failure is posted. Posting alone doesn't make the result true.
    double heights[2];
    for (const int end : {FamInstBaseOrTop::Base, FamInstBaseOrTop::Top})
        heights[end] = getLevelElev(column, end) + getOffset(end);
    if (almostEqual(heights[0], heights[1]))
        postHeightFailure();
    if (heights[0] > heights[1])
        postHeightFailure();
    // The new measurement comes last and only for targets that may have openings, so the cheaper
    // tests can settle the answer first.
    return *remove || !matchesRecordedBox() || (ColumnTarget::mayHaveOpenings(*getTarget()) && !endsAsMeasured());
}
