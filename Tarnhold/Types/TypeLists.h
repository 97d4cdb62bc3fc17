// Lists of a document's types: by family, by category, and for curtain walls. All functions are read-only.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class FamilyBase;
class FamilySymbol;

struct CurtainStaffKind {
    enum Enum : int {
        Mullions = 0,  // except corner mullions
        Panels = 1,
    };
};

// The visible types of a family, in ascending order, without types in its content.
Arr<FamilySymbol*> getOwnTypes(const ADocument* doc, ElementId familyId);
// The same in reverse order; also works for a nested family. The arrays may be null.
void getAllMasterFamSyms(const ADocument* doc, const FamilyBase* family, Arr<ElementId>* ids,
                         Arr<const FamilySymbol*>* types, Arr<FamilySymbol*>* typesForWrite = nullptr);

// These append to the list. A group category, such as OST_MatchAll, includes all its members.
void getAllFamSymsOfType(const ADocument* doc, Arr<ElementId>* ids, ElementId categoryId, bool withSlaves);
void getAllFamSymsOfCurtainStaffType(const ADocument* doc, Arr<ElementId>* ids, int kind, bool withSlaves);

// Also for group categories; empty if the document has no such category.
AString getCategoryName(const ADocument* doc, ElementId categoryId);

namespace FamilyUtil {
// The path shown for a category within another one when selected railings are filtered. Replaces the contents of the
// array.
void getStairsRailingSelectionFilterPath(const ADocument* doc, ElementId categoryId, ElementId innerCategoryId,
                                         Arr<AString>* path);
// Writes all loaded families, their nested families and their types to the debug dump.
void dumpLoadedFamilies(const ADocument* doc);
}  // namespace FamilyUtil
