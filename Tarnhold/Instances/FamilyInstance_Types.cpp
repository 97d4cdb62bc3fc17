// The master type chosen by the user, and the computed type that the instance is built from: either the master itself
// or the slave type that fits the instance's host, references, values and flips.
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Hosting/InplaceFamHostRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InappropriateFamSymWarning.h"
#include "Instances/InstanceKinds.h"
#include "Instances/SubInstances.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/Journal.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Types/HiddenTypes.h"
#include "Wallix/HostObj.h"

FamilySymbol* FamilyInstance::getMasterFamilySymbol() {
    ADocument* doc = getDocument();
    return doc ? doc->getElementAs<FamilySymbol>(m_masterSymbolId) : nullptr;
}

FamilySymbol* FamilyInstance::getComputedSymbol() {
    ADocument* doc = getDocument();
    return doc ? doc->getElementAs<FamilySymbol>(getComputedSymbolId()) : nullptr;
}

bool FamilyInstance::hasActiveSymbolImpl() const {
    const FamilySymbol* type = getComputedSymbol();
    return type && type->isActive();
}

// The size of a mullion determines where its neighbours begin.
void FamilyInstance::setMasterSymbolId(ElementId id) {
    if (id == m_masterSymbolId)
        return;
    store(&FamilyInstance::m_masterSymbolId, id);
    const GridPlace* place = getGridPlace(getFamilyRef(0));
    if (ADocument* doc = getDocument(); doc && place && !place->isCell())
        doc->markAtomTouched(Atom(AtomType::CurtainGridMargin, place->hostId, 0));
}

void FamilyInstance::makeMasterSymbolIdConsistent() {
    if (const FamilySymbol* type = getComputedSymbol())
        setMasterSymbolId(type->getMasterSymbolId());
}

// ---- Choosing the computed type --------------------------------------------------------------------------------

void FamilyInstance::makeSymbolConsistentAddSteps(ADocument* doc, const Atom* atom) {
    ElementId oldId, newId;
    makeSymbolConsistentMakeAdjustment(doc, &oldId, &newId, atom);
    if (newId != oldId) {
        changeTypeIdInternal(newId, nullptr, false);
        if (const auto* former = doc->getElementAs<FamilySymbol>(oldId))
            noteHiddenTypeLeft(doc, *former);
    }
    FamilySymbol* type = doc->getElementAs<FamilySymbol>(newId);
    // Its problems are reported for each component that gets it, but not while only hidden parts have it.
    const auto isNewlySeen = [this](const FamilySymbol& part) {
        return part.isASlave() && part.isSymbolInvalid() && isInAFamily() && !isHiddenPart(*this);
    };
    if (type && ((newId != oldId && mustBeReported(*type)) || isNewlySeen(*type)))
        doc->markAtomTouched(type->getFirstGStepAtom());
    if (type && !type->isActive()) {
        type->setActive(true, doc);
        type->markTouchedAfterParamChange();
    }
}

// Choosing another computed type doesn't count as an edit of the group: it depends on each member's own surroundings.
void FamilyInstance::makeSymbolConsistentMakeAdjustment(ADocument* doc, ElementId* oldId, ElementId* newId,
                                                        const Atom* atom) {
    *oldId = getComputedSymbolId();
    RegenStepRepository* steps = isElementGroupMember() ? doc->getRegenStepRepository() : nullptr;
    if (steps)
        steps->startCollectingTouchedAtoms();
    const ElementId id = adjustSymId(*oldId, doc, atom);
    *newId = id.isValid() ? id : *oldId;
    InappropriateFamSymWarning(getId()).updateWarning(doc, !id.isValid());
    if (steps)
        if (const Owner<CollectedAtoms> atoms = steps->stopCollectingTouchedAtoms())
            SuspendAtomVerification::untilNextRegeneration(doc, atoms->markedAtoms());
}

// Drops values of parameters that the family no longer has or now reports.
void FamilyInstance::dropForeignParams(const Family& family) {
    const FamilyParams& defaults = *family.getDefaultParams();
    kvo::Set<ElementId> foreign;
    for (int i = 0; i < m_pInstParams->getNumNamedParams(); ++i) {
        const ElementId id = m_pInstParams->getNamedParam_(i, nullptr);
        if (!defaults.isInstanceParam(id) || defaults.isReportingParam(id) || defaults.isReportingParamRelated(id))
            foreign.insert(id);
    }
    if (foreign.empty())
        return;
    const kvo::Closure1<ElementId, bool> isForeign = [&](ElementId id) { return foreign.count(id) > 0; };
    preTouch();
    m_pInstParams->deleteParamsIfPredicated(isForeign);
    PEP::updateForDeletion(nullptr, this, isForeign);
}

void FamilyInstance::reportInvalidRefs(ADocument* doc, bool offersDeletion) const {
    Owner<FailureMessage> message(new FailureMessage(isTransient()
                                                         ? FamilyFailures::HighlightedElementFamRefsInvalidWarning
                                                         : FamilyFailures::HighlightedElementFamRefsInvalidError));
    message->setRefsToShow(getId());
    if (offersDeletion)
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(getId()));
    doc->postError(std::move(message));
}

// The instance's references in the form that its type stores. Returns false if the type must stay as it is.
bool FamilyInstance::cookRefs(ADocument* doc, const Family* family, OwnerArr<FamilyRef>* refs) {
    const ADocument* ownDoc = getDocument();
    const ElementId hostId = getHostId();
    if (hostId.isValid() && !isGridMember(*this) && !isStructFramingCategory(this)) {
        Owner<FamilyRef> cooked(asKindOf<FamilyInstance>(ownDoc->getElement(hostId))
                                    ? makeInplaceFamHostSymRef(family, hostId, getId())
                                    : FamilyElemRef(hostId).getCookedRef(family, getId()));
        if (!cooked) {
            reportInvalidRefs(doc, true);
            return false;
        }
        refs->append(std::move(cooked));
    }
    bool dormant = false, mayChoose = true;
    for (FamilyRef* ref : m_refs) {
        if (!ref)
            continue;
        if (ref->forceKeepCurrentSymbol(family)) {
            mayChoose = false;
            break;
        }
        Owner<FamilyRef> cooked(ref->getCookedRef(family, getId()));
        if (!cooked && ref->suspendOnFailure(doc)) {
            preTouch();
            ref->setSuspendedOnFail(true);
            mayChoose = false;
            break;
        }
        dormant = dormant || (cooked && cooked->isRefDormant());
        if (ref->wasSuspendedOnFail()) {
            preTouch();
            ref->setSuspendedOnFail(false);
        }
        if (cooked) {
            refs->append(std::move(cooked));
        } else if (getGridPlace(ref)) {
            if (!isMoribund())
                reportInvalidRefs(doc, !isTransient());
            mayChoose = false;
            break;
        }
    }
    store(&FamilyInstance::m_instDormant, dormant);
    return mayChoose;
}

// Returns an invalid id if no type fits. The instance then stays as it is, with a warning.
ElementId FamilyInstance::adjustSymId(ElementId computedId, ADocument* doc, const Atom* atom) {
    FamilySymbol* type = getDocument()->getElementAs<FamilySymbol>(computedId);
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return computedId;
    dropForeignParams(*family);
    OwnerArr<FamilyRef> refs;
    if (!cookRefs(doc, family, &refs))
        return computedId;
    // No types are created for transient instances and dummies.
    ADocument* creationDoc = isTransient() || isDummy() ? nullptr : doc;
    const bool mirrored = isMirrored(), againstHost = isFlippedAgainstCurtainHost(flippedY());
    // A damaged family can't produce new shapes. Instances keep the one they have, so that their neighbours can still
    // be edited.
    const bool keepsShape = creationDoc && getGRep() &&
                            !type->isAppropriate(refs, *m_pInstParams, mirrored, againstHost, true) &&
                            family->isFamilyContentDocCorrupt();
    const ElementId id = type->getAppropriateSymbolId(refs, *m_pInstParams, mirrored, againstHost,
                                                      keepsShape ? nullptr : creationDoc, atom);
    if (keepsShape && id == computedId)
        return ElementId();
    if (DebugModes::FamilyInstanceTracing && id != computedId)
        FYI::fyiComment(AString::format("FamilyInstanceTracing: instance %d changed symbol from %d to %d",
                                        getId().getInt(), computedId.getInt(), id.getInt()));
    return id;
}
