// Lists of the types that a document has: of one family, of a category, for curtain walls. All only read.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class FamilyBase;
class FamilySymbol;

struct CurtainStaffKind {
    enum Enum : int {
        Mullions = 0,  // those for corners left out
        Panels = 1,
    };
};

// The types that users see of a family, ascending; none of its content.
Arr<FamilySymbol*> getOwnTypes(const ADocument* doc, ElementId familyId);
// The same with the last one first, also of a family that is itself content; the arrays may be null.
void getAllMasterFamSyms(const ADocument* doc, const FamilyBase* family, Arr<ElementId>* ids,
                         Arr<const FamilySymbol*>* types, Arr<FamilySymbol*>* typesForWrite = nullptr);

// These add to the list. A group of categories, such as OST_MatchAll, stands for all that belong to it.
void getAllFamSymsOfType(const ADocument* doc, Arr<ElementId>* ids, ElementId categoryId, bool withSlaves);
void getAllFamSymsOfCurtainStaffType(const ADocument* doc, Arr<ElementId>* ids, int kind, bool withSlaves);

// Also of a group of categories; empty when the document has no such category.
AString getCategoryName(const ADocument* doc, ElementId categoryId);

namespace FamilyUtil {
// What a filter of selected railings shows for a category within another; it replaces what the array holds.
void getStairsRailingSelectionFilterPath(const ADocument* doc, ElementId categoryId, ElementId innerCategoryId,
                                         Arr<AString>* path);
// Writes all loaded families, those nested in them and their types to the debug dump.
void dumpLoadedFamilies(const ADocument* doc);
}  // namespace FamilyUtil
