// The callbacks that wait for the commit of a document's transaction, in the order in which they were posted.
#pragma once

#include "Ostrel/AString.h"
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
    // Whether one waits that this one makes needless, whoever posted it.
    bool isAnyReplacedBy(const AfterExecutionCallback& callback) const;

    // Runs what waits now; callbacks posted meanwhile wait for the next call.
    void run();
    // After failure processing: wrappers whose question nobody answered. True when one ran.
    bool runUnanswered();

    void dropFrom(long numPosted);  // those of a transaction that is rolled back
    AString getWaitingNames() const;
    void clear();

private:
    struct Posted {
        long number;                             // of posting
        Owner<AfterExecutionCallback> callback;  // null once another one has replaced it
        Owner<FailureMessage> failure;           // posted if the callback does not return 0
    };
    struct Question {
        long number;
        Owner<AfterExecutionCallback> answer;
        int failureKey;
    };
    struct PostedByStep {
        long run;  // which of its runs
        long number;
    };

    void replaceEarlier(const AfterExecutionCallback& callback);
    Owner<AfterExecutionCallback>* findPosted(long number);
    bool runTogether(std::vector<Posted>& waiting);
    Err run(Posted& posted);
    Err ended(Posted& posted, Err result);
    bool isAboutGoneElements(const FailureMessage& failure) const;

    ADocument* m_doc;
    std::vector<Posted> m_waiting;
    std::vector<Question> m_questions;
    std::unordered_map<Atom, std::vector<PostedByStep>> m_bySteps;
    long m_numPosted = 0;
};
