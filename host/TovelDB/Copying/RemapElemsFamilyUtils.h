// Redirects references in the contents of families after elements were merged.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class FamilyBase;
class FamilyTypeTable;

struct RemapElemsFamilyUtils {
    using IdMap = kvo::Map<ElementId, ElementId>;

    static void remapElemAndGRep(ADocument* doc, Element* element, const IdMap& map);
    // Remaps the family and its contents, except elements that are keys of the map.
    static void remapAllFamElems(ADocument* doc, FamilyBase* family, const IdMap& map, bool = true, bool = true,
                                 bool = true);
    // Remaps the contents of the listed families except `exceptId`.
    static void remapOtherFamElems(ADocument* doc, const Arr<ElementId>& familyIds, ElementId exceptId,
                                   const IdMap& map);
    // The map adjusted so that the family loses neither a member nor itself.
    static IdMap getSafeAugmentedRemaping(const FamilyBase* family, const IdMap& map);
    // Swaps the elements of each pair, so that references from outside stay valid.
    static void swapElemIdsOfSomeNestedFamSyms(ADocument* doc, FamilyBase* family, FamilyTypeTable* table,
                                               const IdMap& newToOld, Arr<ElementId>* idsToDelete);
};
