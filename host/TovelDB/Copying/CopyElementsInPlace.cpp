#include "TovelDB/Copying/CopyElementsInPlace.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Views/DBView.h"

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

// Two families never write into one document.
void giveOwnDocument(ADocument* doc, FamilyBase* family) {
    ContentTable& table = *doc->getContentTable();
    const ADocument* contentDoc = table.getDocument(family->getFamilyDocument()->getGUID());
    const GUIDvalue guid = GUIDvalue::createNew();
    if (contentDoc)
        table.add(guid, ContentTable::copyDoc(contentDoc));
    family->getFamilyDocumentFW()->setGUID(guid);
}

// What a copy needs besides its fields: its place in its family, a document and a name of its own.
void settleCopy(ADocument* doc, ElementId copyId, const kvo::Set<ElementId>& twins,
                const CopyElementsInPlaceOptions& options) {
    Element* copy = doc->getElement(copyId);
    if (FamilyBase* family = doc->getElementAs<FamilyBase>(copy->getFamilyId())) {
        copy->setFamilyId(ElementId());
        addNewElementToFamily(doc, family, copyId);
    }
    if (auto* family = asKindOf<FamilyBase>(copy); family && family->getFamilyDocument())
        giveOwnDocument(doc, family);
    if (copy->getGroupId().isValid() && !twins.count(copy->getGroupId()))
        copy->setGroupId(ElementId());
    if (!options.keepNames && copy->getPasteHelper()->needsUniqueNameOnPaste(doc)) {
        AString name;
        copy->getName(&name);
        NamingHelper::createHelper(copy)->setNameUnique(doc, name);
    }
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
    kvo::Set<ElementId> originals;
    for (const auto& [id, twin] : references)
        originals.insert(id);

    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        Owner<Element> copy = doc->copyElement(id);
        RegisterCopyRepair::prepare(copy.get(), originals);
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
    try {
        for (const auto& [id, copyId] : copyOf)
            settleCopy(doc, copyId, twins, options);
        RegisterCopyRepair::callAll(doc, twins);
    } catch (...) {
        for (const auto& [id, copyId] : copyOf)
            doc->removeElement_(copyId);
        throw;
    }
    if (map)
        map->insert(copyOf.begin(), copyOf.end());
    return Err_Success;
}
