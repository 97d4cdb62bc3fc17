// Compares data that a document keeps with the same data worked out from scratch, and warns about
// each element for which the two differ. The kept side is brought up to date first, so that only
// changes it failed to notice show up as differences. checkKeptData asks isKeptDataChecked, then
// compares the dependencies between elements, then the texts of their regeneration steps.
#define A_SOURCE "TovelDB\\KeptDataCheck"
#include "TovelDB/Transactions/KeptDataCheck.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"

#include <algorithm>

namespace {

DebugModes::DebugMode s_checksKeptData("CheckKeptData", DebugModeCategory::Behavior,
                                       "Recalculate cached data after each change, and compare.");

void warn(const ADocument& doc, ElementId id, const AString& problem) {
    A_WARN(AString::format("%s %d: %s", doc.getElement(id)->debugGetClassName(), id.getInt(), problem.c_str()));
}

void checkDependencies(const ADocument& doc) {
    const ElementDependencies& kept = *doc.getElementDependencies();
    kept.update();
    const ElementDependencies fresh(&doc);
    fresh.update();
    for (const ElementId id : doc.getAllElementIds())
        if (kept.getTotalChildren(id) != fresh.getTotalChildren(id) ||
            kept.getPartialChildren(id) != fresh.getPartialChildren(id) ||
            kept.getWeightedChildren(id) != fresh.getWeightedChildren(id))
            warn(doc, id, "other elements depend on it than were kept");
}

void checkSteps(ADocument* doc) {
    RegenDependencyIndex& kept = doc->getRegenDependencyIndex();
    kept.catchUp();
    const std::vector<int> unknown = kept.getChanged();  // can only be asked during a regeneration
    RegenDependencyIndex fresh(doc);
    for (const ElementId id : doc->getAllElementIds()) {
        // Elements whose changes the kept index still lists are left out, since its text for them
        // may rightly be old. The search needs these ids in ascending order.
        if (std::ranges::binary_search(unknown, id.getInt()))
            continue;
        // Goes into the fresh index only, because the kept one must stay as it is for the
        // comparison below.
        ElementSteps(*doc->getElement(id)).storeIn(fresh);
        const AString before = kept.getText(id), now = fresh.getText(id);
        if (before != now)
            warn(*doc, id, AString::format("its steps depend on %s, not on %s", now.c_str(), before.c_str()));
    }
}

}  // namespace

bool isKeptDataChecked(const ADocument* doc) {
    // A document with 500 elements is still checked, one with 501 isn't.
    constexpr size_t kMaxElements = 500;
    return s_checksKeptData && !doc->isLoading() && !doc->getOwnerFamilyBase() &&
           doc->getAllElementIds().size() <= kMaxElements;
}

void checkKeptData(ADocument* doc) {
    if (!isKeptDataChecked(doc))
        return;
    // Put back at the end, so that steps built for the comparison don't show in the count.
    const long count = ElementSteps::refreshCount();
    checkDependencies(*doc);
    checkSteps(doc);
    ElementSteps::refreshCount() = count;
}
