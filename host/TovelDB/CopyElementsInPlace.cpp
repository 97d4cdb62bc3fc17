#include "TovelDB/CopyElementsInPlace.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/DBView.h"
#include "TovelDB/DeletionParentsArgs.h"
#include "TovelDB/Element.h"
#include "TovelDB/ElementIdRemap.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/NamingHelper.h"
#include "TovelDB/PasteHelper.h"
#include "TovelDB/RegisterCopyRepair.h"

namespace {

// The elements, and what belongs to them.
kvo::Set<ElementId> collectToCopy(const ADocument& doc, const Arr<ElementId>& ids, const ElementCuttingOptions& cutting,
                                  const kvo::Set<ElementId>* extraIds) {
    kvo::Set<ElementId> toCopy;
    for (ElementId id : ids)
        if (doc.getElement(id))
            toCopy.insert(id);
    if (extraIds)
        for (ElementId id : *extraIds)
            if (doc.getElement(id))
                toCopy.insert(id);
    if (!cutting.withCopyChildren)
        return toCopy;
    DeletionParentsArgs args(true);
    for (std::vector<ElementId> toAsk(toCopy.begin(), toCopy.end()); !toAsk.empty();) {
        const ElementId id = toAsk.back();
        toAsk.pop_back();
        kvo::Set<ElementId> children;
        doc.getElement(id)->addCopyChildren(&args, &children, toCopy);
        for (ElementId child : children)
            if (doc.getElement(child) && toCopy.insert(child).second)
                toAsk.push_back(child);
    }
    return toCopy;
}

}  // namespace

Err copyElementsInPlace(ADocument* doc, const DBView* view, const Arr<ElementId>& ids, kvo::Map<ElementId, ElementId>* map,
                        const ElementCuttingOptions& cutting, const kvo::Set<ElementId>* extraIds,
                        const CopyElementsInPlaceOptions& options, const kvo::Map<ElementId, ElementId>* substitutions) {
    if (!doc)
        return Err_InvalidInput;
    const kvo::Set<ElementId> toCopy = collectToCopy(*doc, ids, cutting, extraIds);
    const ElementId base = doc->reserveSequentialIds(static_cast<int>(toCopy.size()));
    kvo::Map<ElementId, ElementId> copyOf;
    for (ElementId id : toCopy)
        copyOf.emplace(id, ElementId(base.getInt() + static_cast<int>(copyOf.size())));
    kvo::Map<ElementId, ElementId> references = copyOf;
    if (substitutions)
        references.insert(substitutions->begin(), substitutions->end());

    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        Owner<Element> copy = doc->copyElement(id);
        remapElementIds(copy.get(), references);
        if (view && copy->isElementViewSpecific())
            copy->setOwnerDBViewId(view->getId());
        copies.append(std::move(copy));
    }
    Arr<Element*> elements;
    for (int i = 0; i < copies.size(); ++i)
        elements.append(copies.release(i).release());
    doc->addElements(elements, base, nullptr);

    kvo::Set<ElementId> twins;
    for (const auto& [id, twin] : references)
        twins.insert(twin);
    for (const auto& [id, copyId] : copyOf) {
        Element* copy = doc->getElement(copyId);
        const ElementId familyId = copy->getFamilyId();
        if (FamilyBase* family = doc->getElementAs<FamilyBase>(familyId)) {
            copy->setFamilyId(ElementId());
            addNewElementToFamily(doc, family, copyId);
        }
        if (copy->getGroupId().isValid() && !twins.count(copy->getGroupId()))
            copy->setGroupId(ElementId());
        if (!options.keepNames && copy->getPasteHelper()->needsUniqueNameOnPaste(doc)) {
            AString name;
            copy->getName(&name);
            NamingHelper::createHelper(copy)->setNameUnique(doc, name);
        }
    }
    RegisterCopyRepair::callAll(doc, twins);
    if (map)
        map->insert(copyOf.begin(), copyOf.end());
    return Err_Success;
}
