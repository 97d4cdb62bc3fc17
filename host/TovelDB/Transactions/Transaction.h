// All changes to a document are made in transactions. A commit regenerates, deletes what was marked for deletion, runs
// callbacks and displays failures. Without a commit, or if failures prevent it, all changes are rolled back. Each
// committed transaction or group is one undo step.
//
//     Transaction transaction({"Elem\\Door", __LINE__}, doc, "Flip door");
//     door->flip();
//     return transaction.commit();
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"

#include <memory>

class ADocument;
class IFailuresPreprocessor;

// The source location where a transaction was opened.
struct TransactionIdentity {
    const char* source = "";
    int line = 0;
    const char* text = "";
};

struct BeginUndoTransactionOptions {
    BeginUndoTransactionOptions() = default;
    BeginUndoTransactionOptions(int value) : value(value) {}  // has no effect
    int value = 0;
};

class EndUndoTransactionOptions {
public:
    explicit EndUndoTransactionOptions(bool flag = false) : m_flag(flag) {}
    bool getFlag() const { return m_flag; }
    void setFlag(bool flag) { m_flag = flag; }
    // Processes the transaction's failures first.
    void setFailuresPreprocessor(Owner<IFailuresPreprocessor> preprocessor);
    IFailuresPreprocessor* getFailuresPreprocessor() const;

private:
    bool m_flag;
    std::shared_ptr<IFailuresPreprocessor> m_preprocessor;
};

class TransactionObject {
public:
    void setEndOptions(const EndUndoTransactionOptions& options) { m_endOptions = options; }

protected:
    EndUndoTransactionOptions m_endOptions;
};

class Transaction : public TransactionObject {
public:
    Transaction(const TransactionIdentity& identity, ADocument* doc, const AString& name,
                const BeginUndoTransactionOptions& options = {});
    Transaction(const TransactionIdentity& identity, ADocument* doc, const ResourceId& name,
                const BeginUndoTransactionOptions& options = {});
    Transaction(const TransactionIdentity& identity, ADocument* doc, const char* name,
                const BeginUndoTransactionOptions& options = {})
        : Transaction(identity, doc, AString(name), options) {}
    ~Transaction();  // rolls back unless committed
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    // Err_Success if the changes were made; otherwise they were rolled back and `reason` explains why. Returns
    // Err_Failure without changes if the transaction was already committed or its outer transaction has ended.
    Err commit(AString* reason = nullptr);
    int commitDeprecated();  // 2 if the changes were made, otherwise 1
    void rollBack();
    bool isOpen() const { return m_depth >= 0; }

private:
    bool end(AString* reason);  // false if the outer transaction has already ended it

    ADocument* m_doc;
    int m_depth;  // depth in the document; -1 after it has ended
    long m_stamp;
};

// Combines the transactions in its scope into one undo step. Without a commit, undoes them all.
class TransactionGroup {
public:
    TransactionGroup(const TransactionIdentity& identity, ADocument* doc, const AString& name = AString(),
                     bool = false);
    ~TransactionGroup();
    TransactionGroup(const TransactionGroup&) = delete;
    TransactionGroup& operator=(const TransactionGroup&) = delete;

    Err commit();
    void rollBack();

private:
    ADocument* m_doc;
    int m_start;  // number of undo steps at the start; -1 after the group has ended
    AString m_name;
};
