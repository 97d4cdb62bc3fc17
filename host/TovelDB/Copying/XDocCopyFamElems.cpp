#include "TovelDB/Copying/XDocCopyFamElems.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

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

// Each copy enters the given family, or without one the counterpart of its own. Copied families may list members that had
// counterparts before: those go on belonging to whom they belonged to.
void enterFamilies(const ADocument& source, const std::vector<ElementId>& ids, const IdMap& references,
                   ADocument* destination, ElementId familyId) {
    for (ElementId id : ids) {
        const Element& original = *source.getElement(id);
        const ElementId copyId = references.at(id);
        const auto* originalFamily = source.getElementAs<FamilyBase>(original.getFamilyId());
        const bool wasMember = originalFamily && originalFamily->containsElementId(id);
        const ElementId ownFamilyId = familyId.isValid() ? familyId : destination->getElement(copyId)->getFamilyId();
        auto* family = destination->getElementAs<FamilyBase>(ownFamilyId);
        if (family && (wasMember || familyId.isValid()) && !family->containsElementId(copyId))
            enterLikeOriginal(original, copyId, family);
    }
    for (ElementId id : ids)
        if (auto* family = destination->getElementAs<FamilyBase>(references.at(id)))
            dropForeignMembers(family);
}

// Makes copies that name elements of the destination only.
struct Copier {
    ADocument* source;
    ADocument* destination;
    const IdMap& known;  // counterparts that were there before
    const kvo::Set<ElementId>* leftBehind;
    IdMap references;        // the same, and the copies
    Arr<ElementId> changed;  // copies that name something else than their originals do

    bool isGone(ElementId id) const {
        if (id.getInt() < 0)
            return false;
        const ElementId* counterpart = kvo::find(references, id);
        return !counterpart || !counterpart->isValid() || (leftBehind && leftBehind->count(id));
    }

    // Detached. What stays behind is forgotten while it can still be read.
    Owner<Element> makeCopy(ElementId id) {
        Owner<Element> copy = source->copyElement(id);
        const ElementId familyId = copy->getFamilyId();  // says nothing about the shape
        bool isAnythingGone = false, isAnythingOther = false;
        invalidateElementIds(copy.get(), Element::s_GetARunTimeClass(), [&](ElementId other) {
            isAnythingGone = isAnythingGone || isGone(other);
            isAnythingOther = isAnythingOther || (other != familyId && (isGone(other) || known.count(other)));
            return false;
        });
        if (isAnythingOther)
            changed.append(references.at(id));
        if (isAnythingGone) {
            const DetachedCopyScope detached(source);
            UpdateForDeletionArgs args;
            const kvo::Closure1<ElementId, bool> isLost = [this](ElementId other) { return isGone(other); };
            copy->updateForDeletion(&args, isLost, source);
        }
        ElementIdRemapperStrictOptions options;
        options.setDbgString("__XDocCopyFamElems__");
        remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), references, options);
        remapDocumentPointers(copy.get(), Element::s_GetARunTimeClass(), source, destination);
        return copy;
    }
};

}  // namespace

Err XDocCopyFamElems::go(const ADocument* constSource, const kvo::Set<ElementId>& ids, ElementId familyId,
                         kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                         const kvo::Set<ElementId>* leftBehind) {
    if (!constSource || !destination || !map)
        return Err_InvalidInput;
    auto* source = const_cast<ADocument*>(constSource);
    const std::vector<ElementId> toCopy = collectToCopy(*source, ids, *map, withParents, leftBehind);
    const ElementId base = destination->reserveSequentialIds(static_cast<int>(toCopy.size()));
    Copier copier{source, destination, *map, leftBehind, *map, {}};
    IdMap& references = copier.references;
    for (size_t i = 0; i < toCopy.size(); ++i)
        references.emplace_hint(references.end(), toCopy[i], ElementId(base.getInt() + static_cast<int>(i)));
    // What names the family that it comes from, names the new one afterwards.
    const bool isFamilyMapped = familyId.isValid() && source->getOwnerFamilyId().isValid() &&
                                references.emplace(source->getOwnerFamilyId(), familyId).second;

    OwnerArr<Element> copies;
    for (ElementId id : toCopy) {
        copies.append(copier.makeCopy(id));
        if (familyId.isValid())
            copies.back()->setFamilyId(ElementId());
    }
    Arr<Element*> elements;
    for (int i = 0; i < copies.size(); ++i)
        elements.append(copies.release(i).release());
    destination->addElements(elements, base, nullptr);
    enterFamilies(*source, toCopy, references, destination, familyId);
    if (!destination->isLoading())
        for (ElementId id : copier.changed)
            addDetermStepsToRegen(destination->getElement(id), destination, nullptr);
    if (isFamilyMapped)
        references.erase(source->getOwnerFamilyId());
    *map = std::move(references);
    return Err_Success;
}
