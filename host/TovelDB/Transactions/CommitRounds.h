// What a commit does before the changes stand: rounds of making consistent, regenerating, deleting, running callbacks
// and judging failures, until nothing is left to do.
#pragma once

#include "Ostrel/Err.h"

class ADocument;
class IFailuresPreprocessor;

class CommitRounds {
public:
    CommitRounds(ADocument* doc, IFailuresPreprocessor* preprocessor) : m_doc(doc), m_preprocessor(preprocessor) {}

    bool exec();      // false: the transaction must be rolled back
    // Of a transaction within another: callbacks, failures and steps that one of them kept from running are left to the
    // outer one.
    void execInner();
    bool isAnythingWaiting() const;

private:
    enum class Next { AnotherRound, Stands, RollBack };

    void makeConsistent();
    Err regenerate();
    void deleteDeferred();
    Next judgeFailures();
    void dropCallbacks();

    ADocument* m_doc;
    IFailuresPreprocessor* m_preprocessor;
};
