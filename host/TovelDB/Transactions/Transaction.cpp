/*
 * Scoped objects around the transactions of a document: what isn't committed is rolled back by the
 * destructor. Each object marks itself as ended with -1, which makes later calls harmless. A
 * Transaction covers one level, a TransactionGroup turns several finished transactions into one
 * undo step, and a DrivenTransaction changes a content document on behalf of a project and hands
 * the resulting undo step to it.
 */
#include "TovelDB/Transactions/Transaction.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/ErrText.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/DrivenTransaction.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"

#define A_SOURCE "TovelDB\\Transaction"

// ---- Options -----------------------------------------------------------------------------------------------------

void EndUndoTransactionOptions::setFailuresPreprocessor(Owner<IFailuresPreprocessor> preprocessor) {
    m_preprocessor.reset(preprocessor.release());
}

IFailuresPreprocessor* EndUndoTransactionOptions::getFailuresPreprocessor() const { return m_preprocessor.get(); }

// ---- Transaction -------------------------------------------------------------------------------------------------

static int beginTransaction(ADocument* doc, const AString& name) {
    // Comes before begin, so that whatever this settles doesn't belong to the new transaction.
    EarlierCalls::settleForTrials(doc);
    return doc->getTransactions().begin(name);
}

// The stamp is looked up with m_depth, so m_depth must be declared before m_stamp. Without a
// document the depth is -1, as for a transaction that has ended.
Transaction::Transaction(const TransactionIdentity&, ADocument* doc, const AString& name,
                         const BeginUndoTransactionOptions&)
    : m_doc(doc),
      m_depth(doc ? beginTransaction(doc, name) : -1),
      m_stamp(doc ? doc->getTransactions().getStamp(m_depth) : 0) {}

Transaction::Transaction(const TransactionIdentity& identity, ADocument* doc, const ResourceId& name,
                         const BeginUndoTransactionOptions& options)
    : Transaction(identity, doc, AString::loadStr(name), options) {}

Transaction::~Transaction() { rollBack(); }

// If the transaction was ended from outside, another one may now be open at the same depth.
bool Transaction::end(AString* reason) {
    // Suppose this transaction got stamp 5 at depth 0, was ended by other code, and a new one at
    // depth 0 has stamp 6. The depth alone would make this object end the new one; the stamps
    // differ, so it lets go instead.
    if (m_doc->getTransactions().getStamp(m_depth) == m_stamp)
        return true;
    // Also keeps the destructor from warning a second time.
    m_depth = -1;
    const AString text = AString::loadStr(ResourceId("IDS_TRANSACTION_OUTLIVED", 60220));
    A_WARN(text);
    if (reason)
        *reason = text;
    return false;
}

Err Transaction::commit(AString* reason) {
    // isOpen is asked first, because end uses the document and needs a valid depth.
    if (!isOpen() || !end(reason))
        return Err_Failure;
    DocFailures& failures = *m_doc->getFailures();
    // Makes sure that a refusal read below comes from this commit and not from an earlier one.
    failures.clearRefusal();
    // The depth is reset before commit runs, so the object counts as ended whatever the result,
    // and the destructor doesn't roll back after a failed commit.
    const Err result =
        m_doc->getTransactions().commit(std::exchange(m_depth, -1), m_endOptions.getFailuresPreprocessor());
    // Prefers the specific refusal, and falls back to the general text of the error code.
    if (result != Err_Success && reason)
        *reason = failures.getRefusal().isEmpty() ? AString(getErrText(result)) : failures.getRefusal();
    return result;
}

int Transaction::commitDeprecated() { return commit() == Err_Success ? 2 : 1; }

void Transaction::rollBack() {
    if (isOpen() && end(nullptr))
        m_doc->getTransactions().rollBack(std::exchange(m_depth, -1), m_endOptions.getFailuresPreprocessor());
}

// ---- Groups ------------------------------------------------------------------------------------------------------

TransactionGroup::TransactionGroup(const TransactionIdentity&, ADocument* doc, const AString& name, bool)
    : m_doc(doc), m_start(doc ? doc->getTransactions().getNumUndoSteps() : -1), m_name(name) {
    // Each hold needs one release. Both commit and rollBack return early once m_start is -1, so
    // only the first of them releases it.
    if (doc)
        doc->getTransactions().holdHistory();
}

TransactionGroup::~TransactionGroup() { rollBack(); }

Err TransactionGroup::commit() {
    if (m_start < 0)
        return Err_Failure;
    m_doc->getTransactions().joinUndoSteps(std::exchange(m_start, -1), m_name);
    m_doc->getTransactions().releaseHistory();
    return Err_Success;
}

void TransactionGroup::rollBack() {
    if (m_start < 0)
        return;
    DocTransactions& transactions = m_doc->getTransactions();
    // With 3 undo steps at the start and 5 now, this undoes twice. Each undone step is also
    // removed from redo, so that it can't be brought back. If undo fails, the loop ends instead of
    // running forever.
    while (transactions.getNumUndoSteps() > m_start && transactions.undo())
        transactions.dropRedoStep();
    m_start = -1;
    transactions.releaseHistory();
}

// ---- Transactions of content documents ---------------------------------------------------------------------------

DrivenTransaction::DrivenTransaction(ADocument* project, bool) : m_project(project) {}
DrivenTransaction::~DrivenTransaction() { rollBack(); }

Err DrivenTransaction::start(ADocument* contentDoc, const AString& name, const TransactionIdentity& identity,
                             const BeginUndoTransactionOptions& options) {
    // Starting again while a transaction is running is refused, because replacing it would roll it
    // back.
    if (isStarted() || !contentDoc)
        return Err_Failure;
    m_contentDoc = contentDoc;
    m_transaction = std::make_unique<Transaction>(identity, contentDoc, name, options);
    contentDoc->getRegenStepRepository()->startCollectingTouchedAtoms();
    return Err_Success;
}

Err DrivenTransaction::commit() {
    if (!isStarted())
        return Err_Failure;
    DocTransactions& content = m_contentDoc->getTransactions();
    // Compared after the commit to see whether it added a step. Without this, a commit that
    // changed nothing would hand an older step to the project.
    const int numStepsBefore = content.getNumUndoSteps();
    content.holdHistory();
    m_transaction->setEndOptions(m_endOptions);
    // Collecting stops before the commit, so the atoms are those touched by the work itself. They
    // are noted only if the commit succeeds.
    const Owner<CollectedAtoms> touched = m_contentDoc->getRegenStepRepository()->stopCollectingTouchedAtoms();
    const Err result = m_transaction->commit();
    // The transaction has already ended by now, so destroying it rolls nothing back.
    m_transaction = nullptr;
    if (result == Err_Success && touched)
        m_contentDoc->getContentTable()->noteTouchedAtoms(m_contentDoc->getGUID(), touched->markedAtoms());
    // The changes are undone with the project from now on.
    const bool isCarried = m_project && m_project != m_contentDoc && m_project->getTransactions().isRecording();
    // The step is taken out of the content document's history, so that it exists in one place
    // only. It stays there if there is no project, the project is the content document itself, or
    // the project isn't recording.
    if (isCarried && content.getNumUndoSteps() > numStepsBefore)
        m_project->getTransactions().contentDocumentChanged(m_contentDoc, content.takeLastStep());
    content.releaseHistory();
    return result;
}

// Destroying the inner transaction rolls it back if it is still open.
void DrivenTransaction::rollBack() { m_transaction = nullptr; }

void DrivenTransaction::startIfNeeded(ADocument* project, ADocument* contentDoc, const AString& name) {
    // Needed only while the project has an open transaction that the new one can follow. If the
    // content document already has one open, that one covers the changes.
    if (!contentDoc || contentDoc->getTransactions().isOpen() || !project->getTransactions().isOpen() ||
        project->isLoading())
        return;  // while a project loads, its content documents need no transaction
    auto driven = std::make_unique<DrivenTransaction>(project);
    // The result can be ignored: the object is new and the document isn't null, so neither reason
    // for refusing applies.
    driven->start(contentDoc, name);
    // The project's transactions own the object from here on, so it outlives this call instead of
    // being rolled back at its end.
    project->getTransactions().adoptDriven(std::move(driven));
}
