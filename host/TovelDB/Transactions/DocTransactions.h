// Transactions, undo and redo of a document. A change is recorded as an item that can swap the old state with the
// current one (UndoItemList.h). The same items are used for rollback, undo and redo.
//
// Callers should use Transaction, DrivenTransaction and ADocUndoAndFailureSwapper.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Transactions/FormerElements.h"
#include "TovelDB/Transactions/UndoItemList.h"

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

class ADocument;
class DrivenTransaction;
class Element;
class IFailuresPreprocessor;

class DocTransactions {
public:
    explicit DocTransactions(ADocument* doc);
    ~DocTransactions();

    // ---- Transactions, which can be nested -----------------------------------------------------------------------
    int begin(const AString& name);  // returns its depth, starting at 0
    // Err_Success if the changes were made; otherwise everything is rolled back. Transactions still open within it are
    // rolled back first.
    Err commit(int depth, IFailuresPreprocessor* preprocessor);
    void rollBack(int depth, IFailuresPreprocessor* preprocessor);
    // Rolls back unless `work` returns Err_Success. Doesn't regenerate. Also works while the document is being loaded;
    // `changed` then receives the ids of the changed elements.
    Err tryOrRollBack(const std::function<Err()>& work, kvo::Set<ElementId>* changed = nullptr);
    bool isOpen() const { return !m_open.empty(); }
    int getDepth() const { return static_cast<int>(m_open.size()); }
    // Identifies the transaction at this depth; 0 if there is none.
    long getStamp(int depth) const { return depth < getDepth() ? m_open[depth].stamp : 0; }
    void joinOuter(int depth);  // ends a nested transaction and moves its changes to the outer one
    Err commitDriven();         // Err_Success if the changes to all content documents were made
    bool hasDriven() const { return isOpen() && !m_open.back().driven.empty(); }
    // Removes and returns the content document's driven transaction, in whichever open transaction it started. Null if
    // there is none.
    std::unique_ptr<DrivenTransaction> takeDriven(const ADocument* contentDoc);
    // For changes that are undone at the end of a scope, even during loading. takeBack returns them, so that they can
    // be repeated.
    int beginTrial();
    UndoItemList::Items takeBack(int depth);
    // The driven transaction will end together with this document's transaction.
    void adoptDriven(std::unique_ptr<DrivenTransaction> driven);

    // ---- Undo ---------------------------------------------------------------------------------------------------
    bool undo();  // false if there is nothing to undo or a transaction is open
    bool redo();
    int getNumUndoSteps() const { return static_cast<int>(m_undo.size()); }
    int getNumRedoSteps() const { return static_cast<int>(m_redo.size()); }
    void joinUndoSteps(int first, const AString& name);  // merges all steps from this one on
    void clearHistory();
    // Removes the oldest steps if the history needs more memory than this, but never the last one. Steps of an open
    // group are kept, because they must be undone together.
    void setMaxHistoryMemory(std::size_t bytes) { m_maxHistoryMemory = bytes; }
    void holdHistory() { ++m_numHistoryHolds; }
    void releaseHistory();
    void dropRedoStep();
    UndoItemList::Items takeLastStep();  // for a change that is undone with another document's

    bool isRecording() const;  // whether a transaction is open and its changes are recorded
    // For a regeneration within the transaction. If it is rolled back, these elements have to be made consistent again.
    void noteMadeConsistent(const kvo::Set<ElementId>& ids);

    // ---- Recording ----------------------------------------------------------------------------------------------
    // Saves the element before its first change in a transaction. Throws if writing isn't allowed.
    bool preTouch(Element* element);
    // Blocks changes to the element until it has been released as many times.
    void holdUntouchable(ElementId id) { m_untouchable.push_back(id); }
    void releaseUntouchable(ElementId id);
    // Throws InvalidOperationException if no transaction is open, except in a new document before its first
    // transaction.
    void checkMayWrite() const;
    void elementAdded(ElementId id);
    void elementRemoved(ElementId id, Owner<Element> element);
    void elementReplaced(ElementId id, Owner<Element> previous);
    void elementMadeTransient(ElementId id);  // its addition can no longer be undone
    void elementMadePermanent(ElementId id);  // it counts as newly added
    void aboutToChangeAppInfo(int infoType);
    void aboutToChangeWarnings();
    void aboutToChangeOwnerFamily();
    void changedByUndoOfProject() { noteChange(); }
    void contentDocumentChanged(ADocument* contentDoc, UndoItemList::Items items);
    // Records any other change, described by the item. Only valid while recording.
    void record(std::unique_ptr<UndoItem> item);
    // Completes opening a document: processes everything that is waiting, in rounds like a commit, but without undo.
    // False if something couldn't be completed.
    bool finishLoading(bool isModified);

    // Changes with every real change to the document, and is restored by a rollback.
    long getState() const { return m_state; }
    bool isModified() const { return m_state != m_savedState; }
    void setSaved() { m_savedState = m_state; }
    void setOpened() { m_hadTransaction = true; }  // it came from a file, so changes need transactions
    // The number of pre-touches and touches in all documents on this thread. If it hasn't changed during a step, the
    // step did nothing.
    static long& changeCount();
    void noteTouch();
    long getNumTouches() const { return m_numTouches; }  // for this document, on all threads

    // Stamps identify the transaction in which a step or touch started waiting for regeneration.
    long getLastStamp() const { return m_lastStamp; }
    long getInnermostStamp() const { return isOpen() ? m_open.back().stamp : 0; }

    FormerElements getFormerElements();  // before all open transactions
    // The same, but with new elements that later calls have changed, in the state before these changes.
    FormerElements getFirstStates();
    void noteSettled();  // call this when everything has adapted to the changes so far
    long getSettledStamp() const { return m_settledStamp; }
    // Limits getFormerElements to changes made since then.
    class LatestChanges {
    public:
        explicit LatestChanges(DocTransactions* transactions)
            : m_transactions(transactions), m_before(std::exchange(transactions->m_listsLatest, true)) {}
        ~LatestChanges() { m_transactions->m_listsLatest = m_before; }
        LatestChanges(const LatestChanges&) = delete;
        LatestChanges& operator=(const LatestChanges&) = delete;

    private:
        DocTransactions* m_transactions;
        bool m_before;
    };

private:
    struct Open {
        AString name;
        UndoItemList::Items items;
        long stamp;  // elements with this stamp or a later one have already been recorded
        long stateBefore;
        bool isFirst;                 // the first transaction of the document
        long numCallbacks;            // number posted before
        int lastFailure;              // key of the last one before
        kvo::Set<int> savedAppInfos;  // types with a saved image
        bool areWarningsSaved = false;
        std::vector<std::unique_ptr<DrivenTransaction>> driven;
        kvo::Set<ElementId> idsToDelete;        // requested before
        kvo::Set<ElementId> madeConsistent;     // only for nested transactions
        std::optional<std::size_t> numSettled;  // the number of items at the last noteSettled
    };
    struct Step {
        AString name;
        UndoItemList::Items items;
        long stateBefore;
        std::size_t memory;
    };
    // A position among the items of the open transactions.
    struct Place {
        int depth = 0;
        std::size_t numItems = 0;
        bool operator==(const Place&) const = default;
    };
    // The cached result of getFormerElements, and the range that it covers.
    struct Listed {
        Place start, end = start;
        std::shared_ptr<FormerElements::Map> elements = std::make_shared<FormerElements::Map>();
        long stamp = 0;
    };
    using Steps = std::deque<Step>;  // new steps are added at the end, old ones removed from the front

    void addUndoStep(Step step);
    Step takeUndoStep();
    void trimHistory();
    void releaseLater(Steps::iterator begin, Steps::iterator end);
    void releaseSome(std::size_t number);
    void noteChange() { m_state = ++m_lastState; }
    long getRecordedSince() const;
    bool isRecorded(const Element& element) const;
    FormerElements list(Listed* listed, const Place& start);
    // Only the first state of an element counts. The document lets it look up its type, host and level.
    void addState(FormerElements::Map* states, const UndoElement& recorded) const;
    bool preTouchAgain(Element* element);
    void undoItems(UndoItemList::Items& items);
    void redoItems(UndoItemList::Items& items);
    void rollBackWaiting(const Open& transaction);
    void endInner();
    void rollBackLast(IFailuresPreprocessor* preprocessor);
    void finishCommit();

    ADocument* m_doc;
    std::vector<Open> m_open;
    Listed m_former, m_latest;
    bool m_listsLatest = false;
    long m_settledStamp = 0;
    Steps m_undo;
    Steps m_redo;
    std::size_t m_undoMemory = 0;                 // of all undo steps
    std::vector<UndoItemList::Items> m_released;  // of deleted steps, to be freed gradually
    std::size_t m_maxHistoryMemory = 256u << 20;
    int m_numHistoryHolds = 0;
    std::vector<ElementId> m_untouchable;
    kvo::Set<ElementId> m_withoutSteps;  // transient elements whose pending steps were dropped by a rollback
    long m_lastStamp = 0;
    long m_numTouches = 0;
    long m_state = 0;
    long m_lastState = 0;
    long m_savedState = 0;
    bool m_hadTransaction = false;
    bool m_isExchanging = false;
    int m_numTrials = 0;  // number of open trials, which are recorded even during loading
};
