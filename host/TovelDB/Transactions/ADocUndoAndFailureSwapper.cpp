/*
 * The constructor sets failures aside, begins a trial and repeats the changes of a filled list;
 * the destructor takes the trial back and either restores that list or fills an empty one.
 */
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/UndoItems.h"

ADocUndoAndFailureSwapper::ADocUndoAndFailureSwapper(ADocument* doc, UndoItemList* list)
    : m_doc(doc), m_list(list), m_failures(std::make_unique<DocFailures::SetAside>(*doc->getFailures())) {
    DocTransactions& transactions = doc->getTransactions();
    // A list that was filled in another document counts as empty: it is cleared below and receives
    // the changes of this trial.
    m_wasFilled = list && !list->isEmpty() && list->m_document.get() == doc;
    if (doc->getRegenStepRepository()->isRegenerating())
        m_ownSteps = std::make_unique<RegenStepRepositorySwapper>(doc);
    m_depth = transactions.beginTrial();
    if (m_wasFilled)
        exchangeForwards(list->m_items, doc);
    else if (list)
        list->m_items.clear();
}

ADocUndoAndFailureSwapper::~ADocUndoAndFailureSwapper() {
    DocTransactions& transactions = m_doc->getTransactions();
    UndoItemList::Items items = transactions.takeBack(m_depth);
    if (m_wasFilled) {
        // The repeated changes came first in the trial, so they are undone last, after takeBack.
        exchangeBackwards(m_list->m_items, m_doc);
    } else if (m_list) {
        m_list->m_items = std::move(items);
        m_list->m_document = WeakPointer<ADocument>(m_doc);
        m_list->m_state = transactions.getState();
    }
}

bool ADocUndoAndFailureSwapper::hasSubTransactionError(IFailuresPreprocessor* preprocessor) {
    return m_doc->getFailures()->hasErrors(preprocessor);
}
