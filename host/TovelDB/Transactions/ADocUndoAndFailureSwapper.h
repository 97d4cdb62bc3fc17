// A trial within a transaction: undo and failures are set aside, and when the scope ends everything done in it is
// rolled back.
//
// With an empty list, the list then holds what was done; given to another swapper, it is done again at the start of
// that scope. A filled list comes back as it was.
#pragma once

#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/UndoItemList.h"

#include <memory>

class ADocument;
class IFailuresPreprocessor;
class RegenStepRepositorySwapper;

class ADocUndoAndFailureSwapper {
public:
    explicit ADocUndoAndFailureSwapper(ADocument* doc, UndoItemList* list = nullptr);
    ~ADocUndoAndFailureSwapper();
    ADocUndoAndFailureSwapper(const ADocUndoAndFailureSwapper&) = delete;
    ADocUndoAndFailureSwapper& operator=(const ADocUndoAndFailureSwapper&) = delete;

    // Judges the failures met since the last call; true when they forbid to go on. A preprocessor that resolved some
    // gets false: the caller regenerates and asks again.
    bool hasSubTransactionError(IFailuresPreprocessor* preprocessor);

private:
    ADocument* m_doc;
    UndoItemList* m_list;
    bool m_wasFilled;
    std::unique_ptr<DocFailures::SetAside> m_failures;
    std::unique_ptr<RegenStepRepositorySwapper> m_ownSteps;  // the run of a step does not notice what it tries
    int m_depth;
};
