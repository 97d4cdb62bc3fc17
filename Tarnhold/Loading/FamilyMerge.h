// Two versions of a family are in one document, the one that was there and the one that has just arrived. The winner
// gets the types of the loser, so that whatever uses them keeps them; their parameters become those of the winner.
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
    const FamilyTypeTable* m_types;      // the winner's types and their values
    FamilyTypeTable* m_otherTypes;       // further rows of the caller, whose ids follow; may be null
    bool m_newWins;
    bool m_overwritesValues;      // types that the winner has too take its values
    Arr<ElementId>* m_toDelete;   // receives what the caller deletes afterwards, besides the loser
    bool m_isDescendant = false;  // the new version was made out of the old one: their documents number elements alike
};
// Where both versions have a parameter of the user or a nested type, the old element stays, with the new content. The
// map, which may be null, leads from ids of the new version to those of the old one.
void mergeFamilyTypesAndParams(const FamilyMerge& merge, kvo::Map<ElementId, ElementId>* newToOld = nullptr);

void overwriteTypeParamsFromTable(ADocument* doc, const Arr<ElementId>& typeIds, const FamilyTypeTable& types);
// Whoever names the loser names the winner from now on, also in the documents of other families.
void substituteFamilyAtRuntime(ADocument* doc, const Family* winner, Family* loser);
