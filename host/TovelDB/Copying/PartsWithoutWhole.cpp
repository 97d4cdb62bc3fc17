/*
 * Separates parts from the other elements, works out what copying the others brings along, and
 * keeps the parts that have no super component in that set.
 */
#include "TovelDB/Copying/PartsWithoutWhole.h"

#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Pasting/ElementCutting.h"

kvo::Set<ElementId> findPartsWithoutWhole(const ADocument& doc, const Arr<ElementId>& ids) {
    kvo::Set<ElementId> parts;
    Arr<ElementId> others;
    // Missing elements end up in `others`, where withCopyChildren drops them. So `parts` holds
    // only existing elements, which the dereference below relies on.
    for (const ElementId id : ids)
        if (const Element* element = doc.getElement(id); element && isPart(*element))
            parts.insert(id);
        else
            others.push_back(id);
    // Without parts, the costlier search for everything that is copied can be skipped.
    if (parts.empty())
        return parts;
    kvo::Set<ElementId> copied = withCopyChildren(doc, others);
    addHostedElements(doc, &copied);
    std::erase_if(parts, [&](ElementId id) {
        return isAnySuperComponent(*doc.getElement(id),
                                   [&](const Element& whole) { return copied.contains(whole.getId()); });
    });
    return parts;
}

bool refusePartsWithoutWhole(ADocument* doc, const Arr<ElementId>& ids) {
    const kvo::Set<ElementId> parts = findPartsWithoutWhole(*doc, ids);
    refusePartsAlone(doc, parts);
    return !parts.empty();
}
