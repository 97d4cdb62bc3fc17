/*
 * Copies in two passes: ids are reserved and the map from old to new ids is completed first, then
 * each copy is stripped of references without a counterpart, remapped and handed over. The map
 * must be complete before the first remap, because the copies may refer to each other in either
 * order. The caller's map is replaced at the very end, so an early return leaves it as it was.
 */
#include "TovelDB/XDocCopyFamElems.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/DeletionParentsArgs.h"
#include "TovelDB/Element.h"
#include "TovelDB/ElementIdRemap.h"
#include "TovelDB/FamilyBase.h"

#include <algorithm>

namespace {

// Lets the copy forget what neither comes along nor has a counterpart.
void forgetOthers(Element& copy, ADocument* source, const kvo::Map<ElementId, ElementId>& map) {
    // Negative ids, such as -1 for none, never count as gone, so they stay in the copy.
    const kvo::Closure1<ElementId, bool> isGone = [&](ElementId id) { return id.getInt() >= 0 && !map.count(id); };
    kvo::Set<ElementId> ids;
    collectElementIds(copy, &ids);
    if (std::none_of(ids.begin(), ids.end(), isGone))
        return;
    UpdateForDeletionArgs args;
    copy.updateForDeletion(&args, isGone, source);
}

}  // namespace

Err XDocCopyFamElems::go(const ADocument* source, const kvo::Set<ElementId>& ids, ElementId familyId,
                         kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool, const kvo::Set<ElementId>*) {
    if (!source || !destination || !map)
        return Err_InvalidInput;
    std::vector<ElementId> toCopy;
    for (ElementId id : ids)
        if (source->getElement(id) && !map->count(id))
            toCopy.push_back(id);
    // With a base of 500 and three originals, the copies get 500, 501 and 502.
    const ElementId base = destination->reserveSequentialIds(static_cast<int>(toCopy.size()));
    kvo::Map<ElementId, ElementId> newMap = *map;
    for (size_t i = 0; i < toCopy.size(); ++i)
        newMap[toCopy[i]] = ElementId(base.getInt() + static_cast<int>(i));
    // What names the family that it comes from, names the new one afterwards.
    kvo::Map<ElementId, ElementId> references = newMap;
    // Goes into `references` only, so the caller's map gets no entry for the family. An entry that
    // exists already wins, as emplace doesn't overwrite.
    if (familyId.isValid() && source->getOwnerFamilyId().isValid())
        references.emplace(source->getOwnerFamilyId(), familyId);

    ElementIdRemapperStrictOptions options;
    options.setDbgString("__XDocCopyFamElems__");
    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        Owner<Element> copy = source->copyElement(id);
        // Compares against ids of the source, so it has to run before the remap replaces them.
        forgetOthers(*copy, const_cast<ADocument*>(source), references);
        remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), references, options);
        remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, destination);
        copy->setFamilyId(ElementId());
        copies.append(std::move(copy));
    }
    Arr<Element*> elements;
    for (int i = 0; i < copies.size(); ++i)
        elements.append(copies.release(i).release());
    destination->addElements(elements, base, nullptr);
    if (FamilyBase* family = destination->getElementAs<FamilyBase>(familyId))
        for (size_t i = 0; i < toCopy.size(); ++i)
            addNewElementToFamily(destination, family, ElementId(base.getInt() + static_cast<int>(i)));
    *map = std::move(newMap);
    return Err_Success;
}
