// A trial within a transaction: sets undo and failures aside, and rolls back everything when the scope ends.
//
// If `list` is empty, it receives the changes. Pass it to another swapper to repeat them at the start of that scope; it
// is then unchanged afterwards.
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

    // Processes the failures since the last call; true if they prevent the work from continuing. If the preprocessor
    // has resolved some, returns false: regenerate and call this again.
    bool hasSubTransactionError(IFailuresPreprocessor* preprocessor);

private:
    ADocument* m_doc;
    UndoItemList* m_list;
    bool m_wasFilled;
    std::unique_ptr<DocFailures::SetAside> m_failures;
    std::unique_ptr<RegenStepRepositorySwapper> m_ownSteps;  // hides the trial from a running step's regeneration
    int m_depth;
};
