// Changes of a document happen in transactions. A commit regenerates, deletes what was to go, runs the callbacks posted
// meanwhile and shows the failures; a transaction that ends without commit, or whose failures forbid it, leaves the
// document as it was. Each committed transaction, or group of them, is one step of undo.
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

// Where in the sources a transaction was opened.
struct TransactionIdentity {
    const char* source = "";
    int line = 0;
    const char* text = "";
};

struct BeginUndoTransactionOptions {
    BeginUndoTransactionOptions() = default;
    BeginUndoTransactionOptions(int value) : value(value) {}  // stored; every value means the same
    int value = 0;
};

class EndUndoTransactionOptions {
public:
    explicit EndUndoTransactionOptions(bool flag = false) : m_flag(flag) {}
    bool getFlag() const { return m_flag; }
    void setFlag(bool flag) { m_flag = flag; }
    // Asked first about the transaction's failures.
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
    ~Transaction();  // rolls back what was not committed
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;

    // Err_Success when the changes are made; otherwise all is as it was, and the reason says why. A second commit
    // returns Err_Failure and changes nothing, and so does that of a transaction whose outer one has ended.
    Err commit(AString* reason = nullptr);
    int commitDeprecated();  // 2 when the changes are made, else 1
    void rollBack();
    bool isOpen() const { return m_depth >= 0; }

private:
    bool end(AString* reason);  // false when the outer one has ended it

    ADocument* m_doc;
    int m_depth;  // of the transaction in its document; -1 once it has ended
    long m_stamp;
};

// Joins the transactions in its scope to one step of undo. Ended without commit, it takes them all back.
class TransactionGroup {
public:
    TransactionGroup(const TransactionIdentity& identity, ADocument* doc, const AString& name = AString(),
                     bool flag = false);
    ~TransactionGroup();
    TransactionGroup(const TransactionGroup&) = delete;
    TransactionGroup& operator=(const TransactionGroup&) = delete;

    Err commit();
    void rollBack();

private:
    ADocument* m_doc;
    int m_start;  // number of undo steps when the group began; -1 once it has ended
    AString m_name;
};
