// How a document tracks changes: touched elements, pending regeneration, and work postponed until afterwards.
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"

#define A_SOURCE "TovelDB\\ADocument"

// ---- Changing ----------------------------------------------------------------------------------------------------

bool ADocument::preTouchElement(ElementId id) { return preTouchElement(getElement(id)); }

bool ADocument::preTouchElement(const Element* element) {
    return element && m_transactions->preTouch(const_cast<Element*>(element));
}

void ADocument::markAtomTouched(const Atom& atom) {
    if (DetachedCopyScope::isOpenFor(this))
        return;
    if (atom.isWildcard())
        A_WARN(AString("A class was touched instead of its elements: ") + atom.asString());
    else if (getElement(atom.getElementId()))
        m_repository->markAtomTouched(atom);
}

UntouchableElementHolder::UntouchableElementHolder(const ADocument* doc, ElementId id) : m_doc(doc), m_id(id) {
    if (m_doc)
        m_doc->getTransactions().holdUntouchable(m_id);
}

UntouchableElementHolder::~UntouchableElementHolder() {
    if (m_doc)
        m_doc->getTransactions().releaseUntouchable(m_id);
}

bool ADocument::isModified() const { return m_transactions->isModified(); }
void ADocument::endEpisode() { m_history->endEpisode(); }

void ADocument::onElementChanged(ElementId id) {
    m_dependencies->elementChanged(id);
    m_dependencyIndex->markChanged(id);
    m_fileState->elementChanged(id);
    m_appInfos->onElementChanged(id);
}

void ADocument::onElementRestored(ElementId id) {
    if (Element* element = getElement(id))
        element->onRestored();
    onElementChanged(id);
}

void ADocument::needsMakeConsistent(ElementId id) {
    if (!m_repository->isRegenerating())
        m_idsToMakeConsistent.insert(m_idsToMakeConsistent.end(), id);  // new elements have the highest ids
}

// ---- Regeneration ------------------------------------------------------------------------------------------------

// Regeneration clears the information about what is new. So, as before each commit, new outlines in a family are first
// measured from the planes around them.
static void measureNewOutlines(ADocument* doc) {
    const RegenStepRepository& repository = *doc->getRegenStepRepository();
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (family && doc->getTransactions().isOpen() && !doc->isLoading() && !repository.isRegenerating() &&
        !repository.getRegeneratingFamilyId().isValid() && !isFamilyUserInaccessible(family->getId(), doc))
        family->autodimFamSketches(false, nullptr, true, false, false, nullptr);
}

Err ADocument::regenerate(const RegenerateOptions& options, const ElemRecIterTest* elements,
                          const RegenStepPredicate* steps) {
    measureNewOutlines(this);
    const Err result = RegenEngine(this, options, elements, steps).run();
    OwnRegeneration::note(this);
    return result;
}

void ADocument::clearRegenSteps() { m_repository->clear(); }
Err ADocument::addStepIfConsistent(RegenStep* step) { return m_repository->addStep(step, this); }

RegenTempDataEntry* ADocument::getRegenTempDataEntry(const Atom& atom) const { return m_repository->getTempData(atom); }
void ADocument::setRegenTempDataEntry(const Atom& atom, RegenTempDataEntry* entry) {
    m_repository->setTempData(atom, entry);
}

// ---- After the transaction's regeneration ------------------------------------------------------------------------

void ADocument::postAfterExecutionCallback(AfterExecutionCallback* callback, FailureMessage* failure) {
    postAfterExecutionCallback(Owner<AfterExecutionCallback>(callback), Owner<FailureMessage>(failure));
}
void ADocument::postAfterExecutionCallback(Owner<AfterExecutionCallback> callback, Owner<FailureMessage> failure) {
    m_callbacks->post(std::move(callback), std::move(failure));
}

void ADocument::postError(FailureMessage* message) { postFailure(Owner<FailureMessage>(message)); }
void ADocument::postError(Owner<FailureMessage> message) { postFailure(std::move(message)); }
void ADocument::postFailure(FailureMessage* message) { postFailure(Owner<FailureMessage>(message)); }
void ADocument::postFailure(Owner<FailureMessage> message) {
    if (message && !DetachedCopyScope::isOpenFor(this))
        m_failures->post(std::move(message));
}
