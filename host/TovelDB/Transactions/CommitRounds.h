// What a commit does before the changes are final: rounds of making consistent, regenerating, deleting, running
// callbacks and judging failures, until nothing is left to do.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Transactions/FormerElements.h"

class ADocument;
class Element;
class IFailuresPreprocessor;

class CommitRounds {
public:
    CommitRounds(ADocument* doc, IFailuresPreprocessor* preprocessor) : m_doc(doc), m_preprocessor(preprocessor) {}

    bool exec();  // false: the transaction must be rolled back
    // Of a transaction within another: callbacks, failures and steps that one of them kept from running are left to the
    // outer one.
    void execInner();
    bool isAnythingWaiting() const;

    static FormerElements getFormerElements(const ADocument& doc);

private:
    enum class Next { AnotherRound, Stands, RollBack };

    bool bringUpToDate(Err* result);
    bool finishWithoutCallbacks();
    void makeConsistent();
    Err regenerate();
    void deleteDeferred();
    Next judgeFailures();

    ADocument* m_doc;
    IFailuresPreprocessor* m_preprocessor;
    int m_numRounds = 0;
    kvo::Set<Atom> m_stoppedBy;  // steps whose results ended a round early
};

// An element as it was before the change, also when nobody has changed it. Null for what is new.
const Element* findFormer(const FormerElements& former, const ADocument& doc, ElementId id);
template <class T>
const T* findFormer(const FormerElements& former, const ADocument& doc, ElementId id) {
    return asKindOf<const T>(findFormer(former, doc, id));
}
