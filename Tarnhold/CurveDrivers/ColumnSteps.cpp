// Keeps curve-driven columns consistent while a document regenerates: their axis, the planes that
// cut their ends, their heights above levels and their contact with the members that hold them.
// The main method of a step has two modes: given a parent list, it only names the atoms that the
// step depends on; given null, it does the work. The steps for levels share the offset stored in
// the column's curve driver: one records it after the column has changed, the other reads it to
// restore the height after a level has moved. Ends held by other members first have their move
// computed, then applied, which either shifts the whole column or one end, depending on whether
// the column keeps its angle. Apart from the steps, the last function converts level references
// when a column that isn't curve-driven changes its host type.
#define A_SOURCE "Elem\\StructColumnRegen"
#include "CurveDrivers/ColumnSteps.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/FamilyEnumerations.h"
#include "FramingEnds/UnjoinStructElement.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <cmath>

using AttachmentType = FamInstStructuralAttachment::AttachmentType;

namespace {

// Serves as cast and test at once: a null result means that the element is no curve-driven column,
// and the callers then skip their work.
const FamilyInstance* findColumn(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance && instance->isCurveDrivenColumn() ? instance : nullptr;
}

// Posts an error that shows one element and offers to delete that same element, so pass the
// element that may go as a whole, not a part of it. An empty text leaves the message string unset.
void postDeletable(ADocument* doc, const FailureDefinitionId& id, ElementId shown, const AString& text = AString()) {
    Owner<FailureMessage> failure(new FailureMessage(id));
    failure->setRefsToShow(shown);
    if (!text.isEmpty())
        failure->setMessageString(text);
    failure->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(shown));
    doc->postError(std::move(failure));
}

void addEnds(Arr<Atom>* parents, int atomType, ElementId id) {
    parents->append(Atom(atomType, id, 0));
    parents->append(Atom(atomType, id, 1));
}

// How the other member is joined at this end: 0 or 1 for its own end, 2 or 3 for a point along its line, -1 if not
// joined.
int findJoinedEnd(const CurveDriver& driver, int end, ElementId other) {
    Arr<EndInfo> members;
    driver.getElemsAtControlJoin(end, &members);
    // The first entry for the member decides, should it be listed more than once at this join.
    for (const EndInfo& member : members)
        if (member.getElementId() == other)
            return member.getEnd();
    return -1;
}

}  // namespace

// ---- The line ------------------------------------------------------------------------------------------------------

StructColumnCurveValidityStep::StructColumnCurveValidityStep(ElementId column)
    : RegenStep(AtomType::ColumnCurveValidity, column) {}

// This step only reports. It doesn't change the column, and it returns success even after posting
// an error, so the result doesn't tell whether the axis is valid.
Err StructColumnCurveValidityStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    if (!getElementId().isValid())
        return Err_Success;
    if (parents) {
        parents->append(Atom(AtomType::Curve, getElementId()));
        addEnds(parents, AtomType::CurveEnd, getElementId());
        return Err_Success;
    }
    // The tiny excess over 30000 lets an axis of just that length pass in spite of rounding in the
    // computed length.
    constexpr double longest = 30000.000000001;
    const FamilyInstance* column = findColumn(doc->getElement(getElementId()));
    const GCurve* axis = column ? column->getCurveDriver()->getCurve() : nullptr;
    if (!axis)
        return Err_Success;
    // There is no return here, so an axis that is both too long and upside down gets both
    // messages.
    if (axis->exactLengthSlowlyComputed() > longest)
        doc->postError(new FailureMessage(FamilyFailures::ColumnTooLong));
    // The top must be higher than the base by more than the tolerance. With both ends at z = 10,
    // the test 10 + tolerance < 10 fails, so a horizontal axis is reported just like an inverted
    // one.
    if (axis->getEnd(0).z + kVecTolerance < axis->getEnd(1).z)
        return Err_Success;
    const FamilyInstance* outermost = nullptr;
    // Climbs until there is no further superinstance and keeps the last one found. The pointer
    // stays null if the column isn't nested.
    for (const FamilyInstance* super = column->getSuperInstance(); super; super = super->getSuperInstance())
        outermost = super;
    // A column that stands alone is itself shown and offered for deletion. For a nested one, the
    // outermost instance takes that role, and the message names its type.
    if (!outermost) {
        postDeletable(doc.getDocument(), FamilyFailures::InvalidSlantedColumnOffsets, getElementId());
        return Err_Success;
    }
    const FamilySymbol* type = outermost->getComputedSymbol();
    if (!type)
        A_WARN("Can't access superinstance symbol");
    // A missing type only costs the message its text; the error is still posted.
    postDeletable(doc.getDocument(), FamilyFailures::InvalidSlantedColumnOffsetsInNestedFamily, outermost->getId(),
                  type ? type->getName(nullptr) : AString());
    return Err_Success;
}

// ---- The planes at the ends ----------------------------------------------------------------------------------------

StructColumnEndPlaneStep::StructColumnEndPlaneStep(ElementId column, int end)
    : RegenStep(AtomType::ColumnEndPlane, column, end), m_end(end) {}

// The curve, the joins and the beams are taken from both ends, although the step sets the plane of
// one end. The attachment and the parameters are taken from its own end alone.
void StructColumnEndPlaneStep::addParents(const ControlledDocAccess& doc, const FamilyInstance& column,
                                          Arr<Atom>* parents) const {
    const ElementId id = getElementId();
    parents->append(Atom(AtomType::Curve, id));
    for (const int type :
         {AtomType::CurveEnd, AtomType::CurveEndPoint, AtomType::CurveControl, AtomType::StructEndJoins})
        addEnds(parents, type, id);
    for (int end = 0; end < 2; ++end) {
        ElementId beamId;
        int beamEnd = -1;
        if (!column.getStructColumnCurveDriver()->isDrivenByBeam(&column, end, &beamId, &beamEnd))
            continue;
        parents->append(Atom(AtomType::TypeInUse, beamId));
        parents->append(Atom(AtomType::Curve, beamId));
        if (const Element* beam = doc->getElement(beamId)) {
            // Waiting for the geometry of a beam whose joins wait for this column would close a
            // circle in the step order. Such a beam still contributes its type, curve and
            // transform.
            if (!DLLAccess_Tarnhold::getInstance()->cleansJoinsLikeConcrete(beam)) {  // those wait for the column
                parents->append(Atom(AtomType::GeomStep, beamId, beam->getGeomSteps().lastBRepGStep()));
                parents->append(GeomStepList::snapshotAtom(beamId, 2));
            }
            parents->append(Atom(AtomType::SettledTypeAndTransform, beamId));
        }
        parents->append(Atom(AtomType::StructEndJoins, beamId, beamEnd));
    }
    const bool isTop = m_end == 1;
    // The atom is added only while the attachment is active, so an end without one doesn't wait
    // for it.
    if (isTop ? column.topIsAttachedAndActive(false) : column.bottomIsAttachedAndActive(false))
        parents->append(Atom(AtomType::ColumnAttachment, id, m_end));
    // These parameters can change while the curve stays the same, so the step has to depend on
    // them directly.
    for (const ElementId param :
         {isTop ? SLANTED_COLUMN_GEOMETRY_TREATMENT_TOP : SLANTED_COLUMN_GEOMETRY_TREATMENT_BASE,
          isTop ? SLANTED_COLUMN_TOP_CUT_STYLE : SLANTED_COLUMN_BASE_CUT_STYLE,
          isTop ? COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM : COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM})
        parents->append(Atom(AtomType::Param, id, param.getInt()));
}

// Computes the plane of one end, stores it in the curve driver if it differs from the stored one,
// and then has the end cut. Failures are posted as errors on the column, while the step itself
// returns success.
Err StructColumnEndPlaneStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* column = doc->getElementAs<FamilyInstance>(getElementId());
    if (!column || !isEnd(m_end))
        return Err_Success;
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    if (!driver)
        return A_WARN("No curve driver in column step"), Err_Success;
    if (parents) {
        addParents(doc, *column, parents);
        return Err_Success;
    }
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    XYZ normal, origin, oldNormal, oldOrigin;
    bool cuts = true, hasFailed = false, hasChanged = false, didNothing = true;
    Err err = structure.getColumnEndPlane(column, m_end, &normal, &origin, &cuts, &hasFailed);
    if (!err && !driver->getEndPlaneNorm(m_end, &oldNormal) && !driver->getEndPlaneOrigin(m_end, &oldOrigin)) {
        // Comparing with a tolerance keeps rounding noise from opening the driver for writing and
        // from counting as a change.
        hasChanged = !vecAlmostEqual(normal, oldNormal) || !vecAlmostEqual(origin, oldOrigin);
        if (hasChanged)
            column->getStructColumnCurveDriverForWrite()->setEndPlane(column, m_end, origin, normal);
        // The cut is made even if the plane is unchanged, because a parameter such as the cut
        // style may have changed alone. It comes after the plane is stored, so that the driver
        // already holds the new plane.
        err = structure.cutColumnEnd(column, m_end, cuts, &didNothing);
    }
    if (err && !hasFailed)
        postDeletable(doc.getDocument(), FamilyFailures::CantSetSlantedColumnEndPlane, getElementId());
    // A newly stored plane counts as work even if the cut then fails. Otherwise the step did
    // nothing if an error occurred or the cut reports no change.
    if (!hasChanged && (err || didNothing))
        setStepDidNothing();
    return Err_Success;
}

// ---- Levels --------------------------------------------------------------------------------------------------------

StructColumnTrackLevelOffsetStep::StructColumnTrackLevelOffsetStep(ElementId column, int end)
    : RegenStep(AtomType::ColumnLevelTracking, column, end), m_end(end) {}

// Records how far the end is from its level now. This is the value that the maintaining step
// restores later, so it must follow each intended change of the axis.
Err StructColumnTrackLevelOffsetStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* column = doc->getElementAs<FamilyInstance>(getElementId());
    if (!findColumn(column) || column->isTransient())
        return Err_Success;
    if (parents) {
        parents->append(Atom(AtomType::Curve, getElementId()));
        parents->append(Atom(AtomType::CurveEnd, getElementId(), m_end));
        // If the level of an attached end moves, the end stays and its offset changes. Without the
        // datum as a parent, the stored offset would go stale. Ends that do follow their level are
        // covered by the curve atoms, since following it changes the curve.
        if (ColumnAttachment::getColumnAttachment(column, m_end)) {
            parents->append(Atom(AtomType::ColumnAttachment, getElementId(), m_end));
            parents->append(Atom(AtomType::DatumPlane, column->getRefId(m_end)));  // the end doesn't follow its level
        }
        return Err_Success;
    }
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    if (!doc->getElementAs<Level>(column->getRefId(m_end)) || !driver->getCurve())
        return Err_Success;
    const double offset = driver->getRefLevelOffset(column, m_end);
    // With the level at 10 and the end at 12, the offset is 2. If 2 is already stored, nothing is
    // written; if the end is now at 13, 3 replaces it.
    if (almostEqual(offset, driver->getStoredRefLevelOffset(m_end)))
        setStepDidNothing();
    else
        column->getStructColumnCurveDriverForWrite()->setStoredRefLevelOffset(column, m_end, offset);
    return Err_Success;
}

StructColumnMaintainLevelOffsetStep::StructColumnMaintainLevelOffsetStep(ElementId column, int end)
    : RegenStep(AtomType::ColumnLevelOffset, column, end), m_end(end) {}

// Adds what must be up to date before this step runs, beyond the level named in its main method.
// For a column that keeps its angle, the other end matters too, because moving one end can shift
// the whole column.
void StructColumnMaintainLevelOffsetStep::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                              Arr<Atom>* parents) const {
    const FamilyInstance* column = findColumn(doc->getElement(getElementId()));
    if (!column)
        return;
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    const int otherEnd = 1 - m_end;
    if (column->isCurveDrivenColumnAngleDriven()) {
        parents->append(Atom(AtomType::CurveEndPoint, getElementId(), otherEnd));
        if (driver->isEndAtSideJoin(otherEnd)) {
            // If both ends were joined at a side, each end's step would name the other as its
            // parent, and they would wait for each other in a circle. Adding no parent in that
            // case avoids this.
            if (driver->isJoinedAtEnd(m_end))
                A_WARN("Orientation beam is joined at both ends");
            else
                parents->append(Atom(AtomType::ColumnLevelOffset, getElementId(), otherEnd));
        } else if (const ElementId other = column->getRefId(otherEnd); other.isValid()) {
            parents->append(Atom(AtomType::DatumPlane, other));  // needed to compare the movement of both levels
        }
    }
    ElementId sideId;
    // After setting the height, the main method puts the end back onto this other column, so the
    // other's curve and ends must be final by then.
    if (driver->isEndAtSideJoin(m_end, &sideId) && findColumn(doc->getElement(sideId))) {
        parents->append(Atom(AtomType::Curve, sideId));
        addEnds(parents, AtomType::CurveEnd, sideId);
    }
}

namespace {

// The common vertical movement of both levels of a column that keeps its angle. The column moves by this amount without
// changing; only the rest changes its length.
double getCommonRise(const ControlledDocAccess& doc, const FamilyInstance& column) {
    const StructColumnCurveDriver& driver = *column.getStructColumnCurveDriver();
    // A column that doesn't keep its angle gets no common movement; each end is simply adjusted to
    // its own level.
    if (!column.isCurveDrivenColumnAngleDriven())
        return 0.0;
    double rises[2];
    for (const int end : {0, 1}) {
        // An end that is joined or has no level doesn't show a level movement that could be
        // shared, so the whole column isn't moved.
        if (driver.isJoinedAtEnd(end) || !doc->getElementAs<Level>(column.getRefId(end)))
            return 0.0;
        // The column hasn't followed yet, so a level that rose by 3 makes the current offset 3
        // smaller than the stored one, and the difference is +3.
        rises[end] = driver.getStoredRefLevelOffset(end) - column.getRefLevelOffset(end);
    }
    // Only movement in the same direction is shared, and the smaller one counts: rises of 3 and 5
    // give 3, -3 and -5 give -3, while 3 and -5, or 0 and 5, give 0.
    return rises[0] * rises[1] <= 0.0 ? 0.0 : std::fabs(rises[0]) < std::fabs(rises[1]) ? rises[0] : rises[1];
}

}  // namespace

// Restores the stored offset of one end after its level has moved. A column that keeps its angle
// is first moved by the rise common to both levels, then this end is corrected by what is left.
Err StructColumnMaintainLevelOffsetStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* column = doc->getElementAs<FamilyInstance>(getElementId());
    if (!findColumn(column))
        return Err_Success;
    if (parents) {
        if (const ElementId level = column->getRefId(m_end); level.isValid())
            parents->append(Atom(AtomType::DatumPlane, level));
        return Err_Success;
    }
    const double offset = column->getStructColumnCurveDriver()->getStoredRefLevelOffset(m_end);
    const double rise = getCommonRise(doc, *column);
    const bool isRaised = std::fabs(rise) > kVecTolerance;
    // The steps of both ends come here, but the shared movement is made once. With rises of 3 and
    // 5, the first step moves the column by 3; the rises are then 0 and 2, and the other step
    // finds no common rise.
    if (isRaised)
        CDUtil::moveCurve(column, {0.0, 0.0, rise});
    if (!doc->getElementAs<Level>(column->getRefId(m_end)) || offset == column->getRefLevelOffset(m_end)) {
        // The offset may be right only because the column was just moved, and that move must still
        // count as a change.
        if (!isRaised)
            setStepDidNothing();
        return Err_Success;
    }
    const DoubleParameterValue kept(offset);
    // Writing the stored offset to the parameter moves the end, not the level: after the level
    // rose, the same offset means a higher point.
    column->setParameterValue(m_end == 0 ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM, &kept);
    ElementId sideId;
    // A new height can take the end off the line of a slanted column that it joins at the side.
    // Attaching it again moves it at constant height, so the offset just set isn't lost.
    if (column->getCurveDriver()->isEndAtSideJoin(m_end, &sideId))
        if (const FamilyInstance* side = findColumn(doc->getElement(sideId));
            side && keepColumnEndAttached(column, m_end, side))
            A_WARN("Error in level regen");
    return Err_Success;
}

// ---- Members that drive the ends -----------------------------------------------------------------------------------

StructColumnEndPointStep::StructColumnEndPointStep(ElementId column, int end, ElementId driving, bool canBeRemoved)
    : RegenStep(AtomType::CurveEndPoint, column, end), m_end(end), m_drivingId(driving) {
    setCanBeRemoved(canBeRemoved);
}

// Moves the end to the member that drives it. Which parents are needed depends on how the two are
// joined, so they are as narrow as the kind of joint permits.
Err StructColumnEndPointStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* column = doc->getElementAs<FamilyInstance>(getElementId());
    const auto* driving = doc->getElementAs<FamilyInstance>(m_drivingId);
    if (!column || !driving)
        return Err_Success;
    if (!parents) {
        bool didNothing = true;
        if (keepColumnEndAttached(column, m_end, driving, &didNothing))
            A_WARN("Error in join regen");
        else if (didNothing)
            setStepDidNothing();
        return Err_Success;
    }
    const StructColumnCurveDriver* driver = column->getStructColumnCurveDriver();
    if (!driver)
        return Err_Success;
    if (driving->getStructType() == StructuralType::Beam) {
        const FamInstStructuralAttachment* attachment = driver->attachmentDataPtr();
        parents->append(Atom(AtomType::Curve, m_drivingId));
        // A fixed distance is measured from one end of the beam, so only that end matters. A ratio
        // depends on the length, hence on both ends.
        if (attachment->getAttachmentType(m_end) == AttachmentType::Distance)
            parents->append(Atom(AtomType::CurveEnd, m_drivingId, attachment->getEndOfReferencedElement(m_end)));
        else
            addEnds(parents, AtomType::CurveEnd, m_drivingId);
        parents->append(Atom(AtomType::CurveSketchPlane, m_drivingId));
        parents->append(Atom(AtomType::StructEndAttachment, getElementId(), m_end));
    } else if (const int at = findJoinedEnd(*driver, m_end, m_drivingId); driving->isCurveDrivenColumn() && at >= 0) {
        // A joint along the other column's line needs its whole curve; a joint at its end only
        // needs that end to be in place.
        parents->append(at > 1 ? Atom(AtomType::Curve, m_drivingId) : Atom(AtomType::ColumnEndMoved, m_drivingId, at));
        if (at > 1)  // ends joined within half the column width are moved onto the line
            parents->append(Atom(AtomType::CurveControl, getElementId(), m_end));
    }
    return Err_Success;
}

namespace {

// The point along a beam given by the attachment, measured from the end that it refers to.
Err findAttachedPoint(const GCurve& beam, const FamInstStructuralAttachment& attachment, int end, int fromEnd,
                      XYZ* point) {
    const double length = beam.exactLengthSlowlyComputed();
    // The length is a divisor below, so a beam without noticeable length is refused and the
    // caller's point stays as it was.
    if (length <= kVecTolerance)
        return Err_Failure;
    const double distance = attachment.getAttachmentType(end) == AttachmentType::Ratio
                                ? attachment.getAttachmentRatio(end) * length
                                : attachment.getAttachmentDistance(end);
    // On a beam of length 8, a ratio of 0.25 gives a distance of 2 and a part of 0.25. Measured
    // from end 1, the point is at 0.75.
    const double part = distance / length;
    *point = beam.getPoint(fromEnd == 1 ? 1 - part : part);
    // The point is set even in the second case: a distance of 10 on a length of 8 gives a part of
    // 1.25. The special code lets callers report this and still use the point.
    return distance <= length + kVecTolerance ? Err_Success : Err_BeyondBeam;
}

// The reference end comes either from the attachment data or from the join list. With the
// attachment, the target is the point at the stored distance or ratio; without it, the joined end
// of the beam itself.
Err computeMoveToBeam(const FamilyInstance& column, int end, const FamilyInstance& beam, XYZ* move,
                      bool useAttachment) {
    const StructColumnCurveDriver* driver = column.getStructColumnCurveDriver();
    const FamInstCurveDriver* beamDriver = beam.getFamInstCurveDriver();
    if (!driver || !driver->getCurve() || !beamDriver || !beamDriver->getCurve())
        return A_WARN("trying to keep two elements attached when they don't have column curve drivers"), Err_Failure;
    const GCurve& line = *beamDriver->getCurve();
    const XYZ from = driver->getCurve()->getEnd(end);
    const int at = useAttachment ? driver->attachmentDataPtr()->getEndOfReferencedElement(end)
                                 : findJoinedEnd(*driver, end, beam.getId());
    if (at == -1 && !useAttachment)
        return A_WARN("Driving element not found in column join"), Err_Success;
    // There is no end to measure from here, so no target can be computed. With the attachment, an
    // end already on the line succeeds with a null move; anything else fails.
    if (!isEnd(at)) {  // it is at a point along the beam
        double distance = 0.0;
        return useAttachment && !line.closestPoint(from, nullptr, nullptr, false, &distance) &&
                       almostEqual(distance, 0.0)
                   ? Err_Success
                   : Err_Failure;
    }
    XYZ to = line.getEnd(at);
    const Err err = useAttachment ? findAttachedPoint(line, *driver->attachmentDataPtr(), end, at, &to) : Err_Success;
    // Both outcomes have a usable target. The error is still returned, so that the caller can tell
    // the user.
    if (!err || err == Err_BeyondBeam)
        *move = to - from;
    return err;
}

Err computeMoveToColumn(const FamilyInstance& column, int end, const FamilyInstance& driving, XYZ* move) {
    const GCurve* axis = column.getCurveDriver()->getCurve();
    const GCurve* other = driving.getCurveDriver()->getCurve();
    if (!axis || !other)
        return A_WARN("trying to keep two elements attached when they don't have column curve drivers"), Err_Failure;
    const int at = findJoinedEnd(*column.getCurveDriver(), end, driving.getId());
    if (at == -1)
        return A_WARN("Driving element not found in column join"), Err_Success;
    const XYZ from = axis->getEnd(end);
    if (isEnd(at)) {
        *move = other->getEnd(at) - from;
        return Err_Success;
    }
    // Finds where the other axis crosses the horizontal plane through this end. If that axis runs
    // from z = 0 to z = 10 and the end is at z = 4, the part is 0.4. The resulting move has no
    // vertical component.
    const XYZ base = other->getEnd(0), along = other->getEnd(1) - base;
    // A nearly horizontal axis has no single crossing. The value -1 avoids dividing by almost zero
    // and is rejected by the range check that follows.
    const double part = std::fabs(along.z) > kVecTolerance ? (from.z - base.z) / along.z : -1.0;
    if (part < -kVecTolerance || part > 1 + kVecTolerance)
        return A_WARN("Zero or more than one intersection between column curve driver and plane"), Err_Failure;
    *move = base + part * along - from;
    return Err_Success;
}

}  // namespace

// Only computes the move and leaves the column alone. The move is cleared once the arguments are
// accepted, so a success without a move, as when the member isn't found in the join, means that
// the end stays in place.
Err computeColumnEndMove(const FamilyInstance* column, int end, const Element* driving, XYZ* move, bool useAttachment) {
    if (!column || !driving)
        return Err_InvalidInput;
    const auto* member = asKindOf<const FamilyInstance>(driving);
    const bool isBeam = member && member->getStructType() == StructuralType::Beam;
    if (!isBeam && !findColumn(member))
        return A_WARN("Trying to move using an unexpected element"), Err_Failure;
    if (!isEnd(end))
        return A_WARN("Bad arguments when trying to calculate column end move"), Err_InvalidInput;
    if (!findColumn(column))
        return A_WARN("trying to keep two elements attached when they don't have column curve drivers"), Err_Failure;
    *move = XYZ();
    return isBeam ? computeMoveToBeam(*column, end, *member, move, useAttachment)
                  : computeMoveToColumn(*column, end, *member, move);
}

// A position beyond the beam is accepted, so that the user can see the problem.
Err keepColumnEndAttached(FamilyInstance* column, int end, const Element* driving, bool* didNothing) {
    // Stays true until an error is posted or the column is about to be moved.
    if (didNothing)
        *didNothing = true;
    if (!column || !driving)
        return Err_InvalidInput;
    XYZ move;
    // An error is posted but doesn't end the function. For a position beyond the beam the move is
    // valid and is still applied; the other failures leave it null, and the next check returns.
    if (computeColumnEndMove(column, end, driving, &move, true)) {
        if (didNothing)
            *didNothing = false;
        postCannotKeepJoinedError(column->getDocument(), column->getId(), end != 0,
                                  {column->getId(), driving->getId()});
    }
    if (vecIsNull(move))
        return Err_Success;
    // Moving a single end would tilt the axis, so a vertical column is left as it is and only a
    // warning is given.
    if (column->isCurveDrivenColumnVertical())
        return A_WARNED(Err_Success, "A vertical column is trying to move its end points");
    if (didNothing)
        *didNothing = false;
    // Moving one end alone would change the angle, so the whole column is shifted by the same
    // vector.
    if (column->isCurveDrivenColumnAngleDriven()) {
        if (const Err err = CDUtil::transformCurve(column, Trf::translation(move)))
            return err;
        // The free end keeps its height above its level.
        StructColumnCurveDriver* driver = column->getStructColumnCurveDriverForWrite();
        const int free = 1 - end;
        // The shift also carried the free end along, say 2 upwards, so its stored offset is set
        // again. An end that is joined or has no level stays where the shift put it.
        return driver->isJoinedAtEnd(free) || !column->getDocument()->getElementAs<Level>(driver->getRefLevelId(free))
                   ? Err_Success
                   : driver->setRefLevelOffset(column, free, driver->getStoredRefLevelOffset(free), true);
    }
    // A column that doesn't keep its angle has only this end moved; the other end stays fixed, so
    // length and slope may change.
    return CDUtil::setLineEnd(column, end, column->getCurveDriver()->getCurve()->getEnd(end) + move);
}

// Tells whether the joint position given by otherEnd still matches the geometry: 0 or 1 for an end
// of the other line, a side value for a point between its ends. A missing element or curve, or a
// failed projection, gives false.
bool isEndAtJoinPosition(const Element* element, int end, ElementId otherId, int otherEnd) {
    const Element* other = element && isEnd(end) ? element->getDocument()->getElement(otherId) : nullptr;
    const GCurve* line = other && other->getCurveDriver() ? other->getCurveDriver()->getCurve() : nullptr;
    const GCurve* own = element && element->getCurveDriver() ? element->getCurveDriver()->getCurve() : nullptr;
    double param = 0.0;
    if (!line || !own || line->projectPoint(own->getEnd(end), nullptr, &param))
        return false;
    // The ends are tested first and with a tolerance, so a point practically at an end doesn't
    // count as a side joint even if its parameter lies just inside the range.
    for (int at = 0; at < 2; ++at)
        if (almostEqual(param, line->getEndParam(at)))
            return otherEnd == at;
    return param > line->getEndParam(0) && param < line->getEndParam(1) && isSide(otherEnd);
}

// ---- Changing between vertical and slanted types -------------------------------------------------------------------

// The column stays in place.
void updateColumnLevelRefsOnHostTypeChange(FamilyInstance* column, int oldHostType, int newHostType) {
    if (!column) {
        A_WARN("Null pointer argument");
        return;
    }
    if (column->getCategoryId() != OST_StructuralColumns || column->isCurveDrivenColumn())
        return;
    const Level* level = column->getAssocLevel();
    // Without level references, the height is kept relative to the associated level: a base level
    // at 10 with an offset of 2 and an associated level at 4 give 10 + 2 - 4 = 8. Base and offset
    // are read before the references are cleared, because they come from them.
    if (oldHostType == FamHost::Level && newHostType == FamHost::None) {
        const auto* base = column->getDocument()->getElementAs<Level>(column->getRefId(0));
        const double height = column->getRefLevelOffset(0);
        column->clearFamilyRefs();
        if (base && level)
            column->setHeightAboveLevel(base->getElevation() + height - level->getElevation());
        return;
    }
    Outline box;
    XYZ place;
    column->getInstanceOrigin(&place);
    // Existing references are left alone, so a repeated call doesn't add a second pair.
    if (oldHostType != FamHost::None || newHostType != FamHost::Level || column->getNumRefs() > 0 || !level ||
        FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(column, &box, nullptr))
        return;
    // The base reference must be added first, since index 0 is the base. With the origin at z = 5,
    // a box from 0 to 12 and the level at 4, the offsets are 1 and 13, both from the same level.
    for (const double height : {box.getMin().z, box.getMax().z})
        column->addRef(new FamilyLevelRef(level->getId(), place.z + height - level->getElevation(), ElementId()));
}
