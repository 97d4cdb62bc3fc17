// A transaction in a content document on behalf of its project. It is committed separately, but undone, redone and
// rolled back together with the project's. While the project is being loaded, it is independent.
#pragma once

#include "TovelDB/Transactions/Transaction.h"

#include <memory>

class DrivenTransaction : public TransactionObject {
public:
    explicit DrivenTransaction(ADocument* project, bool = false);
    ~DrivenTransaction();  // rolls back unless committed
    DrivenTransaction(const DrivenTransaction&) = delete;
    DrivenTransaction& operator=(const DrivenTransaction&) = delete;

    Err start(ADocument* contentDoc, const AString& name, const TransactionIdentity& identity = {},
              const BeginUndoTransactionOptions& options = {});
    bool isStarted() const { return m_transaction != nullptr; }
    ADocument* getContentDocument() const { return m_contentDoc; }
    Err commit();
    void rollBack();

    // Starts a transaction in the content document unless one is open. It will end together with the project's
    // transaction.
    static void startIfNeeded(ADocument* project, ADocument* contentDoc, const AString& name);

private:
    ADocument* m_project;
    ADocument* m_contentDoc = nullptr;
    std::unique_ptr<Transaction> m_transaction;
};
