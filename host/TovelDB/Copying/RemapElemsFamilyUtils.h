// Re-aims the contents of families at other elements, after elements were merged.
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
    // The contents of the family and the family itself, but no element that is a key of the map.
    static void remapAllFamElems(ADocument* doc, FamilyBase* family, const IdMap& map, bool = true, bool = true,
                                 bool = true);
    // The contents of the listed families, except the given one.
    static void remapOtherFamElems(ADocument* doc, const Arr<ElementId>& familyIds, ElementId exceptId,
                                   const IdMap& map);
    // The map as the family itself can follow it without losing a member or losing itself.
    static IdMap getSafeAugmentedRemaping(const FamilyBase* family, const IdMap& map);
    // Exchanges the elements under the ids of each pair, so that references from outside stay right.
    static void swapElemIdsOfSomeNestedFamSyms(ADocument* doc, FamilyBase* family, FamilyTypeTable* table,
                                               const IdMap& newToOld, Arr<ElementId>* idsToDelete);
};
