// Records changes and undoes them. The other work of a commit is in CommitRounds.cpp.
#include "TovelDB/Transactions/DocTransactions.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/MemoryReserve.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ChangedElements.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DrivenTransaction.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/KeptDataCheck.h"
#include "TovelDB/Transactions/NumberCheck.h"
#include "TovelDB/Transactions/UndoItems.h"

#include <algorithm>
#include <iterator>
#include <utility>

// Changes are saved as undo items in the innermost open transaction, and touching an element that
// is already saved there costs little more than comparing stamps. Ending a nested transaction
// appends its items to the outer one, a rollback exchanges them backwards with the document, and
// finishing the outermost one turns them into an undo step. Undo and redo exchange the same items
// again, so one list serves both directions. Stamps drawn from m_lastStamp decide whether an
// element must be saved again, and m_isExchanging keeps the exchange itself from being recorded.
#define A_SOURCE "TovelDB\\DocTransactions"

namespace {

// Keeps the order, source after target, because undoing runs backwards through the list. An empty
// target takes over the whole vector instead of moving item by item.
void append(UndoItemList::Items& target, UndoItemList::Items& source) {
    if (target.empty())
        target = std::move(source);
    else
        target.insert(target.end(), std::make_move_iterator(source.begin()), std::make_move_iterator(source.end()));
    source.clear();
}

// The number of settled items counts from the first one.
template <class OpenTransaction, class Test>
void eraseItems(OpenTransaction* transaction, const Test& test) {
    UndoItemList::Items& items = transaction->items;
    // Must be counted before erasing, while the first numSettled items are still at their
    // positions. With 5 items, 3 of them settled, and matches at indexes 1 and 4, numSettled
    // becomes 2 and 3 items remain.
    if (transaction->numSettled)
        *transaction->numSettled -= std::count_if(items.begin(), items.begin() + *transaction->numSettled, test);
    std::erase_if(items, test);
}

// An id can occur more than once, because an element is recorded again when it changes after
// noteSettled(). Items that don't concern an element are skipped.
std::vector<ElementId> getElementIds(const UndoItemList::Items& items) {
    std::vector<ElementId> ids;
    for (const auto& item : items)
        if (const UndoElement* element = item->getUndoElement())
            ids.push_back(element->getElementId());
    return ids;
}

// Must be checked before anything is computed from these numbers.
bool refuseBadNumbers(ADocument* doc, const UndoItemList::Items& changes, IFailuresPreprocessor* preprocessor) {
    const ElementId id = findElementWithBadNumber(*doc, getElementIds(changes));
    if (!id.isValid())
        return false;
    Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError, {id}));
    message->setMessageString(AString::loadStr("String_TovelDB_ValueNotFinite"));
    doc->getFailures()->post(std::move(message));
    // The result is ignored because the caller rolls back anyway; this passes the message to the
    // preprocessor and the handler before the rollback drops it.
    doc->getFailures()->process(preprocessor);
    return true;
}

// A mistake of the caller, so it must reach the caller however deeply the change is nested.
class NoTransactionException : public InvalidOperationException {
public:
    using InvalidOperationException::InvalidOperationException;
    bool passesEntryPoints() const override { return true; }
};

}  // namespace

DocTransactions::DocTransactions(ADocument* doc) : m_doc(doc) {}
DocTransactions::~DocTransactions() = default;

// Shared by all documents of a thread, whereas m_numTouches counts for one document.
long& DocTransactions::changeCount() {
    static thread_local long s_count = 0;
    return s_count;
}

void DocTransactions::noteTouch() {
    ++changeCount();
    ++m_numTouches;
}

// ---- Beginning and ending ----------------------------------------------------------------------------------------

int DocTransactions::begin(const AString& name) {
    const MemoryReserve reserve;
    Open& transaction = m_open.emplace_back();
    transaction.isFirst = !std::exchange(m_hadTransaction, true);
    transaction.name = name;
    // Higher than the stamp of any element touched so far, so a nested transaction records an
    // element again even if the outer one already has.
    transaction.stamp = ++m_lastStamp;
    transaction.stateBefore = m_state;
    transaction.numCallbacks = m_doc->getAfterExecutionQueue().getNumPosted();
    transaction.lastFailure = m_doc->getFailures()->getLastKey();
    transaction.idsToDelete = m_doc->getIdsToDelete();
    if (getDepth() == 1 && m_numTrials == 0)  // trials can't be undone, and opening old documents creates thousands
        m_doc->getRegenDependencyIndex().beginChange();
    // The index of the new transaction in m_open, which commit() and rollBack() expect as their
    // depth: 0 for the outermost one.
    return getDepth() - 1;
}

Err DocTransactions::commit(int depth, IFailuresPreprocessor* preprocessor) {
    // Nested transactions that were left open are rolled back, not joined.
    while (getDepth() > depth + 1)
        rollBackLast(nullptr);
    CommitRounds rounds(m_doc, preprocessor);
    try {
        // A nested transaction creates no undo step. Its changes move to the outer one and are
        // checked for bad numbers when that is committed.
        if (depth > 0) {
            rounds.execInner();
            endInner();
            return Err_Success;
        }
        // The order matters: with a bad number, the rounds don't run at all.
        if (refuseBadNumbers(m_doc, m_open.back().items, preprocessor) || !rounds.exec()) {
            rollBackLast(nullptr);
            return Err_Failure;
        }
    } catch (...) {
        if (depth > 0)  // the outer one reports the step
            m_open[depth].lastFailure = m_doc->getFailures()->getLastKey();
        rollBack(depth, preprocessor);
        throw;
    }
    // Outside the try block, since from here on the transaction is removed from m_open and can't
    // be rolled back by depth.
    finishCommit();
    checkKeptData(m_doc);
    return Err_Success;
}

void DocTransactions::rollBack(int depth, IFailuresPreprocessor* preprocessor) {
    // Goes from the innermost transaction outwards, as later changes must be undone first. The
    // transaction at this depth is included, so 0 closes all of them.
    while (getDepth() > depth)
        rollBackLast(preprocessor);
}

int DocTransactions::beginTrial() {
    // Counted before begin(), which skips beginChange() for trials. The count also makes
    // isRecording() true while the document loads, without which the trial couldn't be undone.
    ++m_numTrials;
    return begin(AString());
}

// Ends a trial by undoing it, but returns its items. Exchanging has left the undone changes in
// them, as it does for a redo step.
UndoItemList::Items DocTransactions::takeBack(int depth) {
    const MemoryReserve reserve;
    // Joined rather than rolled back, so that the returned items include the changes of nested
    // transactions.
    while (getDepth() > depth + 1)
        endInner();
    const bool wasFirst = m_open.back().isFirst;
    m_open.back().driven.clear();  // they started after the recorded changes
    UndoItemList::Items items = std::move(m_open.back().items);
    undoItems(items);
    // The items have been moved out, so this has no element changes left to undo. It resets the
    // rest: failures, waiting steps, callbacks and the state number.
    rollBackLast(nullptr);
    --m_numTrials;
    // If the trial was the first transaction, the document may again be changed without one; see
    // checkMayWrite().
    m_hadTransaction = !wasFirst;
    return items;
}

// Requires an outer transaction, so depth must be above 0. A trial that ends this way must still
// be subtracted from m_numTrials by the caller.
void DocTransactions::joinOuter(int depth) {
    while (getDepth() > depth + 1)
        rollBackLast(nullptr);
    endInner();
}

// Success keeps the changes, while any other result or an exception undoes them. `changed` is
// filled if there is no outer transaction; otherwise the outer one holds the items and reports
// them itself.
Err DocTransactions::tryOrRollBack(const std::function<Err()>& work, kvo::Set<ElementId>* changed) {
    const bool hadTransaction = m_hadTransaction;
    const int depth = beginTrial();
    const auto end = [&](bool isDone) {
        if (!isDone)
            rollBack(depth, nullptr);
        else if (depth > 0)
            joinOuter(depth);
        else {
            if (changed)
                for (ElementId id : getElementIds(m_open.back().items))
                    changed->insert(id);
            // Drops the items without making an undo step, so the changes stay in the document and
            // can't be undone.
            m_open.clear();
        }
        --m_numTrials;
        m_hadTransaction = hadTransaction;
    };
    try {
        const Err result = work();
        end(result == Err_Success);
        return result;
    } catch (...) {
        end(false);
        throw;
    }
}

Err DocTransactions::commitDriven() {
    if (!isOpen())
        return Err_Success;  // while a document loads, they are independent
    // The list is emptied before the first commit. If one fails, those after it are destroyed
    // uncommitted, which rolls them back.
    for (const auto& driven : std::exchange(m_open.back().driven, {}))
        if (const Err result = driven->commit())
            return result;
    return Err_Success;
}

std::unique_ptr<DrivenTransaction> DocTransactions::takeDriven(const ADocument* contentDoc) {
    for (Open& transaction : m_open)
        for (auto& driven : transaction.driven)
            if (driven->getContentDocument() == contentDoc) {
                std::unique_ptr<DrivenTransaction> taken = std::move(driven);
                // Removes the slot left empty by the move. Changing the vector inside the loop is
                // possible because the method returns at once.
                std::erase(transaction.driven, nullptr);
                return taken;
            }
    return nullptr;
}

void DocTransactions::adoptDriven(std::unique_ptr<DrivenTransaction> driven) {
    // Without an open transaction, the argument is destroyed and thereby rolled back.
    if (isOpen())
        m_open.back().driven.push_back(std::move(driven));
}

// Moves the changes of a nested transaction to the outer one. If several nested ones have changed an element, only its
// first state is kept.
void DocTransactions::endInner() {
    const MemoryReserve reserve;
    Open inner = std::move(m_open.back());
    m_open.pop_back();
    Open& outer = m_open.back();
    // Evaluated after the inner transaction was removed, so the limit is the outer one's stamp or
    // that of the last noteSettled(). Items of elements which the outer one has already saved
    // since then are superfluous.
    const auto isNeedless = [since = getRecordedSince()](const auto& item) { return item->isNeedlessSince(since); };
    eraseItems(&inner, isNeedless);
    // Needs the sizes after erasing and before appending: with 10 outer items and 3 settled inner
    // ones, the first 13 are settled.
    if (inner.numSettled)
        outer.numSettled = outer.items.size() + *inner.numSettled;
    append(outer.items, inner.items);
    std::move(inner.driven.begin(), inner.driven.end(), std::back_inserter(outer.driven));
    noteMadeConsistent(inner.madeConsistent);
}

void DocTransactions::rollBackLast(IFailuresPreprocessor* preprocessor) {
    const MemoryReserve reserve;
    // The outermost transaction passes 0, so that no failure counts as belonging to an outer one.
    m_doc->getFailures()->dropForRollBack(preprocessor, getDepth() == 1 ? 0 : m_open.back().lastFailure);
    m_open.back().driven.clear();  // their destructors roll back
    Open transaction = std::move(m_open.back());
    // Removed before the rest is reset, because rollBackWaiting() uses isOpen() to find out
    // whether an outer transaction remains.
    m_open.pop_back();
    undoItems(transaction.items);
    rollBackWaiting(transaction);
    // Undoing has also reverted what was made consistent here, so it must be done again. Elements
    // that were added in this transaction no longer exist and are skipped.
    for (const ElementId id : transaction.madeConsistent)
        if (m_doc->getElement(id))
            m_doc->needsMakeConsistent(id);
    m_doc->setIdsToDelete(std::move(transaction.idsToDelete));
    m_doc->getAfterExecutionQueue().rollBackTo(transaction.numCallbacks, transaction.stamp);
    m_state = transaction.stateBefore;
}

void DocTransactions::finishCommit() {
    const MemoryReserve reserve;
    Open transaction = std::move(m_open.back());
    m_open.pop_back();
    // The cached lists refer to states owned by the items, which now leave the open transaction.
    m_former = m_latest = {};
    m_doc->getRegenStepRepository()->clearFinishedSteps();
    m_doc->getAfterExecutionQueue().clearFinished();
    m_doc->getFailures()->finish();
    // A transaction without changes adds no undo step and keeps the redo steps.
    if (transaction.items.empty())
        return;

    m_doc->getHistory()->elementsChanged(getElementIds(transaction.items));
    const std::vector<int> others = m_doc->getRegenDependencyIndex().endChange();
    // The binary search relies on endChange() returning its ids in ascending order.
    for (const auto& item : transaction.items)
        if (const UndoElement* element = item->getUndoElement();
            element && !std::binary_search(others.begin(), others.end(), element->getElementId().getInt()))
            item->keepsDependencies();
    // Redo steps can only be applied to the state they were undone from, which the new changes
    // have replaced.
    releaseLater(m_redo.begin(), m_redo.end());
    m_redo.clear();
    // A commit with 10 items frees up to 28 old ones. The constant part lets small commits make
    // progress too.
    releaseSome(2 * transaction.items.size() + 8);
    std::size_t memory = 0;
    // Must be added up before the items are moved into the step.
    for (const auto& item : transaction.items)
        memory += item->estimateMemory();
    addUndoStep({transaction.name, std::move(transaction.items), transaction.stateBefore, memory});
    trimHistory();
}

// Together with takeUndoStep(), keeps m_undoMemory equal to the sum over m_undo.
void DocTransactions::addUndoStep(Step step) {
    m_undoMemory += step.memory;
    m_undo.push_back(std::move(step));
}

// The caller must make sure that there is a step.
DocTransactions::Step DocTransactions::takeUndoStep() {
    Step step = std::move(m_undo.back());
    m_undo.pop_back();
    m_undoMemory -= step.memory;
    return step;
}

void DocTransactions::trimHistory() {
    if (m_numHistoryHolds > 0)
        return;
    auto kept = m_undo.begin();
    // Drops the oldest steps until the rest fits, but keeps the latest one whatever its size. With
    // a limit of 100 and steps of 60, 50 and 40, the first is dropped and 90 remains.
    for (; m_undoMemory > m_maxHistoryMemory && m_undo.end() - kept > 1; ++kept)
        m_undoMemory -= kept->memory;
    releaseLater(m_undo.begin(), kept);
    m_undo.erase(m_undo.begin(), kept);
}

// Freeing a large change takes as long as making it. So each later change frees a part: more than it records itself, so
// that nothing accumulates.
void DocTransactions::releaseLater(Steps::iterator begin, Steps::iterator end) {
    for (; begin != end; ++begin)
        if (!begin->items.empty())
            m_released.push_back(std::move(begin->items));
}

void DocTransactions::releaseSome(std::size_t number) {
    for (; number > 0 && !m_released.empty(); --number) {
        m_released.back().pop_back();
        if (m_released.back().empty())
            m_released.pop_back();
    }
}

void DocTransactions::releaseHistory() {
    --m_numHistoryHolds;
    trimHistory();
}

FormerElements DocTransactions::getFormerElements() {
    // Searches from the innermost transaction outwards for the last settled place and lists what
    // was recorded after it. If there is none, or m_listsLatest is off, the list starts with the
    // outermost transaction's first item.
    for (int depth = m_listsLatest ? getDepth() : 0; depth-- > 0;)
        if (m_open[depth].numSettled)
            return list(&m_latest, {depth, *m_open[depth].numSettled});
    return list(&m_former, {});
}

// After a rollback, new elements are also recorded before their first regeneration. This state doesn't count.
FormerElements DocTransactions::getFirstStates() {
    auto states = std::make_shared<FormerElements::Map>();
    kvo::Set<ElementId> incomplete;
    for (const Open& transaction : m_open)
        for (const auto& item : transaction.items) {
            const UndoElement* recorded = item->getUndoElement();
            const Element* state = recorded ? recorded->getElement() : nullptr;
            // An item without a state records that the element was added. It is remembered until a
            // state with a shared GRep turns up.
            if (recorded && !state)
                incomplete.insert(recorded->getElementId());
            if (!state)
                continue;
            // Removes the earlier state so that addState() accepts this one. The id is then no
            // longer incomplete, so later states don't replace it again.
            if (state->getSharedGRep() && incomplete.erase(recorded->getElementId()))
                states->erase(recorded->getElementId());
            addState(states.get(), *recorded);
        }
    return FormerElements(states);
}

void DocTransactions::addState(FormerElements::Map* states, const UndoElement& recorded) const {
    // Doesn't overwrite an existing entry, so the earliest recorded state wins. That state isn't
    // in the document, so it is given its id and document here.
    const auto [state, isFirst] = states->emplace(recorded.getElementId(), recorded.getElement());
    if (Element* element = isFirst ? recorded.getElement() : nullptr) {
        element->m_id = state->first;
        element->m_document = m_doc;
    }
}

// Elements that change after this are recorded again.
void DocTransactions::noteSettled() {
    m_open.back().numSettled = m_open.back().items.size();
    // A new stamp exceeds those of all elements touched before, which is what makes
    // getRecordedSince() demand another recording.
    m_settledStamp = ++m_lastStamp;
}

// While a transaction is open, items are only appended.
FormerElements DocTransactions::list(Listed* listed, const Place& start) {
    Place& end = listed->end;
    // The cached list can be extended if it has the same start and the transaction where it ended
    // is still the same and hasn't lost items. Otherwise it is rebuilt.
    if (listed->start != start || listed->stamp != getStamp(end.depth) ||
        (isOpen() && m_open[end.depth].items.size() < end.numItems))
        *listed = {start};
    const bool isAnyNew = isOpen() && (end.depth + 1 < getDepth() || end.numItems < m_open[end.depth].items.size());
    // Lists returned earlier share this map and must not change, so additions go to a copy.
    if (isAnyNew && listed->elements.use_count() > 1)  // the map is in use
        listed->elements = std::make_shared<FormerElements::Map>(*listed->elements);
    while (isAnyNew) {
        const Open& transaction = m_open[end.depth];
        listed->stamp = transaction.stamp;
        for (; end.numItems < transaction.items.size(); ++end.numItems)
            if (const UndoElement* recorded = transaction.items[end.numItems]->getUndoElement())
                addState(listed->elements.get(), *recorded);
        if (end.depth + 1 == getDepth())
            break;
        // Continues with the next nested transaction. With 4 and 2 items and a start at item 3 of
        // the outer one, this adds one item, then two, and ends at depth 1 after 2 items.
        end = {end.depth + 1, 0};
    }
    return FormerElements(listed->elements);
}

// ---- Undo and redo -----------------------------------------------------------------------------------------------

bool DocTransactions::undo() {
    if (m_undo.empty() || isOpen())
        return false;
    const MemoryReserve reserve;
    Step step = takeUndoStep();
    undoItems(step.items);
    // The step now holds the state number to return to. If it was 4 before the step and 7 after
    // it, undo sets 4 and stores 7, and redo swaps them back.
    std::swap(step.stateBefore, m_state);
    m_redo.push_back(std::move(step));
    checkKeptData(m_doc);
    return true;
}

bool DocTransactions::redo() {
    if (m_redo.empty() || isOpen())
        return false;
    const MemoryReserve reserve;
    Step step = std::move(m_redo.back());
    m_redo.pop_back();
    redoItems(step.items);
    std::swap(step.stateBefore, m_state);
    addUndoStep(std::move(step));
    checkKeptData(m_doc);
    return true;
}

void DocTransactions::joinUndoSteps(int first, const AString& name) {
    // An index out of range is ignored. For the last step, only the name changes.
    if (first < 0 || first >= getNumUndoSteps())
        return;
    Step& joined = m_undo[first];
    for (size_t i = first + 1; i < m_undo.size(); ++i) {
        // Appending in order lets one backwards pass undo all the steps. The first step's
        // stateBefore remains valid for the joined one, and m_undoMemory stays the same because
        // the memory only moves between steps.
        append(joined.items, m_undo[i].items);
        joined.memory += m_undo[i].memory;
    }
    joined.name = name;
    m_undo.resize(first + 1);
}

void DocTransactions::clearHistory() {
    m_undo.clear();
    m_undoMemory = 0;
    m_redo.clear();
    // Frees everything at once, including what was waiting to be released gradually.
    m_released.clear();
}

void DocTransactions::dropRedoStep() {
    if (!m_redo.empty())
        m_redo.pop_back();
}

// Leaves the document as it is and gives the caller the items. There must be an undo step.
UndoItemList::Items DocTransactions::takeLastStep() { return std::move(takeUndoStep().items); }

void DocTransactions::undoItems(UndoItemList::Items& items) {
    // While this is set, nothing is recorded, and checkMayWrite() accepts changes without an open
    // transaction, as undo() needs.
    m_isExchanging = true;
    exchangeBackwards(items, m_doc);
    ++m_numTouches;
    m_isExchanging = false;
}

void DocTransactions::redoItems(UndoItemList::Items& items) {
    m_isExchanging = true;
    exchangeForwards(items, m_doc);
    ++m_numTouches;
    m_isExchanging = false;
}

// ---- Recording ---------------------------------------------------------------------------------------------------

bool DocTransactions::isRecording() const {
    // Changes made while loading aren't recorded, except in trials, which must be able to undo
    // them.
    return isOpen() && !m_isExchanging && (m_numTrials > 0 || !m_doc->isLoading());
}

void DocTransactions::noteMadeConsistent(const kvo::Set<ElementId>& ids) {
    // The outermost transaction doesn't collect these ids. In endInner() the inner one is already
    // gone, so the depth is that of the outer one.
    if (getDepth() > 1)
        m_open.back().madeConsistent.insert(ids.begin(), ids.end());
}

void DocTransactions::record(std::unique_ptr<UndoItem> item) {
    m_open.back().items.push_back(std::move(item));
    noteChange();
}

bool DocTransactions::preTouch(Element* element) {
    // A copy outside the document is rejected without being counted as a touch.
    if (!isRecorded(*element))
        return m_doc->getElement(element->getId()) == element && preTouchAgain(element);
    noteTouch();
    if (isRecording() && !element->isTransient())
        noteChange();
    return true;
}

// Elements with this stamp or a later one have already been recorded.
long DocTransactions::getRecordedSince() const { return std::max(m_open.back().stamp, m_settledStamp); }

// True in most cases. Copies outside the document are never recorded.
bool DocTransactions::isRecorded(const Element& element) const {
    // Three reasons lead to the slow path: the element isn't saved since the last stamp, it isn't
    // in the current list of changed elements, or some element is untouchable, which
    // preTouchAgain() must check.
    return isOpen() && element.m_preTouchStamp >= getRecordedSince() &&
           element.m_listedAt == ChangedElements::getNumTaken() && m_untouchable.empty();
}

bool DocTransactions::preTouchAgain(Element* element) {
    if (!element->isTransient())
        checkMayWrite();
    if (std::count(m_untouchable.begin(), m_untouchable.end(), element->getId()))
        return A_WARNED(
            false, AString::format("Element %d was changed while other code relied on it", element->getId().getInt()));
    noteTouch();
    // Lists the element once until the changed elements are taken; the number then differs and it
    // is listed again.
    if (element->m_listedAt != ChangedElements::getNumTaken()) {
        m_doc->onElementChanged(element->getId());
        element->m_listedAt = ChangedElements::getNumTaken();
    }
    // If a transaction has stamp 5 and noteSettled() draws 6, an element stamped 5 is saved again
    // and stamped 6. Further touches then pass isRecorded().
    if (isOpen() && element->m_preTouchStamp < getRecordedSince()) {
        if (isRecording() && !element->isTransient()) {
            const GeomRebuild::FormerGraphics former(*element);
            record(makeElementChangedItem(m_doc, *element, element->m_preTouchStamp));
        }
        element->m_preTouchStamp = m_lastStamp;  // only now, because recording fails if memory runs out
    } else if (!element->isTransient() && (isOpen() ? isRecording() : !m_doc->isLoading())) {
        // No item is needed, because the element is already saved or no transaction is open, but
        // the document still counts as changed.
        noteChange();
    }
    return true;
}

void DocTransactions::checkMayWrite() const {
    // Changes without a transaction are accepted until the first one has begun.
    if (m_hadTransaction && !isOpen() && !m_isExchanging && !m_doc->isLoading())
        throw NoTransactionException(A_FUNCTION_ID, "The document can only be changed in a transaction.");
}

void DocTransactions::elementAdded(ElementId id) {
    const MemoryReserve reserve;
    noteTouch();
    if (!isRecording() || m_doc->getElement(id)->isTransient())
        return;
    // Later changes in this transaction need no item of their own, since undoing the addition
    // removes the element altogether.
    m_doc->getElement(id)->m_preTouchStamp = m_lastStamp;
    record(makeElementPresenceItem(m_doc, id, nullptr));
}

void DocTransactions::elementRemoved(ElementId id, Owner<Element> element) {
    const MemoryReserve reserve;
    noteTouch();
    if (isRecording() && !element->isTransient())
        record(makeElementPresenceItem(m_doc, id, std::move(element)));
    else
        destroyElement(std::move(element));
}

void DocTransactions::elementReplaced(ElementId id, Owner<Element> previous) {
    const MemoryReserve reserve;
    noteTouch();
    if (isRecording())
        record(makeElementReplacedItem(m_doc, id, std::move(previous)));
    else
        destroyElement(std::move(previous));
}

// A rollback must not remove the element, so delete everything recorded about it.
void DocTransactions::elementMadeTransient(ElementId id) {
    for (Open& transaction : m_open)
        eraseItems(&transaction, [id](const std::unique_ptr<UndoItem>& item) {
            const UndoElement* element = item->getUndoElement();
            return element && element->getElementId() == id;
        });
    // These lists may still contain states whose items were just erased, and their item counts no
    // longer match.
    m_former = m_latest = {};
}

void DocTransactions::elementMadePermanent(ElementId id) {
    elementAdded(id);
    // rollBackWaiting() noted this id when the element was transient and its steps were dropped. A
    // permanent element needs them again.
    if (m_withoutSteps.erase(id))
        addDetermStepsToRegen(m_doc->getElement(id), m_doc, nullptr);
}

void DocTransactions::releaseUntouchable(ElementId id) {
    // Removes one entry, because an id may be held several times and stays untouchable until the
    // last hold is released.
    const auto held = std::find(m_untouchable.begin(), m_untouchable.end(), id);
    if (held != m_untouchable.end())
        m_untouchable.erase(held);
}

void DocTransactions::aboutToChangeAppInfo(int infoType) {
    noteTouch();
    if (!isRecording())
        return;
    // The state before the first change is enough for a rollback, so each type is saved once per
    // transaction. A nested transaction has its own set and saves it again.
    if (m_open.back().savedAppInfos.insert(infoType).second)
        record(makeAppInfoItem(m_doc, infoType));
    else
        noteChange();
}

void DocTransactions::aboutToChangeWarnings() {
    if (!isRecording())
        return;
    if (!std::exchange(m_open.back().areWarningsSaved, true))
        record(makeWarningsItem(m_doc));
    else
        noteChange();
}

void DocTransactions::aboutToChangeOwnerFamily() {
    if (isRecording())
        record(makeOwnerFamilyItem(m_doc));
}

bool DocTransactions::finishLoading(bool isModified) {
    CommitRounds rounds(m_doc, nullptr);
    const bool isDone = !rounds.isAnythingWaiting() || rounds.exec();
    m_doc->getFailures()->finish();
    // For a modified document the two numbers must differ: at state 12, 11 is stored as saved.
    m_savedState = isModified ? m_state - 1 : m_state;
    return isDone;
}

void DocTransactions::contentDocumentChanged(ADocument* contentDoc, UndoItemList::Items items) {
    // Wraps all changes of the content document in one item, so they are undone along with this
    // document's changes.
    if (isRecording() && !items.empty())
        record(makeContentDocumentItem(contentDoc, std::move(items)));
}

// ---- Steps and touches waiting for regeneration ------------------------------------------------------------------

void DocTransactions::rollBackWaiting(const Open& transaction) {
    RegenStepRepository* repository = m_doc->getRegenStepRepository();
    for (ElementId id : repository->rollBackTo(transaction.stamp)) {
        // Remembered for elementMadePermanent(), which adds the steps again.
        if (m_doc->getElement(id)->isTransient())
            m_withoutSteps.insert(id);
    }
    if (!isOpen())
        repository->clearFinishedSteps();
}
