// The types of loaded families as others take them away: as the type table of a family that goes out of the document,
// and as the profiles that sweeps, mullions and rails can choose from.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class ADocument;
class FamilyTypeTable;

// The family's stored type table with the values that the types have now, and after its rows the types that it lacks.
// An id is appended for each row: -1 where the document has no such type. The ids may be null.
void getUpdatedFamilyTypeTable(const ADocument* doc, ElementId familyId, Owner<FamilyTypeTable>* table,
                               Arr<ElementId>* typeIds);

// Profile types by the names of their families, then by their own. Families for any use serve each. The texts, which
// may be null, are what a list shows.
void getProfileFamSymbolIds(const ADocument* doc, bool singleLoopOnly, ProfileFamilyUsage::Enum usage,
                            Arr<ElementId>* ids, Arr<AString>* texts);

namespace FamilyUtils {
kvo::Set<ElementId> getProfileSymbols_(ADocument* doc, ProfileFamilyUsage::Enum usage, bool singleLoopOnly);
// The same for callers outside, which checks what it is given.
kvo::Set<ElementId> getProfileSymbols(ADocument* document, ProfileFamilyUsage::Enum profileFamilyUsage,
                                      bool singleLoopOnly);
}  // namespace FamilyUtils
