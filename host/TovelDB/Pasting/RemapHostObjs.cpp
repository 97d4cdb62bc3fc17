/*
 * Lists the copies that a paste is about to lose and posts them as a single warning.
 * computeDeletionReport has to run before the deletion, because it drops IDs whose elements no
 * longer exist; postDeletionWarning then passes the list on.
 */
#include "TovelDB/Pasting/RemapHostObjs.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Pasting/PastingFailures.h"
#include "TovelDB/Transactions/FailureMessage.h"

static const RegisterFailureDefinition kWithoutHost = defineFailure(
    PastingFailures::CopiesWithoutHost, FailureSeverity::Warning, {"String_Pasting_CopiesWithoutHost", 60601});

void RemapHostObjsContext::computeDeletionReport(ADocument* doc, const kvo::Set<ElementId>& dummies,
                                                 const Arr<ElementId>& failed, DeletionReport* report,
                                                 const void*) const {
    Arr<ElementId> going = failed;
    for (const ElementId id : dummies)
        going.push_back(id);
    doc->computeDeletionClosure(going, &report->ids, nullptr, false);
    report->ids.insert(failed.begin(), failed.end());
    // Placeholders start the search but aren't reported: a placeholder with one door that depends
    // on it gives two IDs, of which only the door's remains. Transient elements are left out in
    // the same way.
    std::erase_if(report->ids, [&](ElementId id) {
        const Element* element = doc->getElement(id);
        return !element || element->isPlaceholder() || element->isTransient();
    });
}

void RemapHostObjsContext::postDeletionWarning(ADocument* doc, const DeletionReport& report) const {
    if (report.ids.empty())
        return;
    Owner<FailureMessage> message(new FailureMessage(PastingFailures::CopiesWithoutHost, report.ids));
    message->setShouldIgnoreAtoms(true);  // the elements will be gone when the user reads it
    doc->postError(std::move(message));
}
