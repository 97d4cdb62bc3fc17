// Regenerates a family type in three stages that can also run apart. getParallelExecutionData
// prepares the work, execute on the returned data does the computation, and
// storeParallelExecutionResult writes the outcome back; regen runs all three in a row. The result
// carries an error status, which decides whether the type becomes valid, is marked invalid or has
// its step touched again for later. The other methods answer questions about dependencies,
// circular chains and geometry from the type that the step belongs to.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Regeneration/BaseFamilySymbolGStep.h"

#include "Checks/GhostSlaves.h"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Regeneration/FamSymParExecData.h"
#include "Regeneration/FamilySymbolFailures.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Document/ProxyLink.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Types/HiddenTypes.h"

A_CLASS_DEF(BaseFamilySymbolGStep, GeomStep, A_CREATE)
A_FIELDS(BaseFamilySymbolGStep, 0)

void BaseFamilySymbolGStep::getParents(Arr<Atom>* atoms) const {
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->addParentAtoms(atoms);
}

void BaseFamilySymbolGStep::getOrderOnlyParents(Arr<Atom>* atoms) const {
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->addOrderAtoms(atoms, false);
}

bool BaseFamilySymbolGStep::isNecessaryParentOfFinish(const Element* element) const {
    // The answer is no only if the debug mode is on and the element is a type that isn't in-place.
    // Other kinds of elements stay necessary parents.
    const auto* type = asKindOf<const FamilySymbol>(element);
    return !DebugModes::FamilyWithoutNecessaryParent || !type || type->isInplaceFamSym();
}

// ---- Regeneration: prepare, execute, store the result ------------------------------------------------------------

static bool hasFailed(const FamSymParExecErrStatus& status) {
    // An abort is no failure, whatever errors were collected before it. Otherwise a success code
    // isn't enough: a type that was created with one resolved error in its family still counts as
    // failed here, which can mark a slave as incomplete although it stays valid.
    return status.m_symErr != Err_RegenerationAborted &&
           (status.m_symErr != Err_Success || !status.m_unresolvableErrors.empty() || !status.m_resolvedErrors.empty());
}

// Whether the type was made by an earlier call, also within the same transaction.
static bool isOfEarlierCall(const FamilySymbol& type) {
    const ADocument& doc = *type.getDocument();
    return findFormer(CommitRounds::getFormerElements(doc), doc, type.getId()) ||
           doc.getTransactions().getFirstStates().count(type.getId());
}

// Hidden types are kept for a while after components have left them. They may not suit new values of their master.
static bool isLeftOver(const FamilySymbol& type) {
    const ADocument& doc = *type.getDocument();
    return type.isASlave() && !doc.isLoading() && !doc.isContentDocument() && isOfEarlierCall(type) &&
           !isHiddenTypeInUse(type);
}

Err BaseFamilySymbolGStep::regen(Element* element) {
    auto* type = asKindOf<FamilySymbol>(element);
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // A type without a family has nothing to regenerate, so this is logged and counted as success.
    // An element of another kind ends here, too, because type is null then.
    if (!family)
        return A_WARNED(Err_Success, "No family");
    if (family->isFamilyContentDocCorrupt())
        return reportCorruptFamily(type);

    const Owner<ParallelizableExecutionData> data = getParallelExecutionData(type);
    Owner<ParallelizableExecutionResult> result;
    {
        // The holders cover the type and its family only while execute runs. They are released at
        // the end of this block, before storeParallelExecutionResult changes the type.
        const ADocument* doc = family->getDocument();
        const ProxyLink<FamilySymbol> link(type);
        const UntouchableElementHolder typeStays(doc, type->getId()), ownerStays(doc, type->getFamilyId());
        result = data->execute();
        // Compares pointers: if the link now leads to another object, type is stale, and the
        // result must not be stored in it.
        if (link.get() != type)
            return A_WARNED(Err_Failure, "The FamSym was replaced while it was regenerated");
    }
    return storeParallelExecutionResult(type, data.get(), result.get());
}

bool BaseFamilySymbolGStep::isParallelizable(const Element* element) const {
    // With the debug mode off, type is null and the answer is no for every element. Otherwise the
    // family must have a document of its own.
    const auto* type = DebugModes::FamSymRegenParallel ? asKindOf<const FamilySymbol>(element) : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family && family->getFamilyDocument();
}

Owner<ParallelizableExecutionData> BaseFamilySymbolGStep::getParallelExecutionData(Element* element) {
    // regenPrep gets the version by pointer and may change it, so the data carries it along until
    // the step adopts it after a success.
    unsigned version = getVersion();
    FamSymParExecErrStatus status;
    const RegenStepExecutionData* run = getRegenStepExecutionData();
    auto* type = static_cast<FamilySymbol*>(element);
    // Slaves look for their master's atoms in this set. For masters it isn't passed on, because it can contain
    // thousands of atoms from components.
    const kvo::Set<Atom>* changed = run && type->isASlave() ? run->getRegeneratingAtoms() : nullptr;
    Owner<FamSymParExecData> data;
    status.m_symErr = type->regenPrep(this, &version, &status.m_bDidPostError, &status.m_bShouldAbort,
                                      &status.m_errorMsgId, run ? run->getTimeoutCallback() : nullptr, changed, &data);
    // Without data, a dud takes the status and version instead. Callers therefore always get an
    // object, and the status isn't lost.
    if (!data)
        data.reset(new FamSymParExecDataDud(status, version));
    return data;
}

Err BaseFamilySymbolGStep::storeParallelExecutionResult(Element* element, ParallelizableExecutionData* anyData,
                                                        ParallelizableExecutionResult* anyResult) {
    auto* type = static_cast<FamilySymbol*>(element);
    const auto* data = asKindOf<FamSymParExecData>(anyData);
    auto* result = asKindOf<FamSymParExecResult>(anyResult);
    if (!data || !result)
        return A_WARNED(Err_Failure,
                        data ? "Expected a FamSymParExecResult!" : "Expected object of class FamSymParExecData here!");
    result->applyReplayItemsToMaster(type->getMasterSymbol());
    // This is a reference, not a copy: the debug mode below changes the status in the result
    // itself, and whatever regenFinish may record there counts in the checks that follow.
    FamSymParExecErrStatus& status = result->m_errStatus;
    ADocument* doc = type->getDocument();
    if (DebugModes::FailFamSymRegen && type->getFamilyId() == doc->getOwnerFamilyId() && !doc->isLoading())
        status.m_symErr = Err_Failure;
    if (data->canExecute() && status.m_symErr == Err_Success)
        type->regenFinish(this, data, result);
    checkAndRepairGhostSlavesInFamily(doc, type->getSymbolFamilyId());
    // A failed type that is left over or occurs only in hidden parts is marked invalid without
    // messages, and the step counts as successful. This must come before postErrorsInFamily, or
    // its errors would be posted after all.
    if (hasFailed(status) && (isLeftOver(*type) || isOnlyInHiddenParts(*type))) {
        type->setSymbolInvalid();
        noteHiddenTypeLeft(doc, *type);
        return Err_Success;
    }
    postErrorsInFamily(*type, status);
    if (type->isASlave())
        setIncomplete(type, hasFailed(status));

    if (status.m_symErr == Err_Success) {
        // The version is adopted only on success; after a failure the step keeps its old one.
        setVersion(data->m_geomStepVersion);
        type->setSymbolInvalid(false);
        if (status.m_errorMsgId != FailureDefinitionId())
            doc->postFailure(new FailureMessage(status.m_errorMsgId));
        return Err_Success;
    }
    if (DebugModes::LogErrors) {
        ADumpContext& out = dbgOut(true, true);
        out.printf("Family symbol %d failed regeneration\n", type->getId().getInt());
        type->dumpElem(out, false);
        out.Flush();
    }
    if (status.m_symErr == Err_RegenerationAborted) {  // doesn't mean that the type has failed
        // Touching the step's own atom, deferred, lets it be regenerated later, while the validity
        // of the type stays as it was.
        doc->getRegenStepRepository()->touchAtomsDeferred({getAtom()});
        return status.m_symErr;
    }
    type->setSymbolInvalid();
    return reportFailedRegen(type, status);
}

// Reports problems inside the family, even if the type itself was created successfully.
void BaseFamilySymbolGStep::postErrorsInFamily(const FamilySymbol& type, const FamSymParExecErrStatus& status) {
    ADocument* doc = type.getDocument();
    const Family* family = type.getSymbolFamily();
    const AString familyName = family ? family->getName() : AString();
    const auto post = [&](const FailureDefinitionId& id, const auto&... texts) {
        Owner<FailureMessage> message(new FailureMessage(id, {type.getSymbolFamilyId(), type.getId()}));
        message->setMessageStrings(familyName, texts...);
        doc->postError(std::move(message));
    };
    for (const AString& error : status.m_unresolvableErrors)
        post(GeneralFailures::UnresolvableErrorInFamilyWarn, error);
    // Both arrays are read with the same index below, so different sizes would pair texts wrongly
    // or read past the end. The unresolvable errors have already been posted by then.
    if (status.m_resolvedErrors.size() != status.m_resolvedCallbacks.size()) {
        A_WARN("Resolved error and callback arrays are out of sync");
        return;
    }
    for (int i = 0; i < status.m_resolvedErrors.size(); ++i)
        post(GeneralFailures::ErrorInSymbolFamilyResolved, status.m_resolvedErrors[i], status.m_resolvedCallbacks[i]);
}

// ---- Queries -------------------------------------------------------------------------------------------------------

void BaseFamilySymbolGStep::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    nodes->clear();
    if (const FamilySymbol* type = asKindOf<FamilySymbol>(getElement()))
        type->getAllNonBRepGeomPtrs(nodes);
}

Owner<FailureMessage> BaseFamilySymbolGStep::getFailureMessageForCircularChain(const kvo::Set<ElementId>& ids,
                                                                               bool error) const {
    const auto* type = asKindOf<FamilySymbol>(getElement());
    if (!type)
        return nullptr;
    // If the two family ids differ, the type itself builds the message. Only the other case goes
    // on to offer its deletion.
    if (type->getSymbolFamilyId() != type->getFamilyId())
        return type->getFailureMessageToRemoveOutsideRefs(ids, error);
    ADocument* doc = type->getDocument();
    AString name;
    makeSymbolName(doc, ElemRecAccess(type), true, &name);
    Owner<FailureMessage> invalid(new FailureMessage(FamilyFailures::InvalidFamilyType));
    invalid->setMessageString(name);
    invalid->setRefsToShow(type->getId());
    // This message is posted in addition to the one that is returned, so each call that gets here
    // adds an error to the document.
    doc->postError(std::move(invalid));

    Owner<FailureMessage> message(new FailureMessage(error ? FamilyFailures::DeletingBadFamElemError
                                                           : FamilyFailures::DeletingBadFamElemCorruption));
    message->setMessageString(name);
    message->setFailingElement(type->getId());
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(type->getId()));
    return message;
}
