// The callbacks waiting for the commit of a document's transaction, in the order of posting.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <unordered_map>
#include <vector>

class ADocument;

class AfterExecutionQueue {
public:
    explicit AfterExecutionQueue(ADocument* doc) : m_doc(doc) {}

    void post(Owner<AfterExecutionCallback> callback, Owner<FailureMessage> failure);
    long getNumPosted() const { return m_numPosted; }
    bool isEmpty() const { return m_waiting.empty(); }
    // Whether this callback replaces a waiting one, whichever step posted that one.
    bool isAnyReplacedBy(const AfterExecutionCallback& callback) const;
    // Whether a question with such a default answer is waiting for the end of the transaction.
    bool isAsked(const kvo::Closure1<const FailureResolution&, bool>& isAnswer) const;

    // Runs the waiting callbacks. Those posted meanwhile wait for the next call.
    void run();
    // Runs those that the next call of the transaction relies on. False if there were none.
    bool runBeforeNextCall();
    bool isAnyForNextCall() const { return m_isAnyForNextCall; }
    // Called after failure processing; runs the default answers to unanswered questions. True if there were any.
    bool runUnresolved();

    // Call this after a transaction was rolled back. Drops the callbacks that it posted, and restores earlier ones that
    // ran or were replaced during it. `numPosted` is the number posted before it, and `transaction` its stamp.
    void rollBackTo(long numPosted, long transaction);
    // Call this before that with every message that the rollback drops: the callback that has failed may run again.
    void returnFailure(int key, Owner<FailureMessage> failure);
    void clearFinished() { m_finished.clear(), m_replaced.clear(); }  // call this when nothing can be rolled back
    AString getWaitingNames() const;
    void clear();

private:
    struct Posted {
        long number;                             // sequence number
        Owner<AfterExecutionCallback> callback;  // null if it was replaced
        Owner<FailureMessage> failure;           // posted if the callback returns an error
        int failureKey = 0;                      // once it has been posted
    };
    struct Finished {
        Posted posted;
        long until;  // the last transaction started by then
    };
    struct Question {
        long number;
        Owner<AfterExecutionCallback> answer;
        int failureKey;
    };
    struct PostedByStep {
        long run;  // the run of the step
        long number;
    };
    struct Replaced {
        Atom step;
        PostedByStep posted;
        Owner<AfterExecutionCallback> callback;
        long until;  // the last transaction started by then
    };

    void replaceEarlier(const AfterExecutionCallback& callback);
    Owner<AfterExecutionCallback>* findPosted(long number);
    void dropFrom(long numPosted);
    Err call(const Posted& posted);
    bool runTogether(std::vector<Posted>& waiting);
    void runEach(std::vector<Posted> waiting);
    Err run(Posted& posted);
    Err ended(Posted& posted, Err result);
    bool isAboutGoneElements(const FailureMessage& failure) const;

    ADocument* m_doc;
    std::vector<Posted> m_waiting;
    std::vector<Finished> m_finished;  // during nested transactions
    std::vector<Replaced> m_replaced;  // likewise
    std::vector<Question> m_questions;
    std::unordered_map<Atom, std::vector<PostedByStep>> m_bySteps;
    long m_numPosted = 0;
    bool m_isAnyForNextCall = false;
};
