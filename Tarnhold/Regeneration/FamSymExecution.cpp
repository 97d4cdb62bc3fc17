// Regenerates a family with the values of a type and gathers the contributions of its members. This is a trial run:
// afterwards the family's document is restored, and only the result is kept.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Constraints/FamilyDocumentSteps.h"
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/Family.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "Regeneration/FamSymGathering.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/FamilySymbolRegenUndoAndFailureSwapper.h"
#include "Regeneration/HostLayerClosures.h"
#include "Regeneration/RegenTimer.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamParamSwapper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/DrivenTransaction.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "TovelDB/Transactions/UndoItemList.h"

#include <algorithm>

namespace {

// ---- Failures of the family ----------------------------------------------------------------------------------------

// Resolves the family's failures where a resolution is offered, and records their texts for the user of the type.
class ProcessFamilyRegenErrors : public IFailuresPreprocessor {
public:
    // `resolves` is false for runs in the project, where each error leads straight to giving up.
    ProcessFamilyRegenErrors(FamSymParExecErrStatus* status, bool resolves) : m_status(status), m_resolves(resolves) {}
    bool shouldRetry() const { return m_shouldRetry; }
    bool hasLeftOutParts() const { return m_hasLeftOutParts; }
    void runFailed() { m_hasRunFailed = true; }  // then there is nothing left to resolve

protected:
    FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override;

private:
    static Arr<FailureMessageAccessor> getErrors(const FailuresAccessor& accessor);
    void recordWarnings(const FailuresAccessor& accessor);
    FailureProcessingResult::Enum giveUp(const Arr<FailureMessageAccessor>& errors);

    // Not owned: points into the result of the execution, so texts from all passes collect there.
    FamSymParExecErrStatus* m_status;
    bool m_resolves;
    // Holds the answer for the latest call of preprocessFailures_ only, which clears it first.
    bool m_shouldRetry = false;
    // Never cleared, so a later pass without errors still reports that parts are missing.
    bool m_hasLeftOutParts = false;  // because they can't be made
    bool m_hasRunFailed = false;
};

// Sorts the failures of one pass into three outcomes: continue if only warnings remain, resolve
// and ask for another pass, or give up and roll back. The retry flag is set on the resolving path
// alone, which is what keeps the loop in regenerate going.
FailureProcessingResult::Enum ProcessFamilyRegenErrors::preprocessFailures_(FailuresAccessor* accessor) {
    m_shouldRetry = false;
    if (!accessor || !accessor->isActive()) {
        A_WARN("Wrong accessor");
        return FailureProcessingResult::RollBack;
    }
    // Anything worse than an error gets no resolution attempt. Only the messages of that highest
    // severity are recorded, not the warnings beside them.
    if (accessor->getSeverity() > FailureSeverity::Error)
        return giveUp(accessor->getFailureMessages(accessor->getSeverity()));
    // Must precede the early return below, as warnings have to reach the status even if the run
    // has no errors.
    recordWarnings(*accessor);
    const Arr<FailureMessageAccessor> errors = getErrors(*accessor);
    if (errors.empty())
        return FailureProcessingResult::Continue;
    if (!m_resolves || m_hasRunFailed || !accessor->isFailureResolutionPermitted())
        return giveUp(errors);
    Arr<FailureMessageAccessor> resolvable;
    for (const FailureMessageAccessor& error : errors) {
        // Skips errors for which two or more resolution types were already attempted. With none or
        // one attempted, the error is tried again in this pass; with two it is left, so that a
        // stubborn error can't be resolved over and over.
        if (!error.hasResolutions() || !accessor->isFailureResolutionPermitted(error) ||
            accessor->getAttemptedResolutionTypes(error).size() > 1)
            continue;
        resolvable.append(error);
        m_hasLeftOutParts |= error.getFailureDefinitionId() == FamilyFailures::CannotMakeTypeCB;
        // Both lists grow together, so equal indexes belong to the same error. Unlike the
        // unresolvable ones, these texts aren't checked for duplicates: an error resolved in two
        // passes appears twice.
        m_status->m_resolvedErrors.append(error.getDescriptionText());
        m_status->m_resolvedCallbacks.append(error.getDefaultResolutionCaption());
    }
    // One resolvable error is enough to go on. The others aren't recorded yet, since the next pass
    // may no longer have them.
    if (resolvable.empty())
        return giveUp(errors);
    accessor->resolveFailures(resolvable);
    m_shouldRetry = true;
    return FailureProcessingResult::Resolved;
}

// Includes those about nested types, which may lack parts themselves.
void ProcessFamilyRegenErrors::recordWarnings(const FailuresAccessor& accessor) {
    constexpr FailureDefinitionId kRecorded[] = {FamilyLocksGiveWay, GeneralFailures::UnresolvableErrorInFamilyWarn,
                                                 GeneralFailures::ErrorInSymbolFamilyResolved};
    // The texts join the unresolvable errors although the run continues. Since passes repeat, the
    // same warning can come back, hence the check for a text that is already there.
    for (const FailureMessageAccessor& warning : accessor.getFailureMessages(FailureSeverity::Warning))
        if (const AString text = warning.getDescriptionText();
            std::count(std::begin(kRecorded), std::end(kRecorded), warning.getFailureDefinitionId()) &&
            !m_status->m_unresolvableErrors.contains(text))
            m_status->m_unresolvableErrors.append(text);
}

// Whether the warning is about a form that the type doesn't show.
bool isAboutHiddenForm(const ADocument& doc, const FailureMessageAccessor& warning) {
    // A single hidden form among the failing elements is enough. Ids that lead to no form are
    // passed over, so a warning without any form counts as visible.
    for (const ElementId id : warning.getFailingElementIds()) {
        const auto* sketch = doc.getElementAs<Sketch>(id);
        // A warning may name the sketch instead of the form; then the form is the sketch's user.
        const auto* form = asKindOf<const GenSweep>(sketch ? sketch->getUser() : doc.getElement(id));
        if (form && !form->isVisible())
            return true;
    }
    return false;
}

// After these warnings, content keeps its previous shape. Here that would be the shape of another type, so they count
// as errors if it is visible.
Arr<FailureMessageAccessor> ProcessFamilyRegenErrors::getErrors(const FailuresAccessor& accessor) {
    constexpr FailureDefinitionId kKeepOldShape[] = {
        KernovaFailures::CannotMakeForm, KernovaFailures::FormHasNoThickness, KernovaFailures::SketchLineVanishes,
        KernovaFailures::SketchIsNotClosed};
    // Real errors come first, then the promoted warnings. From here on both are treated alike:
    // they can be resolved, and cause a rollback if they can't.
    Arr<FailureMessageAccessor> errors = accessor.getFailureMessages(FailureSeverity::Error);
    for (const FailureMessageAccessor& warning : accessor.getFailureMessages(FailureSeverity::Warning))
        if (std::count(std::begin(kKeepOldShape), std::end(kKeepOldShape), warning.getFailureDefinitionId()) &&
            !isAboutHiddenForm(*accessor.getDocument(), warning))
            errors.append(warning);
    return errors;
}

// Leaves the retry flag false, so regenerate stops after this pass. Reasons already recorded by an
// earlier pass or as a warning aren't added again.
FailureProcessingResult::Enum ProcessFamilyRegenErrors::giveUp(const Arr<FailureMessageAccessor>& errors) {
    for (const FailureMessageAccessor& error : errors)
        if (const AString reason = error.getDescriptionText(); !m_status->m_unresolvableErrors.contains(reason))
            m_status->m_unresolvableErrors.append(reason);
    return FailureProcessingResult::RollBack;
}

// ---- The run -------------------------------------------------------------------------------------------------------

class FamSymExecution {
public:
    // The result must already hold its data object, because m_args is bound to it here and
    // everything gathered goes directly into it.
    FamSymExecution(FamSymParExecDataImpl& request, FamSymParExecResultImpl& result)
        : m_request(request), m_result(result), m_args(*result.m_oHiData) {}
    Err run();

private:
    using Swapper = FamilySymbolRegenUndoAndFailureSwapper;

    Err runInContentDoc(ADocument* contentDoc);
    Err runInProject();
    Err regenerateAndGather(Family* family, Swapper& swapper, bool resolvesErrors);
    Err regenerate(Family& family, Swapper& swapper, bool resolvesErrors);
    bool isEmpty() const;
    void returnResults(const ADocument* contentDoc, const kvo::Map<ElementId, ElementId>& big2Small);
    // True only for the master of an incremental run. Slaves replay what it recorded and never
    // record themselves.
    bool isRecording() const { return m_request.m_bIncrementalRegen && !m_request.m_bIsASlave; }
    // The changes that the master made in the content document, either replayed or being recorded. Null if there are
    // none.
    UndoItemList* getRecording() const;

    FamSymParExecDataImpl& m_request;
    FamSymParExecResultImpl& m_result;
    FamSymRegenArgsHiData& m_args;
    bool m_hasLeftOutParts = false;
};

// Chooses where the family is regenerated: in the project if it has no document of its own,
// otherwise in its content document. Afterwards it decides what the slaves may replay and which
// error the caller sees.
Err FamSymExecution::run() {
    RegenTimer timer("FSRT:FamSym::SubTransaction");
    const FamilyDocument* familyDoc = m_request.getFamilyDocument();
    Err result = Err_Failure;
    if (!familyDoc) {
        result = runInProject();
    } else if (DebugModes::FamSymRegenMultiProcess || DebugModes::FamSymRegenUseTransientAccessor) {
        // The accessor stays in a local variable because the content document is reached through
        // it and is needed until the run returns.
        const Owner<ContentDocAccessorTransient> accessor = familyDoc->getSmallDocAccessor(m_request.getDocument());
        result = runInContentDoc(accessor->getContentDoc());
    } else {
        const Owner<ContentDocAccessorMutable> accessor =
            familyDoc->getSmallDocMutableAccessor(m_request.getDocument());
        result = runInContentDoc(accessor->getContentDoc());
    }
    if (m_request.m_bIncrementalRegen) {
        // Parts that the master leaves out may be possible with the values of its slaves.
        const bool isUnusable = result || !m_result.m_errStatus.m_resolvedErrors.empty();
        // After a failure or a resolved error, slaves get an empty holder and so regenerate in
        // full. It is replaced instead of set to null because runInContentDoc dereferences it
        // unconditionally.
        if (isUnusable && isRecording())
            m_request.m_oReplayItemsHolder.reset(new ReplayItemsHolder);
        // Comes after the run, since getRecording and isRecording's users still need the holder in
        // the request until then.
        m_result.m_oReplayItemsHolder = std::move(m_request.m_oReplayItemsHolder);
    }
    if (!result)
        timer.report();
    // Only a plain failure is turned into success for such slaves. Err_RegenerationAborted still
    // reaches the caller.
    const bool isForgiven = m_request.m_bIsASlave && m_args.m_categoryId == OST_DivisionProfile;
    return result == Err_Failure && isForgiven ? Err_Success : result;
}

// While recording, even an empty list is returned, because it is about to be filled. For a replay
// an empty list counts as none, which makes regenerate touch everything.
UndoItemList* FamSymExecution::getRecording() const {
    UndoItemList* items = m_request.m_oReplayItemsHolder->getItems();
    return isRecording() || (items && !items->isEmpty()) ? items : nullptr;
}

// Copies the values and the elements they refer to into the family's document, and brings the contributions back.
Err FamSymExecution::runInContentDoc(ADocument* contentDoc) {
    if (!A_ASSERT(contentDoc))
        return Err_Failure;
    ReplayItemsHolder& holder = *m_request.m_oReplayItemsHolder;
    if (isRecording())
        holder.startRecording();
    kvo::Map<ElementId, ElementId> big2Small;
    m_request.getFamilyDocument()->addBig2SmallElemIdMap(&big2Small);
    // Taken before replaying and copying can extend the map, so that the pairs added by this run
    // can be told apart at the end.
    const kvo::Map<ElementId, ElementId> known = big2Small;
    DrivenTransaction transaction(m_request.getDocument(), true);
    transaction.start(contentDoc, "ContentDoc_RegenerateFamilyElemsInUndoAndGather", {A_SOURCE, __LINE__});
    // The replay needs the open transaction and comes before the swapper is set up, so the
    // master's changes are in place when the trial part begins.
    holder.replay(contentDoc, &big2Small);
    Swapper swapper(contentDoc, getRecording(), nullptr);
    // Has to come before the parameters are remapped: their values may refer to copied elements,
    // whose ids must be in the map by then.
    applyXCopyCores(contentDoc, &big2Small, *m_request.getElemXCopyCores());
    m_request.remapFamilyParams(big2Small);
    if (DebugModes::ElemDepsForceRedo4SeparatedFams) {
        ElemDepFunctions::invalidateElementDependencies(contentDoc);
        ElemDepFunctions::updateAndGetElementDependencies(contentDoc);
    }
    const bool resolvesErrors =
        !DebugModes::NestedFamErrorPostProcessingOff && m_request.m_oFamSymProxy->m_bShouldProcessRegenErrors;
    const Err result = regenerateAndGather(getOwnerFamily(contentDoc), swapper, resolvesErrors);
    // If only the replay list is wanted, nothing was gathered and there is nothing to bring back.
    // Otherwise this also runs after a failure.
    if (!m_request.m_bBuildingReplayListOnly)
        returnResults(contentDoc, big2Small);
    // Hands on only the pairs that are new. If the map began as {10: 3} and is now {10: 3, 12: 7},
    // the holder gets {12: 7}. This must follow returnResults, which needs the complete map, as
    // the swap takes it away.
    if (isRecording()) {
        for (const auto& [big, small] : known)
            big2Small.erase(big);
        holder.swapIdMap(&big2Small);
    }
    return result;
}

// Works on the project's own family, so no ids need translating and returnResults isn't called.
// There is no replay list, and errors aren't resolved.
Err FamSymExecution::runInProject() {
    ADocument* doc = m_request.getDocument();
    const RegenStepRepositorySwapper ownSteps(doc);
    Swapper swapper(doc, nullptr, &m_result.m_pAddedFamSymIds);
    return regenerateAndGather(doc->getElementAs<Family>(m_request.getFamilyId()), swapper, false);
}

// Prepares the family, regenerates it and then gathers into m_args. The values stay swapped in
// until the return, so gathering sees the same ones as the regeneration.
Err FamSymExecution::regenerateAndGather(Family* family, Swapper& swapper, bool resolvesErrors) {
    if (!A_ASSERT(family))
        return Err_Failure;
    if (family->isCurveBased() && family->getNumDummyRefs() == 1) {
        int index = -1;
        // The index stays -1 if the lookup doesn't set it.
        family->getContents().lookupIndex(family->getDummyRefId(0), &index);
        m_result.m_memberIdxOfDummyCurveRef = index;
    }
    const FamParamSwapper values(family, *m_request.getFamilyParams());
    for (int i = 0; i < family->getNumDummyRefs(); ++i)
        if (asKindOf<FamilyCurveRef>(family->getDummyRef(i)))
            m_args.m_dummyCurveRefs.insert(family->getDummyRefId(i));
    if (m_request.m_oFamSymProxy->m_bIsHostLayersFlippedY &&
        family->supportsRefsToStructLayerWrapping(m_args.m_hostBased))
        flipDummyHosts(family);
    const auto inRegen = family->setInFamilyRegen(true);
    Err result = regenerate(*family, swapper, resolvesErrors);
    // Order matters: isEmpty says something only after gathering has filled m_args. If parts were
    // left out and nothing else remains, the type fails instead of becoming an empty one; a type
    // that is empty without left-out parts is accepted.
    if (!result && !m_request.m_bBuildingReplayListOnly &&
        (FamSymGathering(*family, m_request, m_result).run() || (m_hasLeftOutParts && isEmpty())))
        result = Err_Failure;
    // These are ids of the family's document, needed only during the run. They are removed before
    // returnResults remaps m_args.
    m_args.m_dummyCurveRefs.clear();
    return result;
}

// A resolution may solve only one of several failures, so this repeats until there is nothing left to resolve.
Err FamSymExecution::regenerate(Family& family, Swapper& swapper, bool resolvesErrors) {
    constexpr int kMaxPasses = 20;
    ADocument* doc = family.getDocument();
    // One preprocessor serves all passes, so that what it learned about left-out parts and failed
    // runs carries over.
    ProcessFamilyRegenErrors preprocessor(&m_result.m_errStatus, resolvesErrors);
    // Only a slave with something to replay can limit itself to changed elements; without a
    // recording there is no earlier state to build on.
    bool touchChangedOnly = m_request.m_bIncrementalRegen && m_request.m_bIsASlave && getRecording();
    for (int pass = 0; pass < kMaxPasses; ++pass) {
        const Err result = Family::regen(doc, family.getId(), *m_request.getFamilyParams(),
                                         m_request.m_oFamSymProxy->m_famRefs, m_args.m_moveRestrictions.get(),
                                         &m_args.m_flippedHandles, m_request.m_pCallback, touchChangedOnly);
        // An abort is passed on at once, without looking at failures, so that callers can tell it
        // from Err_Failure.
        if (result == Err_RegenerationAborted)
            return result;
        // Must be told before the failures are processed below, or the preprocessor would resolve
        // errors of a run that has already failed.
        if (result)
            preprocessor.runFailed();
        const bool hasErrors = swapper.hasSubTransactionError(&preprocessor);
        m_hasLeftOutParts = preprocessor.hasLeftOutParts();
        // With two errors of which each pass resolves one, passes 0 and 1 retry and pass 2 ends
        // here with success.
        if (!preprocessor.shouldRetry())
            return result || hasErrors ? Err_Failure : Err_Success;
        touchChangedOnly = false;  // elements that failed must be regenerated again
    }
    // Reached only if all 20 passes asked for a retry.
    A_WARN("Infinite error resolution loop");
    return Err_Failure;
}

bool FamSymExecution::isEmpty() const {
    return m_args.m_geoms.empty() && m_args.m_modelNodes.empty() && m_args.m_planarNodes.empty() &&
           m_args.getTempInstData()->empty();
}

// Contributions refer to the family's members by index, and to everything else by project id.
void FamSymExecution::returnResults(const ADocument* contentDoc, const kvo::Map<ElementId, ElementId>& big2Small) {
    ADocument* project = m_request.getDocument();
    kvo::Map<ElementId, ElementId> small2Big;
    // Inverts the map, since results travel from the content document back to the project.
    for (const auto& [big, small] : big2Small)
        small2Big.emplace_hint(small2Big.end(), small, big);
    // Member indexes are stored as negative ids, so -3 passes while 0 or 5 gives a warning. These
    // checks don't stop the run.
    for (const GeomRef& ref : m_args.m_refGrefs)
        if (ref.getElementId().getInt() >= 0)
            A_WARN("RefPlane GeomRef is not a Family Member Index.");
    for (int i = 0; i < m_args.m_handleMgr.getNumHandles(); ++i)
        if (m_args.m_handleMgr.getHandle(i).getElementId().getInt() >= 0)
            A_WARN("HandleMgr HandleArr GeomRef is not a Family Member Index.");
    // Has to exist before the remapping starts and stays in scope through both calls, as member
    // indexes aren't ids that the map knows.
    const RegenArgsRefRestorer memberRefs(&m_args);
    ElementIdRemapperStrictOptions options;
    options.setDbgString("Post_RegenerateFamilyElemsInUndoAndGather;" + m_request.m_dbgString);
    options.setSignatureId(FAILED_TO_REMAP_ID_POST_REGEN_FAMILY_ELEMS);
    // Ids valid in the core document are exempt from the strict remapping and needn't occur in the
    // map.
    if (coreElemsON())
        options.setIgnoredIds(isValidInCoreDocument(project));
    remapElementIdsStrict(&m_args, FamSymRegenArgsHiData::s_GetARunTimeClass(), small2Big, options);
    // m_args outlives the work in the content document, so its document pointers have to lead to
    // the project.
    remapDocumentPointers(&m_args, FamSymRegenArgsHiData::s_GetARunTimeClass(), contentDoc, project);
}

}  // namespace

// Returns a result even after a failure; the error is in its status, and callers must look there.
Owner<ParallelizableExecutionResult> FamSymParExecDataImpl::execute_() {
    Owner<FamSymParExecResultImpl> result(new FamSymParExecResultImpl(m_oHiData, m_arrMembHistTable));
    result->m_errStatus.m_symErr = FamSymExecution(*this, *result).run();
    return result;
}
