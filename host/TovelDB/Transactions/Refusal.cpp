/*
 * Carries error messages across a boundary that they wouldn't survive: the rollback of a trial, or
 * the end of a temporary document. Errors are taken out of their source and posted again as new
 * messages with the same definition and texts.
 */
#include "TovelDB/Transactions/Refusal.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <vector>

namespace {

// Keeps only existing elements. Resolutions are dropped, because they belong to the trial.
Owner<FailureMessage> repeat(const FailureMessage& message, const ADocument& doc) {
    Owner<FailureMessage> again(new FailureMessage(message.getFailureDefinitionId()));
    again->setMessageStringList(message.getMessageStrings());
    kvo::Set<ElementId> elements = message.getAllElements();
    // Elements created during the trial are gone after its rollback, so their ids must not be
    // shown.
    std::erase_if(elements, [&](ElementId id) { return !doc.getElement(id); });
    again->setRefsToShow(elements);
    again->setShouldIgnoreAtoms(true);
    return again;
}

}  // namespace

Err tryOrRefuse(ADocument* doc, const std::function<Err()>& work) {
    std::vector<Owner<FailureMessage>> reasons;
    // Marks where the trial begins, so that errors posted earlier stay where they are.
    const int lastFailure = doc->getFailures()->getLastKey();
    const Err result = doc->getTransactions().tryOrRollBack([&] {
        const Err refusal = work();
        // Has to happen inside the trial, because the rollback that follows a refusal drops its
        // messages.
        if (refusal)
            reasons = doc->getFailures()->takeErrors(lastFailure);
        return refusal;
    });
    for (const Owner<FailureMessage>& reason : reasons)
        doc->postFailure(repeat(*reason, *doc));
    return result;
}

void forwardErrors(ADocument* hidden, ADocument* doc) {
    for (const Owner<FailureMessage>& error : hidden->getFailures()->takeErrors(0)) {
        // Cleared before repeat, which would otherwise keep an id that happens to exist in the
        // other document too.
        error->setRefsToShow(kvo::Set<ElementId>());  // ids of the hidden document are meaningless here
        doc->postFailure(repeat(*error, *doc));
    }
}
