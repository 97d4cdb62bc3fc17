// The types of loaded families in the form that others need: as the type table of a family that is saved out of the
// document, and as the profiles available to sweeps, mullions and rails.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class ADocument;
class FamilyTypeTable;

// The family's stored type table, updated with the current values of its types and extended by missing types. One id is
// appended per row, -1 if the document has no such type. The ids may be null.
void getUpdatedFamilyTypeTable(const ADocument* doc, ElementId familyId, Owner<FamilyTypeTable>* table,
                               Arr<ElementId>* typeIds);

// Profile types sorted by family name, then by type name. Families without a specific usage match every usage. `texts`,
// which may be null, receives the labels for a list.
void getProfileFamSymbolIds(const ADocument* doc, bool singleLoopOnly, ProfileFamilyUsage::Enum usage,
                            Arr<ElementId>* ids, Arr<AString>* texts);

namespace FamilyUtils {
kvo::Set<ElementId> getProfileSymbols_(ADocument* doc, ProfileFamilyUsage::Enum usage, bool singleLoopOnly);
// The same for external callers, with checked arguments.
kvo::Set<ElementId> getProfileSymbols(ADocument* document, ProfileFamilyUsage::Enum profileFamilyUsage,
                                      bool singleLoopOnly);
}  // namespace FamilyUtils
