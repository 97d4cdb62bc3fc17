// Keeps attached column ends up to date during regeneration and reports ends that can't be. The
// first step measures an end and moves it; the second runs once the column's type and transform
// have settled. If the second finds the attachment wrong, it queues a callback for after
// regeneration, which either touches the attachment's atom, so that the end is measured again, or
// removes the attachment. Steps, callback, warning and resolution hold ids instead of pointers and
// look the column up when they run, so they can cope with a column that was deleted or detached
// meanwhile. The warning offers detaching as its resolution, which ends in ColumnAttachment's own
// removal code.
#define A_SOURCE "Elem\\ColumnAttachment"
#include "Structure/ColumnAttachmentSteps.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"

#include <tuple>

A_CLASS_DEF(BadColumnJoinWarning, PostedWarning, A_CREATE)
A_FIELDS(BadColumnJoinWarning, 2, A_F(m_targetId), A_F(m_columnId), A_F(m_warnType))
A_CLASS_DEF(UnjoinColumnFromTarget, FailureResolution, A_KIND_ONLY)

namespace {

// ---- Failure messages ----------------------------------------------------------------------------------------------

constexpr ResourceId kBaseAboveTop("String_Family_ColBaseAboveTopFailure", 6163),
    kTopBelowBase("String_Family_ColTopBelowBaseFailure", 6176), kNoHeight("String_Family_ColZeroHeightFailure", 6202),
    kDetach("IDS_DETACH_TARGET", 11673);

// The three texts about a column without proper height are each registered twice, as Error and as
// Fatal, with different ids and the same Detach resolution. The last two entries have no
// resolution: they are posted while attaching, to tell the user how the requested cut was handled.
// An id must stay the same here and where the failure is posted.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(ColumnAttachmentFailures::BaseAboveTop, FailureSeverity::Error, kBaseAboveTop)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(ColumnAttachmentFailures::TopBelowBase, FailureSeverity::Error, kTopBelowBase)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(FailureDefinitionId("F3171052-3271-437C-922B-88DD99C55643"), FailureSeverity::Error, kNoHeight)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(FailureDefinitionId("B37146EA-83C4-4C7B-A427-B8F5356BAD48"), FailureSeverity::Fatal, kBaseAboveTop)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(FailureDefinitionId("8D0BA3A9-EB98-4DB7-A3E6-88F1BCD1481A"), FailureSeverity::Fatal, kTopBelowBase)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(FailureDefinitionId("62637E47-47E2-4CB4-9A99-D387BE615364"), FailureSeverity::Fatal, kNoHeight)
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(ColumnAttachmentFailures::MissesTarget, FailureSeverity::Warning,
                  {"String_Family_ColumnJoinNonhitFailure", 6179})
        .addResolutionType(FailureResolutionType::Detach, kDetach, &UnjoinColumnFromTarget::s_GetARunTimeClass),
    defineFailure(ColumnAttachmentFailures::CannotCutRefPlane, FailureSeverity::Warning,
                  {"String_Family_TryingToCutRefPlane", 6213}),
    defineFailure(ColumnAttachmentFailures::JoinedInsteadOfCut, FailureSeverity::Warning,
                  {"String_Family_ConcreteToConcreteAttach", 6152}),
};

// Null if the column was deleted or is no longer attached.
ColumnAttachment* findAttachment(const ADocument* doc, ElementId columnId, int baseOrTop) {
    // The steps call this on each run rather than keep a pointer, since the attachment may have
    // been removed or replaced after they were created.
    auto* column = doc->getElementAs<FamilyInstance>(columnId);
    return column ? ColumnAttachment::getColumnAttachment(column, baseOrTop) : nullptr;
}

}  // namespace

// ---- Steps ---------------------------------------------------------------------------------------------------------

ColumnAttachmentSetOffset::ColumnAttachmentSetOffset(ElementId column, int baseOrTop)
    : RegenStep(AtomType::ColumnAttachment, column, baseOrTop), m_baseOrTop(baseOrTop) {}

// Has two modes: with `parents` it lists what the step depends on, and without it the step runs
// and passes on the result of regen. An end that was detached in the meantime is a success, as
// there is nothing left to move.
Err ColumnAttachmentSetOffset::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    ColumnAttachment* attachment = findAttachment(doc.getDocument(), getElementId(), m_baseOrTop);
    if (!attachment)
        return Err_Success;
    if (!parents)
        return attachment->regen();
    attachment->getParents(parents);
    return Err_Success;
}

// Each end is checked against the target of the other end.
void ColumnAttachmentSetOffset::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const auto* column = doc->getElementAs<FamilyInstance>(getElementId());
    // 1 - m_baseOrTop is the opposite end: 1 - 0 = 1 and 1 - 1 = 0. This relies on the ends being
    // numbered 0 and 1. If the opposite end isn't attached, no order is requested.
    if (const ColumnAttachment* other =
            column ? ColumnAttachment::getColumnAttachment(column, 1 - m_baseOrTop) : nullptr)
        parents->append(GeomStepList::snapshotAtom(other->getTargetId(), 2));
}

bool ColumnAttachmentSetOffset::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                                   Owner<IsAboutToDoNothingData>*) const {
    // A missing attachment counts as nothing to do, in line with executeOrGetParents, which
    // returns at once in that case.
    const ColumnAttachment* attachment = findAttachment(doc.getDocument(), getElementId(), m_baseOrTop);
    return !attachment || attachment->isAboutToDoNothing();
}

ColumnAttachmentCheck::ColumnAttachmentCheck(ElementId column, int baseOrTop)
    : RegenStep(AtomType::ColumnAttachmentCheck, column, baseOrTop), m_baseOrTop(baseOrTop) {}

// Uses the same two modes as ColumnAttachmentSetOffset. It doesn't change the attachment itself:
// removing the cell or touching its atom would alter what is being regenerated, so that is left to
// a callback.
Err ColumnAttachmentCheck::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const ColumnAttachment* attachment = findAttachment(doc.getDocument(), getElementId(), m_baseOrTop);
    if (!attachment)
        return Err_Success;
    // Stays false unless attachmentIsWrong finds that the attachment can't be repaired. A wrong
    // attachment is therefore measured again by default.
    bool remove = false;
    if (parents) {
        // The first step can change the column by writing its level offset. Without this parent
        // the check could compare a placement that is still about to change.
        parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
        if (const auto* host = asKindOf<HostObj>(attachment->getTarget()))  // new openings may have been cut
            parents->append(GeomStepList::snapshotAtom(host->getId(), GStepType::Cut));
    } else if (attachment->attachmentIsWrong(&remove))
        doc->postAfterExecutionCallback(new UpdateColumnAttachmentsCB(getElementId(), remove, m_baseOrTop), nullptr);
    return Err_Success;
}

// ---- After regeneration --------------------------------------------------------------------------------------------

Err UpdateColumnAttachmentsCB::operator()(ADocument* doc) const {
    // The column may have been deleted since the callback was queued. That is a failure, whereas
    // an attachment that is already gone is not.
    auto* column = doc->getElementAs<FamilyInstance>(m_columnId);
    if (!column)
        return Err_Failure;
    // Touching the atom makes ColumnAttachmentSetOffset run again, followed by another check.
    // Removal breaks that cycle for an attachment that can't be repaired.
    if (m_remove)
        ColumnAttachment::removeColumnAttachment(column, m_baseOrTop);
    else if (const ColumnAttachment* attachment = ColumnAttachment::getColumnAttachment(column, m_baseOrTop))
        attachment->markMyAtomTouched();
    return Err_Success;
}

// m_remove is deliberately not part of the test, so the later verdict on an end wins: a request to
// measure the top of a column is replaced by a later one to remove that attachment. The cast is
// unchecked and relies on being given a callback of this class.
bool UpdateColumnAttachmentsCB::replaces(const AfterExecutionCallback& earlier) const {
    const auto& other = static_cast<const UpdateColumnAttachmentsCB&>(earlier);
    return other.m_columnId == m_columnId && other.m_baseOrTop == m_baseOrTop;
}

// ---- The warning ---------------------------------------------------------------------------------------------------

void BadColumnJoinWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    // The warning depends on both elements, as it makes no sense once either is deleted.
    parents->insert({m_targetId, m_columnId});
}

// Orders by target, then column, then type. Target 5 with column 9 comes before target 5 with
// column 12, because the targets tie and 9 < 12. Two warnings with the same three values compare
// as 0.
int BadColumnJoinWarning::internalCompare(const PostedWarning* other) const {
    const auto* warning = asKindOf<BadColumnJoinWarning>(other);
    if (!A_ASSERT(warning))
        return -1;
    const auto fields = [](const BadColumnJoinWarning& one) {
        return std::tuple(one.m_targetId.getInt(), one.m_columnId.getInt(), one.m_warnType);
    };
    return fields(*this) < fields(*warning) ? -1 : fields(*warning) < fields(*this) ? 1 : 0;
}

FailureMessage* BadColumnJoinWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    auto* message = new FailureMessage(ColumnAttachmentFailures::MissesTarget);
    message->setRefsToShow({m_columnId, m_targetId});
    // Detach has to be among the resolution types registered for MissesTarget above. The
    // constructor takes the column first and the target second.
    message->addResolution(FailureResolutionType::Detach, new UnjoinColumnFromTarget(m_columnId, m_targetId));
    return message;
}

PostedWarning* BadColumnJoinWarning::internalCopy() const { return new BadColumnJoinWarning(*this); }

// Looks for the attachment by target rather than by end, so the warning lapses when the end is
// attached to something else. The base class has the last word.
bool BadColumnJoinWarning::isStillValid(const ControlledConstDocAccess& doc) const {
    const auto* column = doc->getElementAs<FamilyInstance>(m_columnId);
    return column && ColumnAttachment::getColumnAttachment(column, m_targetId) && PostedWarning::isStillValid(doc);
}

// ---- The resolution ------------------------------------------------------------------------------------------------

UnjoinColumnFromTarget::UnjoinColumnFromTarget(ElementId column, ElementId target)
    : FailureResolution(FailureCallbackType::UnjoinColumnFromTarget), m_pairs{{column, target}} {}

// Stops at the first column that no longer exists; pairs handled before it stay detached. A pair
// that is no longer attached isn't an error, because the removal then does nothing.
Err UnjoinColumnFromTarget::execute(const ControlledDocAccess& doc) {
    for (const Pair& pair : m_pairs) {
        auto* column = doc->getElementAs<FamilyInstance>(pair.column);
        if (!column)
            return Err_Failure;
        ColumnAttachment::removeColumnAttachment(column, pair.target);
    }
    return Err_Success;
}
