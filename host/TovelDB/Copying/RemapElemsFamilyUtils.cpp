/*
 * Replaces ids inside families according to a map from old to new ids. Remapping a family rewrites
 * the elements in its contents first and then the family itself, with a map adjusted to protect
 * its member list. Swapping exchanges elements in the document pair by pair, and then uses the
 * same remapping to correct the references inside the given family.
 */
#include "TovelDB/Copying/RemapElemsFamilyUtils.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"

namespace {

void remapContents(ADocument* doc, FamilyBase* family, const RemapElemsFamilyUtils::IdMap& map) {
    // The loop runs over its own list of ids, so it doesn't depend on the contents while elements
    // change.
    const Arr<ElementId> ids = family->getContents().getIds();
    for (ElementId id : ids)
        if (Element* element = map.count(id) ? nullptr : doc->getElement(id))
            RemapElemsFamilyUtils::remapElemAndGRep(doc, element, map);
}

}  // namespace

void RemapElemsFamilyUtils::remapElemAndGRep(ADocument*, Element* element, const IdMap& map) {
    // An empty map returns before preTouch, so nothing is touched without need.
    if (!element || map.empty())
        return;
    element->preTouch();
    remapElementIds(element, map);  // includes its graphics, which are a stored field
}

void RemapElemsFamilyUtils::remapAllFamElems(ADocument* doc, FamilyBase* family, const IdMap& map, bool, bool, bool) {
    if (!family)
        return;
    // Only the family itself gets the adjusted map, because only its member list could lose an
    // entry when two ids become one.
    remapContents(doc, family, map);
    remapElemAndGRep(doc, family, getSafeAugmentedRemaping(family, map));
}

void RemapElemsFamilyUtils::remapOtherFamElems(ADocument* doc, const Arr<ElementId>& familyIds, ElementId exceptId,
                                               const IdMap& map) {
    for (ElementId id : familyIds)
        if (FamilyBase* family = id == exceptId ? nullptr : doc->getElementAs<FamilyBase>(id))
            remapAllFamElems(doc, family, map);
}

// If the contents hold both elements of a pair, they are swapped; merging them would lose a member.
RemapElemsFamilyUtils::IdMap RemapElemsFamilyUtils::getSafeAugmentedRemaping(const FamilyBase* family,
                                                                             const IdMap& map) {
    IdMap safe;
    // Pairs that involve the family's own id are left out.
    for (const auto& [from, to] : map)
        if (from != to && from != family->getId() && to != family->getId())
            safe.emplace(from, to);
    // If the map leads from 5 to 8 and the family contains both, 8 to 5 is added, and the list
    // still has two members. An existing entry for 8 is kept, because emplace doesn't overwrite.
    for (const auto& [from, to] : map)
        if (safe.count(from) && family->containsElementId(from) && family->containsElementId(to))
            safe.emplace(to, from);
    return safe;
}

// Swaps the two elements, so that references from outside to the old type now lead to the new one.
void RemapElemsFamilyUtils::swapElemIdsOfSomeNestedFamSyms(ADocument* doc, FamilyBase* family, FamilyTypeTable* table,
                                                           const IdMap& newToOld, Arr<ElementId>* idsToDelete) {
    IdMap references;
    for (const auto& [newId, oldId] : newToOld) {
        // An incomplete pair is skipped entirely: it is neither remapped nor listed for deletion.
        if (!doc->getElement(newId) || !doc->getElement(oldId))
            continue;
        // Both copies are made before the first replacement, which overwrites the element under
        // the old id.
        Owner<Element> fresh = doc->copyElement(newId);
        Owner<Element> former = doc->copyElement(oldId);
        FamilyBase* formerFamily = doc->getElementAs<FamilyBase>(former->getFamilyId());
        doc->replaceElement(oldId, fresh.release());
        doc->replaceElement(newId, former.release());
        // The former element now has the new id, so its family must list it under that id, at the
        // same index. The given family is left out because its list is remapped below.
        if (int index;
            formerFamily && formerFamily != family && formerFamily->getContents().lookupIndex(oldId, &index)) {
            formerFamily->getContentsForWrite()->erase(oldId);
            formerFamily->getContentsForWrite()->insert(newId, index);
        }
        // The new element is now found under the old id, so references to the new id must lead
        // there.
        references.emplace(newId, oldId);
        // After the swap, the new id holds the former element, which is the one to delete.
        if (idsToDelete)
            idsToDelete->append(newId);
    }
    if (references.empty() || !family)
        return;
    remapAllFamElems(doc, family, references);
    if (table)
        remapElementIds(table, FamilyTypeTable::s_GetARunTimeClass(), references);
}
