// Merges two versions of a family in one document: the existing one, and the one just loaded. The winner gets the types
// of the loser, so their users keep them; their parameters are converted to those of the winner.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Family;
class FamilyTypeTable;

struct FamilyMerge {
    ADocument* m_doc;
    Family* m_newFamily;
    Family* m_oldFamily;
    const Arr<ElementId>& m_loserTypes;  // its master types
    const FamilyTypeTable* m_types;      // the winner's types with their values
    FamilyTypeTable* m_otherTypes;       // additional rows of the caller, whose ids are updated; may be null
    bool m_newWins;
    bool m_overwritesValues;      // types that also exist in the winner take its values
    Arr<ElementId>* m_toDelete;   // receives elements that the caller must delete, besides the loser
    bool m_isDescendant = false;  // the new version is based on the old one: both documents use the same element ids
};
// If both versions have the same user parameter or nested type, the old element is kept with the new content.
// `newToOld`, which may be null, maps ids of the new version to those of the old one.
void mergeFamilyTypesAndParams(const FamilyMerge& merge, kvo::Map<ElementId, ElementId>* newToOld = nullptr);

void overwriteTypeParamsFromTable(ADocument* doc, const Arr<ElementId>& typeIds, const FamilyTypeTable& types);
// Redirects all references from the loser to the winner, including those in the documents of other families.
void substituteFamilyAtRuntime(ADocument* doc, const Family* winner, Family* loser);
