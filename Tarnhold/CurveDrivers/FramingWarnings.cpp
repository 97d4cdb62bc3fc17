// Implements the warnings, failure resolutions and after-execution callbacks that framing uses.
// These objects hold element ids instead of pointers, so code that edits or inspects an element
// looks it up again when it runs and copes with one that is gone. A warning orders, copies and
// describes itself from its stored fields alone. The callbacks act on the document as it stands
// once the steps have finished, and a newer callback can take the place of an earlier one. The
// wall-join warning also hands its wall to a resolution that changes it.
#define A_SOURCE "Elem\\StructFamRegenSteps"
#include "CurveDrivers/FramingWarnings.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/AString.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/VWall.h"

#include <tuple>

A_CLASS_DEF(DetachFromSketchPlaneWarning, PostedWarning, A_CREATE)
A_FIELDS(DetachFromSketchPlaneWarning, 1, A_F(m_instId), A_F(m_spId))
A_CLASS_DEF(StructWallJoinWarning, PostedWarning, A_CREATE)
A_FIELDS(StructWallJoinWarning, 1, A_F(m_instId), A_F(m_wallId), A_F(m_wallStructuralUsage))
A_CLASS_DEF(MakeWallBearing, FailureResolution, A_KIND_ONLY)
A_CLASS_DEF(RemoveEndReference, FailureResolution, A_KIND_ONLY)

namespace {
// Three-way comparison built from operator< alone. Tuples compare field by field from the left:
// (5, 9) against (5, 12) ties on 5, then 9 < 12 gives -1. The result is 0 only if all fields
// match.
template <class Fields>
int compareFields(const Fields& a, const Fields& b) {
    return a < b ? -1 : b < a ? 1 : 0;
}
}  // namespace

// ---- An end leaves its sketch plane

void DetachFromSketchPlaneWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    parents->insert(m_instId);
    parents->insert(m_spId);
}

// Orders by member first, then by sketch plane. An object of another class yields -1, so it never
// counts as equal.
int DetachFromSketchPlaneWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<DetachFromSketchPlaneWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    return compareFields(std::tuple(m_instId.getInt(), m_spId.getInt()),
                         std::tuple(warning->m_instId.getInt(), warning->m_spId.getInt()));
}

FailureMessage* DetachFromSketchPlaneWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    return new FailureMessage(JoinElementsFailures::ElementWillBeDetachedFromPlane,
                              kvo::Set<ElementId>{m_instId, m_spId});
}

PostedWarning* DetachFromSketchPlaneWarning::internalCopy() const {
    return new DetachFromSketchPlaneWarning(m_instId, m_spId);
}

// A missing document, member or driver counts as success, because there is nothing left to detach.
Err DetachFromSketchPlaneCB::operator()(ADocument* doc) const {
    auto* member = doc ? doc->getElementAs<FamilyInstance>(m_instId) : nullptr;
    FamInstCurveDriver* driver = member ? member->getFamInstCurveDriverForWrite() : nullptr;
    if (!driver)
        return Err_Success;
    // A computed sketch plane is left associated; only another kind is dissociated.
    if (!driver->hasComputedSketchPlane(member))
        driver->dissociateFromSketchPlane(member);
    // Any other end value, such as -1, means that the member is detached without moving an end.
    if (m_end == 0 || m_end == 1)
        driver->setCurveEnd(member, m_end, m_point, false);
    member->markAtomTouched(AtomType::Curve);
    return Err_Success;
}

// The point isn't compared, so a later callback for the same end wins with its newer point, while
// callbacks for ends 0 and 1 of one member both remain. The cast is unchecked: the caller must
// pass a callback of this class.
bool DetachFromSketchPlaneCB::replaces(const AfterExecutionCallback& earlier) const {
    const auto& other = static_cast<const DetachFromSketchPlaneCB&>(earlier);
    return other.m_instId == m_instId && other.m_end == m_end;
}

// ---- A horizontal beam follows another one vertically

static constexpr FailureDefinitionId kBeamTilts{"444453BE-6FAA-4313-8EF3-698233435427"};
// Nothing reads this variable; it exists so that its initializer registers the definition before
// the failure can be posted.
static const RegisterFailureDefinition kBeamTiltsRegistered =
    defineFailure(kBeamTilts, FailureSeverity::Warning, {"String_Family_BeamTilts"});

// getEnds returns an error code, so `!` means success. With both ends at height 10 and a point at
// 12, the callback is posted; a beam already at 10 and 11 is ignored, as is a purely horizontal
// move. `end` indexes the array and must be 0 or 1.
void WarnIfTilted::postIfNeeded(const Element& member, int end, const XYZ& point) {
    const auto* beam = asKindOf<FamilyInstance>(&member);
    XYZ ends[2];
    if (beam && beam->getStructType() == StructuralType::Beam && !beam->getCurveDriver()->getEnds(&ends[0], &ends[1]) &&
        almostEqual(ends[0].z, ends[1].z) && !almostEqual(point.z, ends[end].z))
        beam->getDocument()->postAfterExecutionCallback(new WarnIfTilted(beam->getId()), nullptr);
}

// Tests the final geometry, since the other end may have followed in the meantime: ends at 12 and
// 12 pass silently, 12 and 10 post the warning.
Err WarnIfTilted::operator()(ADocument* doc) const {
    const auto* beam = doc->getElementAs<FamilyInstance>(m_beamId);
    XYZ ends[2];
    if (beam && beam->getCurveDriver() && !beam->getCurveDriver()->getEnds(&ends[0], &ends[1]) &&
        !almostEqual(ends[0].z, ends[1].z))
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kBeamTilts, kvo::Set<ElementId>{m_beamId})));
    return Err_Success;
}

// One check per beam is enough, whichever end moved, because it reads both ends.
bool WarnIfTilted::replaces(const AfterExecutionCallback& earlier) const {
    return static_cast<const WarnIfTilted&>(earlier).m_beamId == m_beamId;
}

// ---- A member on a non-bearing wall

void StructWallJoinWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    parents->insert(m_instId);
    parents->insert(m_wallId);
}

// The usage takes part too, so the same member and wall with a different usage make a distinct
// warning.
int StructWallJoinWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<StructWallJoinWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    return compareFields(
        std::tuple(m_instId.getInt(), m_wallId.getInt(), m_wallStructuralUsage),
        std::tuple(warning->m_instId.getInt(), warning->m_wallId.getInt(), warning->m_wallStructuralUsage));
}

FailureMessage* StructWallJoinWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    Owner<FailureMessage> message(new FailureMessage(TrussFailures::IncorrectWallUsageWithAttachedStruct,
                                                     kvo::Set<ElementId>{m_instId, m_wallId}));
    // The text depends on the usage stored in the warning, not on the wall's current one: 0 gives
    // the non-bearing text, any other value the shear text.
    message->setMessageString(AString::formatRes(m_wallStructuralUsage != 0 ? ResourceId("IDS_STRUCTURAL_SHEAR", 39249)
                                                                            : ResourceId("IDS_NON_BEARING", 39247)));
    message->addResolution(FailureResolutionType::ChangeElement, new MakeWallBearing(m_wallId));
    return message.release();
}

PostedWarning* StructWallJoinWarning::internalCopy() const {
    return new StructWallJoinWarning(m_instId, m_wallId, m_wallStructuralUsage);
}

// Warnings of other types are expected here and are rejected before the assertion, which fires
// only if type and class disagree. The wall is ignored, so a member's warnings match for whichever
// wall they name.
bool StructWallJoinWarningPredicate::operator()(const PostedWarning* warning) const {
    if (warning->getWarningType() != PostedWarningType::StructWallJoin)
        return false;
    const auto* wallJoin = asKindOf<StructWallJoinWarning>(warning);
    return A_ASSERT(wallJoin) && wallJoin->getMemberId() == m_instId;
}

// ---- Resolutions

MakeWallBearing::MakeWallBearing(ElementId wall)
    : FailureResolution(FailureCallbackType::MakeWallBearing), m_wallIds{wall} {}

// Walls that no longer exist are skipped without an error.
Err MakeWallBearing::execute(const ControlledDocAccess& doc) {
    for (const ElementId id : m_wallIds)
        if (auto* wall = doc->getElementAs<VWall>(id)) {
            wall->setWallStructuralUsage(1);
            wall->setStructurallySignificant_(true);
        }
    return Err_Success;
}

RemoveEndReference::RemoveEndReference(ElementId member, int end)
    : FailureResolution(FailureCallbackType::RemoveEndReference), m_instId(member), m_end(end) {}

// Unlike a missing wall above, a missing member or driver is a failure here. The end is validated
// here and not in the constructor, so removeEndRef only ever receives 0 or 1.
Err RemoveEndReference::execute(const ControlledDocAccess& doc) {
    auto* member = doc->getElementAs<FamilyInstance>(m_instId);
    if (!member)
        return A_WARNED(Err_Failure, "No family instance...");
    FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite();
    if (!driver)
        return A_WARNED(Err_Failure, "No curve driver...");
    if (m_end != 0 && m_end != 1)
        return A_WARNED(Err_Failure, "Unexpected parameter value.");
    driver->removeEndRef(m_end);
    return Err_Success;
}
