// The work of a commit before the changes are final. Each round makes elements consistent, regenerates, deletes, runs
// callbacks and processes failures, until nothing is left to do.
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

    bool exec();  // false if the transaction must be rolled back
    // For nested transactions: leaves callbacks, failures and the steps blocked by them to the outer one.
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
    kvo::Set<Atom> m_stoppedBy;  // steps whose results have stopped a round
};

// An element as it was before the change, or the current one if it hasn't changed. Null for new elements.
const Element* findFormer(const FormerElements& former, const ADocument& doc, ElementId id);
template <class T>
const T* findFormer(const FormerElements& former, const ADocument& doc, ElementId id) {
    return asKindOf<const T>(findFormer(former, doc, id));
}
