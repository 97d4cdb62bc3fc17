// A transaction of a content document on behalf of its project: it commits like any other, and is then undone, redone
// and rolled back together with the project's. While the project loads it stands alone.
#pragma once

#include "TovelDB/Transactions/Transaction.h"

#include <memory>

class DrivenTransaction : public TransactionObject {
public:
    explicit DrivenTransaction(ADocument* project, bool flag = false);
    ~DrivenTransaction();  // rolls back what was not committed
    DrivenTransaction(const DrivenTransaction&) = delete;
    DrivenTransaction& operator=(const DrivenTransaction&) = delete;

    Err start(ADocument* contentDoc, const AString& name, const TransactionIdentity& identity = {},
              const BeginUndoTransactionOptions& options = {});
    bool isStarted() const { return m_transaction != nullptr; }
    ADocument* getContentDocument() const { return m_contentDoc; }
    Err commit();
    void rollBack();

    // Opens one in the content document if none is open there, and leaves it to the project's transaction to end it.
    static void startIfNeeded(ADocument* project, ADocument* contentDoc, const AString& name);

private:
    ADocument* m_project;
    ADocument* m_contentDoc = nullptr;
    std::unique_ptr<Transaction> m_transaction;
};
