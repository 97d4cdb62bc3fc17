// Questions about families and their contents that many ask.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class Family;
class FamilyBase;
class SubstitutionManager;

bool hasLevelRefs(const Family* family);           // placed between a base and a top level
double defaultColumnHeight(const Family* family);  // of one whose two levels are the same
bool isFamilyElemUserCreated(const Element* element);
bool isFamilyUserCreated(const FamilyBase* family);  // some of its content was drawn by a user

// Appends the categories that the family may take; without one, those of families like the category's. With the last
// flag, as the family itself is asked: masses stay what they are, and title blocks with schedules; nothing is left out
// only because the user works in other disciplines.
void getAppropriateFamilyCategories(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                    Arr<ElementId>* categories, bool ownTest);
// Takes out what a family of its kind cannot be; the family may be null.
void pruneCategoriesForFamily(const FamilyBase* family, Arr<ElementId>* categories);

// Puts one element of the document in the place of another.
SubstitutionManager* getOrCreateSubstitutionManager(ADocument* doc);
