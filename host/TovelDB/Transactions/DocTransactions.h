// Transactions, undo and redo of one document. A change is recorded as an item that exchanges the old state with the
// present one (UndoItemList.h); the same items roll a transaction back, undo it and do it again.
//
// Transaction, DrivenTransaction and ADocUndoAndFailureSwapper are what callers use.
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

    // ---- Transactions; one opened within another is part of it ---------------------------------------------------
    int begin(const AString& name);  // returns its depth, counted from 0
    // Err_Success: the changes are made; otherwise everything is as it was. Open ones within it are rolled back first.
    Err commit(int depth, IFailuresPreprocessor* preprocessor);
    void rollBack(int depth, IFailuresPreprocessor* preprocessor);
    // Unless the work returns Err_Success, everything is as it was. Nothing is regenerated. It is recorded for that
    // even while the document loads, when there is nothing to undo later; then the ids of the elements that were
    // changed can be asked for.
    Err tryOrTakeBack(const std::function<Err()>& work, kvo::Set<ElementId>* changed = nullptr);
    bool isOpen() const { return !m_open.empty(); }
    int getDepth() const { return static_cast<int>(m_open.size()); }
    // Tells the transaction at a depth from others that were there before; 0 when there is none.
    long getStamp(int depth) const { return depth < getDepth() ? m_open[depth].stamp : 0; }
    void joinOuter(int depth);  // ends an inner one at once: its changes become the outer one's
    Err commitDriven();         // Err_Success when the changes of all content documents are made
    bool hasDriven() const { return isOpen() && !m_open.back().driven.empty(); }
    // The one that belongs to the content document, wherever in the open transactions it began. Null when there is
    // none.
    std::unique_ptr<DrivenTransaction> takeDriven(const ADocument* contentDoc);
    // Changes that are taken back at the end of a scope, also while the document loads. They are handed over, so that
    // they can be done again.
    int beginTrial();
    UndoItemList::Items takeBack(int depth);
    // Ends together with this document's transaction.
    void adoptDriven(std::unique_ptr<DrivenTransaction> driven);

    // ---- Undo ---------------------------------------------------------------------------------------------------
    bool undo();  // false when there is nothing to undo, or a transaction is open
    bool redo();
    int getNumUndoSteps() const { return static_cast<int>(m_undo.size()); }
    int getNumRedoSteps() const { return static_cast<int>(m_redo.size()); }
    void joinUndoSteps(int first, const AString& name);  // all from this one on become one
    void clearHistory();
    // The oldest steps go when all take more than this, in bytes; the last one stays. Within a group that is still open
    // none goes, or undo would leave half of it.
    void setMaxHistoryMemory(std::size_t bytes) { m_maxHistoryMemory = bytes; }
    void holdHistory() { ++m_numHistoryHolds; }
    void releaseHistory();
    void dropRedoStep();
    UndoItemList::Items takeLastStep();  // another document's undo carries it from now on

    bool isRecording() const;  // a transaction is open and changes in it can be undone

    // ---- Recording ----------------------------------------------------------------------------------------------
    // Before the first change of an element in a transaction: keeps a copy. Throws where writing is not allowed.
    bool preTouch(Element* element);
    // Writing to the element is refused until it is released as often.
    void holdUntouchable(ElementId id) { m_untouchable.push_back(id); }
    void releaseUntouchable(ElementId id);
    // A new document may be written without a transaction until it has had its first one. Throws
    // InvalidOperationException.
    void checkMayWrite() const;
    void elementAdded(ElementId id);
    void elementRemoved(ElementId id, Owner<Element> element);
    void elementReplaced(ElementId id, Owner<Element> previous);
    void elementMadeTransient(ElementId id);  // its addition is no longer undone
    void elementMadePermanent(ElementId id);  // it counts as added now
    void aboutToChangeAppInfo(int infoType);
    void aboutToChangeWarnings();
    void aboutToChangeOwnerFamily();
    void changedByUndoOfProject() { noteChange(); }
    void contentDocumentChanged(ADocument* contentDoc, UndoItemList::Items items);
    // Any other change, which the item knows how to exchange. Only while recording.
    void record(std::unique_ptr<UndoItem> item);
    // The end of opening a document: works off what waits, in rounds like a commit, but for good. False when a part of
    // it could not be done.
    bool finishLoading(bool isModified);

    // Changes whenever the document really changes, and comes back with a rollback.
    long getState() const { return m_state; }
    bool isModified() const { return m_state != m_savedState; }
    void setSaved() { m_savedState = m_state; }
    void setOpened() { m_hadTransaction = true; }  // from a file: it changes in transactions only
    // All pre-touches and touches in all documents so far, by this thread. A step during which it stays the same did
    // nothing.
    static long& changeCount();
    void noteTouch();
    long getNumTouches() const { return m_numTouches; }  // of this document, by whatever thread

    // What waits for regeneration carries the number of the transaction in which it began to wait.
    long getLastStamp() const { return m_lastStamp; }
    long getInnermostStamp() const { return isOpen() ? m_open.back().stamp : 0; }

    FormerElements getFormerElements();  // of all that are open
    void noteSettled();                  // all has followed the changes so far
    // In its scope only those that have changed since then are listed.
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
        long stamp;  // elements that carry it, or a later one, are recorded already
        long stateBefore;
        bool isFirst;                 // the document had none before
        long numCallbacks;            // posted before
        int lastFailure;              // posted before
        kvo::Set<int> savedAppInfos;  // types whose image is among the items
        bool areWarningsSaved = false;
        std::vector<std::unique_ptr<DrivenTransaction>> driven;
        kvo::Set<ElementId> idsToDelete;        // asked for before
        std::optional<std::size_t> numSettled;  // items that were there when all had followed them
    };
    struct Step {
        AString name;
        UndoItemList::Items items;
        long stateBefore;
        std::size_t memory;
    };
    // Among the items of the open transactions.
    struct Place {
        int depth = 0;
        std::size_t numItems = 0;
        bool operator==(const Place&) const = default;
    };
    // What has been listed for those who ask, and how far.
    struct Listed {
        Place start, end = start;
        std::shared_ptr<FormerElements::Map> elements = std::make_shared<FormerElements::Map>();
        long stamp = 0;
    };
    using Steps = std::deque<Step>;  // new ones come at the end, and old ones go at the front

    void addUndoStep(Step step);
    Step takeUndoStep();
    void trimHistory();
    void releaseLater(Steps::iterator begin, Steps::iterator end);
    void releaseSome(std::size_t number);
    void noteChange() { m_state = ++m_lastState; }
    long getRecordedSince() const;
    bool isRecorded(const Element& element) const;
    FormerElements list(Listed* listed, const Place& start);
    bool preTouchAnew(Element* element);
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
    std::size_t m_undoMemory = 0;                 // of all steps that can be undone
    std::vector<UndoItemList::Items> m_released;  // of steps that are forgotten
    std::size_t m_maxHistoryMemory = 256u << 20;
    int m_numHistoryHolds = 0;
    std::vector<ElementId> m_untouchable;
    kvo::Set<ElementId> m_withoutSteps;  // transient elements whose steps a rollback forgot before they ran
    long m_lastStamp = 0;
    long m_numTouches = 0;
    long m_state = 0;
    long m_lastState = 0;
    long m_savedState = 0;
    bool m_hadTransaction = false;
    bool m_isExchanging = false;
    int m_numTrials = 0;  // open ones; they record even while the document loads
};
