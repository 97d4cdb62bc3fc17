// Deletes leftover previews, and computes missing preview data of families.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Loading/FamilyCarryOver.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

#include <algorithm>

namespace {

bool showsChosenElements(const DBView& view) {
    const auto& filters = view.getDrawFilters();
    // One filter by element ids is enough. A view without filters gives false.
    return std::any_of(filters.begin(), filters.end(),
                       [](const DrawFilter* filter) { return asKindOf<const ElemIdDrawFilter>(filter); });
}

// Other elements in the host would be deleted with it.
bool holdsOnly(const ADocument& doc, ElementId hostId, const kvo::Set<ElementId>& ids) {
    const Arr<ElementId> held = ElemDepFunctions::getChildren(&doc, hostId);
    // Also true for a host without children, as all_of accepts an empty range.
    return std::all_of(held.begin(), held.end(), [&](ElementId id) { return ids.count(id) > 0; });
}

}  // namespace

static const Upgrade kLeftBehind("getRidOfGarbagePreviewElements", 501, [](ADocument& doc) {
    // The first set holds what will be deleted, the second only candidates that still have to pass
    // holdsOnly.
    kvo::Set<ElementId> left, hosts;
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->isPreview())
            left.insert(type->getId());
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        const FamilySymbol* type = instance->getComputedSymbol();
        if (!type || !type->isPreview())
            continue;
        left.insert(instance->getId());
        if (instance->getHostId().isValid())
            hosts.insert(instance->getHostId());
    }
    for (const DBView* view : getAll<DBView>(doc))
        if (showsChosenElements(*view))
            left.insert(view->getId());
    // Must wait until types, instances and views have all been entered, or a leftover not yet
    // listed would keep its host alive. Example: a host with children 7 and 8 stays if only 7 is
    // listed. Candidates are not in the list themselves yet, so a host is also kept if it holds
    // another candidate that isn't listed for a different reason.
    std::erase_if(hosts, [&](ElementId id) { return !holdsOnly(doc, id, left); });
    left.insert(hosts.begin(), hosts.end());
    if (!left.empty())
        doc.deleteElementsAndChildren(left);
});

// Families loaded by the current version already know their views. These are families with a separate document, and
// those loaded by another upgrade.
static void findPreviewViews(ADocument& doc) {
    for (FamilyBase* family : getAll<FamilyBase>(doc)) {
        // Either a separate document or stored view data is enough to skip the computation.
        const bool isKnown = family->getFamilyDocument() || !family->getDBViewInfoForPreview().empty();
        // The document's own family and in-place families are passed over, whether or not they
        // have view data.
        if (family->getId() != doc.getOwnerFamilyId() && !family->isInPlace() && !isKnown)
            computeAndSetDBViewInfoForPreview(family, family);
    }
}
static const Upgrade kViews("ComputeAndSetDBViewInfoForPreview", ReleaseVersion::Release7,
                            "DD063D70-C963-4066-9F38-5B1193F10585", findPreviewViews);
