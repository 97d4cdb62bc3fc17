#include "TovelDB/Copying/XDocCopyFamElems.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"


namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// Ascending, as the copies are numbered.
std::vector<ElementId> collectToCopy(const ADocument& source, const kvo::Set<ElementId>& ids, const IdMap& map,
                                     bool withParents, const kvo::Set<ElementId>* leftBehind) {
    if (withParents) {
        DeletionParentsAdder adder(&source, true, true);
        adder.addParentToIgnore(source.getOwnerFamilyId());
        for (const auto& [from, to] : map)
            adder.addParentToIgnore(from);
        if (leftBehind)
            adder.addParentsToIgnore(*leftBehind);
        kvo::Set<ElementId> all = ids;
        for (ElementId id : ids)
            adder.add(id, &all, &all);
        return collectToCopy(source, all, map, false, leftBehind);
    }
    std::vector<ElementId> toCopy;
    for (ElementId id : ids)
        if (source.getElement(id) && !map.count(id))
            toCopy.push_back(id);
    return toCopy;
}

// A detached copy that names only elements of the destination. What stays behind is forgotten while it can still be read.
Owner<Element> copyFor(ADocument* destination, ADocument* source, ElementId id, const IdMap& references,
                       const kvo::Set<ElementId>* leftBehind) {
    Owner<Element> copy = source->copyElement(id);
    const kvo::Closure1<ElementId, bool> isGone = [&](ElementId other) {
        return other.getInt() >= 0 && (!references.count(other) || (leftBehind && leftBehind->count(other)));
    };
    bool isAnythingGone = false;
    invalidateElementIds(copy.get(), Element::s_GetARunTimeClass(), [&](ElementId other) {
        isAnythingGone = isAnythingGone || isGone(other);
        return false;
    });
    if (isAnythingGone) {
        UpdateForDeletionArgs args;
        copy->updateForDeletion(&args, isGone, source);
    }
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__XDocCopyFamElems__");
    remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), references, options);
    remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, destination);
    return copy;
}

}  // namespace

Err XDocCopyFamElems::go(const ADocument* constSource, const kvo::Set<ElementId>& ids, ElementId familyId,
                         kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                         const kvo::Set<ElementId>* leftBehind) {
    if (!constSource || !destination || !map)
        return Err_InvalidInput;
    auto* source = const_cast<ADocument*>(constSource);
    const std::vector<ElementId> toCopy = collectToCopy(*source, ids, *map, withParents, leftBehind);
    const ElementId base = destination->reserveSequentialIds(static_cast<int>(toCopy.size()));
    IdMap newMap = *map;
    for (size_t i = 0; i < toCopy.size(); ++i)
        newMap.emplace_hint(newMap.end(), toCopy[i], ElementId(base.getInt() + static_cast<int>(i)));
    // What names the family that it comes from, names the new one afterwards.
    const bool isFamilyMapped = familyId.isValid() && source->getOwnerFamilyId().isValid() &&
                                newMap.emplace(source->getOwnerFamilyId(), familyId).second;

    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        copies.append(copyFor(destination, source, id, newMap, leftBehind));
        if (familyId.isValid())
            copies.back()->setFamilyId(ElementId());
    }
    Arr<Element*> elements;
    for (int i = 0; i < copies.size(); ++i)
        elements.append(copies.release(i).release());
    destination->addElements(elements, base, nullptr);
    if (FamilyBase* family = destination->getElementAs<FamilyBase>(familyId))
        for (size_t i = 0; i < toCopy.size(); ++i)
            addNewElementToFamily(destination, family, ElementId(base.getInt() + static_cast<int>(i)));
    if (isFamilyMapped)
        newMap.erase(source->getOwnerFamilyId());
    *map = std::move(newMap);
    return Err_Success;
}
