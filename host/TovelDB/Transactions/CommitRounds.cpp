/*
 * Repeats rounds of work until a transaction's changes settle or must be rolled back. A round
 * brings elements up to date and regenerates, then runs the posted callbacks, and finally lets the
 * failures decide between another round, acceptance and rollback. Callbacks, settled checks and
 * failure resolutions can create new work, so isAnythingWaiting is asked again after them. The
 * round count and the set of steps that have stopped a regeneration are shared by the loops, which
 * keeps them finite. A nested transaction takes a shorter path that only makes elements
 * consistent, regenerates and deletes.
 */
#include "TovelDB/Transactions/CommitRounds.h"

#include "Ostrel/AString.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenEngine.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Transactions/UndoItemList.h"

#include <iterator>

#define A_SOURCE "TovelDB\\CommitRounds"

namespace {

// Applies to each loop separately: finishWithoutCallbacks resets the count, so it gets 20 counted
// rounds of its own after exec has used up its 20.
constexpr int kMaxRounds = 20;
constexpr RegisterSettledCheck::Turn kTurns[] = {RegisterSettledCheck::Turn::First, RegisterSettledCheck::Turn::Last};

void addCutSources(const Element* element, kvo::Set<ElementId>* ids) {
    if (element && element->hasGeomSteps())
        for (const GeomStep* cut : element->getGeomSteps().getGList(GStepType::Cut))
            cut->getGeneratingElementIds(ids);
}

}  // namespace

bool CommitRounds::exec() {
    const EarlierCalls::Whole scope;
    RegisterCommitCheck::callAll(m_doc);
    // Kept across rounds, so each turn is called at most once per commit. If the First turn
    // creates work, numSettled is already 1, and the Last turn follows once a later round leaves
    // nothing waiting.
    int numSettled = 0;
    while (m_numRounds < kMaxRounds) {
        Err result = Err_Success;
        if (!bringUpToDate(&result))
            return false;
        // After a stopped regeneration the callbacks stay in the queue, and the failures are
        // judged first.
        if (result == Err_Success) {
            m_doc->getAfterExecutionQueue().run();
            for (; numSettled < std::ssize(kTurns) && !isAnythingWaiting(); ++numSettled)
                RegisterSettledCheck::callAll(m_doc, kTurns[numSettled]);
            if (isAnythingWaiting())
                continue;
        }
        switch (judgeFailures()) {
            case Next::AnotherRound:
                break;
            case Next::Stands:
                return true;
            case Next::RollBack:
                return false;
        }
    }
    // Complete the changes made by the last callbacks, then those made by the last failure resolutions.
    if (!finishWithoutCallbacks() || judgeFailures() == Next::RollBack || m_doc->getFailures()->isAnyErrorLeft())
        return false;
    return finishWithoutCallbacks();
}

FormerElements CommitRounds::getFormerElements(const ADocument& doc) {
    return doc.getTransactions().getFormerElements();
}

const Element* findFormer(const FormerElements& former, const ADocument& doc, ElementId id) {
    const auto changed = former.find(id);
    return changed == former.end() ? doc.getElement(id) : changed->second;
}

// Whether a regeneration was stopped by a step that hadn't stopped one before. The next one continues without it.
static bool isFirstStop(const ADocument& doc, Err result, kvo::Set<Atom>* stoppedBy) {
    return result != Err_Success && stoppedBy->insert(doc.getRegenStepRepository()->getStoppedBy()).second;
}

// False if the transaction must be rolled back. `result` receives the result of the regeneration.
bool CommitRounds::bringUpToDate(Err* result) {
    // Comes first, before this document does its own work for the round.
    if (m_doc->getTransactions().commitDriven() != Err_Success)
        return false;  // all documents must change together
    makeConsistent();
    try {
        *result = regenerate();
    } catch (...) {
        // The verdict is ignored, since an exception leads to a rollback in either case.
        judgeFailures();  // reports the step that threw
        return false;
    }
    deleteDeferred();
    // Each step may stop one round without using it up. Otherwise the number of such steps would be limited.
    if (!isFirstStop(*m_doc, *result, &m_stoppedBy))
        ++m_numRounds;
    // True even if the regeneration was stopped; the caller has to look at the result as well.
    return true;
}

// Drops callbacks that are still waiting or are posted meanwhile.
bool CommitRounds::finishWithoutCallbacks() {
    AfterExecutionQueue& callbacks = m_doc->getAfterExecutionQueue();
    if (const AString names = callbacks.getWaitingNames(); !names.isEmpty())
        dbgWarn(__LINE__, A_SOURCE, AString("Callbacks keep posting others: ") + names, "", "", 10);
    // From here on the queue is emptied before the loop and after each round, so callbacks can't
    // keep the loop going.
    callbacks.clear();
    m_numRounds = 0;
    while (m_numRounds < kMaxRounds && isAnythingWaiting()) {
        Err result = Err_Success;
        if (!bringUpToDate(&result))
            return false;
        callbacks.clear();
    }
    if (isAnythingWaiting())
        A_WARN("A commit does not come to an end");
    // Discards what is still left after the last round, so that the commit can end with nothing
    // pending.
    m_doc->clearRegenSteps();
    m_doc->takeIdsToDelete();
    return true;
}

void CommitRounds::execInner() {
    const EarlierCalls::Whole scope;
    makeConsistent();
    // Ends on success, or when a step stops the regeneration for the second time.
    while (isFirstStop(*m_doc, regenerate(), &m_stoppedBy))
        continue;
    OwnRegeneration::note(m_doc);
    deleteDeferred();
}

void CommitRounds::makeConsistent() {
    const kvo::Set<ElementId> ids = m_doc->takeIdsToMakeConsistent();
    m_doc->getTransactions().noteMadeConsistent(ids);
    // Only pass each element those that it cuts; passing all to each would take quadratic time.
    kvo::Map<ElementId, kvo::Set<ElementId>> cutBy;
    // Turns the relation round: if element 7 has a cut generated by 3, cutBy[3] receives 7, and
    // element 3 is later told that it cuts 7. Cuts in the element's type count too.
    for (ElementId id : ids)
        if (const Element* element = m_doc->getElement(id)) {
            kvo::Set<ElementId> cutters;
            addCutSources(element, &cutters);
            addCutSources(m_doc->getElement(element->getTypeId()), &cutters);
            for (ElementId cutter : cutters)
                cutBy[cutter].insert(id);
        }
    // Looks each element up again, because the calls before it may have changed the document. An
    // element that cuts nothing gets an empty set.
    for (ElementId id : ids)
        if (Element* element = m_doc->getElement(id))
            element->makeConsistentGivenSet(m_doc, cutBy[id]);
    if (FamilyBase* family = m_doc->getOwnerFamilyBase(); family && !m_doc->isLoading())
        family->updateContent();
}

Err CommitRounds::regenerate() { return RegenEngine(m_doc, RegenerateOptions("commit"), nullptr, nullptr).run(); }

void CommitRounds::deleteDeferred() {
    const Arr<ElementId> ids = m_doc->takeIdsToDelete();
    if (ids.size() > 0)
        ElementDeletion(m_doc).exec(ids);  // including parts that their component no longer needs
}

CommitRounds::Next CommitRounds::judgeFailures() {
    switch (m_doc->getFailures()->process(m_preprocessor)) {
        case FailureProcessingResult::RollBack:
            return Next::RollBack;
        case FailureProcessingResult::Resolved:
            return Next::AnotherRound;
        case FailureProcessingResult::Continue:
            break;
    }
    // Default answers run only if processing neither resolved anything nor demands a rollback. If
    // some have run, another round follows even if nothing is waiting, as they may have changed
    // the document.
    const bool hasRun = m_doc->getAfterExecutionQueue().runUnresolved();
    return hasRun || isAnythingWaiting() ? Next::AnotherRound : Next::Stands;
}

bool CommitRounds::isAnythingWaiting() const {
    return !m_doc->getRegenStepRepository()->isSettled() || !m_doc->getAfterExecutionQueue().isEmpty() ||
           !m_doc->getIdsToDelete().empty() || m_doc->getTransactions().hasDriven();
}
