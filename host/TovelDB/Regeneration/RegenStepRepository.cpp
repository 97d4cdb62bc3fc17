/*
 * Collects the work for a document's next regeneration in nodes found by atom, where a node can
 * hold a step, a touched mark or both. Steps come in through takeStep and putStep, touches through
 * markAtomTouched, and a node is stamped with the transaction in which it began to wait. While
 * m_running is set, additions, touches and removals are passed on to that engine, so several
 * methods have two paths. rollBackTo uses the stamps to drop late work and to put back what was
 * finished since.
 */
#include "TovelDB/Regeneration/RegenStepRepository.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/InternalSteps.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenNodes.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/DocTransactions.h"

RegenStepRepository::RegenStepRepository(ADocument* doc, const RegenStepRepository* replaced)
    : m_doc(doc), m_nodes(std::make_unique<RegenNodes>(replaced ? replaced->m_nodes.get() : nullptr)) {}
RegenStepRepository::~RegenStepRepository() { breakLinks_(); }

// ---- Steps -------------------------------------------------------------------------------------------------------

Err RegenStepRepository::addStep(RegenStep* step, const ControlledConstDocAccess& doc) {
    return addStep(Owner<RegenStep>(step), doc);
}

Err RegenStepRepository::addStep(Owner<RegenStep> step, const ControlledConstDocAccess&) {
    return takeStep(std::move(step), false);
}

void RegenStepRepository::addStepToRunAgain(Owner<RegenStep> step) { takeStep(std::move(step), true); }

Err RegenStepRepository::takeStep(Owner<RegenStep> step, bool mayRunAgainNow) {
    // `step` is owned here by value, so each refusal destroys it. The null test must come first
    // because getAtom is called on the step.
    if (!step || areStepsSuppressed() || (m_running && m_running->isRunning(step->getAtom())))
        return Err_Failure;  // a step can't add itself again
    const bool runsInAnyCase = step->isUserChanged();
    RegenNode& node = m_nodes->get(step->getAtom());
    if (node.hasStep()) {
        // Only a definite step arriving at an ambiguous one gets in. Ambiguous after ambiguous,
        // and anything after a definite step, is refused.
        const bool givesWay = node.step->isAmbiguous() && !step->isAmbiguous();
        if (!givesWay) {
            // Keep the existing step, but remember if the new one was requested to run.
            if (!step->isAmbiguous())
                node.runsInAnyCase |= runsInAnyCase;
            return Err_Failure;
        }
    }
    putStep(node, std::move(step), runsInAnyCase || node.isTouched);
    node.isOwn = false;
    if (m_running)
        m_running->onStepAdded(node, mayRunAgainNow);
    return Err_Success;
}

kvo::Set<Atom> RegenStepRepository::getStepAtoms(const Element& element) {
    kvo::Set<Atom> atoms;
    for (const RegenStep* step : element.getDetermRegenStepsPublic())
        atoms.insert(step->getAtom());
    return atoms;
}

// With `outdated` {A, B} and an element that now makes steps for B and C, a waiting step for B is
// exchanged, the one for A is forgotten and the new one for C is destroyed.
void RegenStepRepository::replaceSteps(kvo::Set<Atom> outdated, const Element& element) {
    Arr<RegenStep*> now;
    element.getDetermRegenSteps(&now);
    for (RegenStep* made : now) {
        Owner<RegenStep> step(made);
        RegenNode* node = m_nodes->find(step->getAtom());
        // This bypasses putStep, so the exchange assigns no new order or stamp. Erasing the atom
        // leaves in `outdated` just those without a successor.
        if (outdated.erase(step->getAtom()) && node && node->hasStep())
            node->setStep(std::move(step));
    }
    for (const Atom& atom : outdated) {
        RegenNode* node = m_nodes->find(atom);
        if (node && node->hasStep())
            forget(*node);
    }
    if (m_running)
        m_running->onParentsChanged(element.getId());
}

// Goes on after a refusal, so one refused step doesn't keep out the later ones. The array keeps
// its size, but its owners have been moved from.
Err RegenStepRepository::addSteps(Arr<Owner<RegenStep>>& steps, const ControlledConstDocAccess& doc) {
    Err result = Err_Failure;
    for (int i = 0; i < steps.size(); ++i) {
        if (addStep(std::move(steps[i]), doc) == Err_Success)
            result = Err_Success;
    }
    return result;
}

Err RegenStepRepository::addSteps(OwnerArr<RegenStep>& steps, const ControlledConstDocAccess& doc) {
    Arr<Owner<RegenStep>> owners;
    for (int i = 0; i < steps.size(); ++i)
        owners.push_back(steps.release(i));
    return addSteps(owners, doc);
}

void RegenStepRepository::putStep(RegenNode& node, Owner<RegenStep> step, bool runsInAnyCase) {
    // The stamp tells when the node began to wait. A node touched at stamp 3 that gets a step at 5
    // keeps 3, so rollBackTo(5) doesn't count it as late.
    if (!node.hasStep() && !node.isTouched)
        node.since = m_doc->getTransactions().getLastStamp();
    // Must precede setStep, because hasStep has to refer to the old step here: its request to run
    // carries over to the step that replaces it.
    node.runsInAnyCase = runsInAnyCase || (node.hasStep() && node.runsInAnyCase);
    node.setStep(std::move(step));
    node.order = ++m_lastOrder;
    m_isSettled = false;
}

ElementId RegenStepRepository::getRunningElementId() const { return getStepRun().atom.getElementId(); }

RegenStepRepository::StepRun RegenStepRepository::getStepRun() const {
    const Atom* atom = m_running ? m_running->getRunningAtom() : nullptr;
    return atom ? StepRun{*atom, m_numStepRuns} : StepRun();
}

// Also returns null for a waiting appearance step, so the repository's hasStep can be false where
// the node's hasStep is true.
RegenStep* RegenStepRepository::getStep(const Atom& atom) const {
    const RegenNode* node = m_nodes->find(atom);
    return node && node->hasStep() && !isAppearanceStep(*node->step) ? node->step.get() : nullptr;
}

bool RegenStepRepository::isEmpty() const { return m_nodes->isEmpty(); }

void RegenStepRepository::clear() {
    if (!m_running)
        m_nodes->clear();
}

// ---- Touched atoms -----------------------------------------------------------------------------------------------

void RegenStepRepository::markAtomTouched(const Atom& atom) {
    // Touches are noted and counted even while steps are suppressed; the collected atoms and the
    // nodes then stay as they are.
    m_doc->getTransactions().noteTouch();
    ++m_numTouches;
    if (areStepsSuppressed())
        return;
    m_isSettled = false;
    if (m_collected)
        m_collected->m_atoms.insert(atom);
    RegenNode& node = m_nodes->get(atom);
    // Has to be tested before isTouched is set below, or a newly touched node would get no stamp.
    if (!node.isTouched && !node.hasStep())
        node.since = m_doc->getTransactions().getLastStamp();
    // During a regeneration the engine decides what the touch means, and the node isn't marked
    // here.
    if (m_running) {
        m_running->onTouched(node);
        return;
    }
    node.isTouched = true;
    if (node.hasStep())
        node.runsInAnyCase = true;
}

bool RegenStepRepository::isAtomTouched(const Atom& atom, const ControlledConstDocAccess&) const {
    const RegenNode* node = m_nodes->find(atom);
    // Atoms that changed in this regeneration count until it ends.
    return node && (node->isTouched || node->changedAt > 0 || (node->hasStep() && !isAppearanceStep(*node->step)));
}

// Leaves out atoms that merely changed in the current regeneration, although isAtomTouched counts
// them.
void RegenStepRepository::visitAtoms(const kvo::Closure1<const Atom&, void>& visit) const {
    m_nodes->visit([&](const RegenNode& node) {
        if (node.isTouched || (node.hasStep() && !isAppearanceStep(*node.step)))
            visit(node.atom);
    });
}

// Starting again discards what was collected so far.
void RegenStepRepository::startCollectingTouchedAtoms() { m_collected = Owner<CollectedAtoms>(new CollectedAtoms); }
Owner<CollectedAtoms> RegenStepRepository::stopCollectingTouchedAtoms() { return std::move(m_collected); }

void RegenStepRepository::touchAtomsDeferred(const Arr<Atom>& atoms) {
    if (m_running) {
        m_running->touchDeferred(m_doc, atoms);
        return;
    }
    for (int i = 0; i < atoms.size(); ++i)
        markAtomTouched(atoms[i]);
}

void RegenStepRepository::onElementParentsChanged(ElementId id, const ControlledConstDocAccess&, bool) {
    m_doc->getRegenDependencyIndex().markChanged(id);
    if (m_running)
        m_running->onParentsChanged(id);
}

// Starts at the replaced repository, not at this one, and passes over those that aren't
// regenerating without ending the walk.
void RegenStepRepository::notifyOuterRuns(ElementId id) {
    for (RegenStepRepository* outer = m_replaced; outer; outer = outer->m_replaced) {
        if (outer->m_running)
            outer->m_running->onRefreshedByInnerRun(id);
    }
}

// ---- Direct manipulation -----------------------------------------------------------------------------------------

void RegenStepRepository::addManipulatedRef(AObject* ref) { m_manipulatedRefs.append(ref); }

void RegenStepRepository::clearManipulation() {
    m_manipulatedIds.clear();
    m_manipulatedRefs.clear();
}

// ---- Transactions ------------------------------------------------------------------------------------------------

kvo::Set<ElementId> RegenStepRepository::rollBackTo(long transaction) {
    kvo::Set<ElementId> losers;
    // Nodes are gathered first because forget can erase them from m_nodes, which must not happen
    // during the visit.
    std::vector<RegenNode*> late;
    m_nodes->visit([&](RegenNode& node) {
        if (node.since >= transaction && (node.hasStep() || node.isTouched))
            late.push_back(&node);
    });
    // Comes before the restoring, since restoreFinishedStep gives its step only to a node that has
    // none. The element id is read before forget, which may erase the node.
    for (RegenNode* node : late) {
        if (m_doc->isElementValid(node->atom.getElementId()))
            losers.insert(node->atom.getElementId());
        forget(*node);
    }
    // Goes back from the newest entry and stops at the first that ended earlier, so it relies on
    // `until` not decreasing along the vector. For transaction 5, an entry with since 3 and until
    // 6 is restored, one with since 5 and until 6 is dropped, and one with until 4 stays.
    for (; !m_finishedSteps.empty() && m_finishedSteps.back().until >= transaction; m_finishedSteps.pop_back()) {
        if (m_finishedSteps.back().since < transaction)
            restoreFinishedStep(m_finishedSteps.back());
    }
    return losers;
}

void RegenStepRepository::forget(RegenNode& node) {
    if (m_running)
        m_running->onForgotten(node);
    else
        m_nodes->erase(node);
}

void RegenStepRepository::restoreFinishedStep(FinishedStep& waiting) {
    RegenNode& node = m_nodes->get(waiting.atom);
    // If an atom has several entries, the newest comes first and its step wins. Older ones then
    // only add their flags and set `since`. The step gets its former order back, not a new one as
    // in putStep.
    if (waiting.step && !node.hasStep()) {
        node.setStep(std::move(waiting.step));
        node.order = waiting.order;
    }
    node.since = waiting.since;
    node.isTouched |= waiting.isTouched;
    // Uses isTouched as merged just above: a touch from either side makes the node's step run.
    node.runsInAnyCase |= waiting.runsInAnyCase || (node.isTouched && node.hasStep());
    m_isSettled = false;
}

// ---- Temporary data ----------------------------------------------------------------------------------------------

RegenTempDataEntry* RegenStepRepository::getTempData(const Atom& atom) const {
    auto found = m_tempData.find(atom);
    return found == m_tempData.end() ? nullptr : found->second.get();
}

// Destroys an earlier entry for the same atom, so pointers obtained from getTempData for it become
// invalid.
void RegenStepRepository::setTempData(const Atom& atom, RegenTempDataEntry* entry) { m_tempData[atom].reset(entry); }
void RegenStepRepository::clearTempData() { m_tempData.clear(); }

// ---- Scopes ------------------------------------------------------------------------------------------------------

RegenStepRepository::ElemTestStacker::ElemTestStacker(RegenStepRepository* repository, const ElemRecIterTest* test)
    : m_repository(repository) {
    // The test isn't owned and must outlive this scope. The destructor removes the last test,
    // whichever it is, so scopes must end in reverse order.
    m_repository->m_elemTests.push_back(test);
}
RegenStepRepository::ElemTestStacker::~ElemTestStacker() { m_repository->m_elemTests.pop_back(); }

RegenStepRepositorySwapper::RegenStepRepositorySwapper(ADocument* doc, RegenStepRepository* repository)
    : m_doc(doc), m_previous(doc->m_repository) {
    if (!repository) {
        m_own = std::make_unique<RegenStepRepository>(doc, m_previous);
        repository = m_own.get();
    }
    // A repository passed in may already replace another one, so its old link is kept for the
    // destructor.
    m_replacedBefore = std::exchange(repository->m_replaced, m_previous);
    m_doc->m_repository = repository;
}
RegenStepRepositorySwapper::~RegenStepRepositorySwapper() {
    // Expects the document to still hold the repository set by the constructor, so swappers must
    // end in reverse order. The link has to be reset before the document gets its previous
    // repository back.
    m_doc->m_repository->m_replaced = m_replacedBefore;
    m_doc->m_repository = m_previous;
}

// ---- All steps or atoms of an element ----------------------------------------------------------------------------

void addDetermStepsToRegen(const Element* element, ADocument* doc, const AtomFilter* filter) {
    if (!element || !doc || doc->getRegenStepRepository()->areStepsSuppressed())
        return;
    Arr<RegenStep*> steps;
    element->getDetermRegenSteps(&steps);
    for (int i = 0; i < steps.size(); ++i) {
        // Takes ownership before the filter is asked, so that a step it rejects is destroyed.
        Owner<RegenStep> step(steps[i]);
        if (!filter || (*filter)(step->getAtom()))
            doc->getRegenStepRepository()->addStep(std::move(step), doc);
    }
}

void markAllAtomsTouched(const Element* element, ADocument* doc, const AtomFilter* filter) {
    if (!element || !doc)
        return;
    Arr<Atom> atoms;
    element->getAllAtoms(&atoms);
    for (int i = 0; i < atoms.size(); ++i) {
        if (!filter || (*filter)(atoms[i]))
            doc->markAtomTouched(atoms[i]);
    }
}

void markAllAtomsTouched(ADocument* doc) {
    for (ElementId id : doc->getAllElementIds())
        markAllAtomsTouched(doc->getElement(id), doc, nullptr);
}
