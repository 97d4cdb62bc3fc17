/*
 * Works in three passes over copies that are already in the document. The first notes each copy
 * that has an option while its copied host has none, the second hands the other copies that
 * qualify to the active option, and the third deletes noted ones whose host has since landed in a
 * different option. The first must finish before the second, which can change the very option of
 * the host that it tests.
 */
#include "TovelDB/Copying/CopiesInOptions.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"

void moveCopiesToActiveOption(ADocument* doc, const Arr<ElementId>& copies) {
    const DesignOptionMgr* options = DesignOptionMgr::get(doc);
    if (!options)
        return;
    const kvo::Set<ElementId> all(copies.begin(), copies.end());
    kvo::Map<ElementId, ElementId> hosts;  // of the elements that have their own option
    for (const ElementId id : copies) {
        const Element* copy = doc->getElement(id);
        const ElementId hostId = copy ? copy->getPartitionHelper()->getOwnerForOption() : ElementId();
        const Element* host = all.count(hostId) ? doc->getElement(hostId) : nullptr;
        if (host && copy->getDesignOptionId().isValid() && !host->getDesignOptionId().isValid())
            hosts[id] = hostId;
    }
    for (const ElementId id : copies)
        if (Element* copy = hosts.count(id) ? nullptr : doc->getElement(id);
            copy && (isPartOfBuilding(*copy) || copy->getGroupHelper()))
            options->takeIn(copy);
    kvo::Set<ElementId> lost;
    for (const auto& [id, hostId] : hosts)
        if (const ElementId option = doc->getElement(hostId)->getDesignOptionId();
            option.isValid() && option != doc->getElement(id)->getDesignOptionId())
            lost.insert(id);
    // Ids are gathered before anything is deleted, so the lookups in the loop above still find
    // every element.
    doc->deleteElementsAndChildren(lost);
}
