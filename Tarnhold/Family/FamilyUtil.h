// Common queries on families and their contents.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class Family;
class FamilyBase;
class SubstitutionManager;

bool hasLevelRefs(const Family* family);           // placed between a base and a top level
double defaultColumnHeight(const Family* family);  // used if both levels are the same
bool isFamilyElemUserCreated(const Element* element);
bool isFamilyUserCreated(const FamilyBase* family);  // whether some of its content was drawn by a user

// Appends the categories that the family can be changed to; if `family` is null, those for a family of the given
// category. With `ownTest`, applies the family's own rules: masses keep their category, as do title blocks with
// schedules, and categories of disabled disciplines are included.
void getAppropriateFamilyCategories(const ADocument* doc, const FamilyBase* family, ElementId categoryId,
                                    Arr<ElementId>* categories, bool ownTest);
// Removes the categories that this kind of family can't have; the family may be null.
void pruneCategoriesForFamily(const FamilyBase* family, Arr<ElementId>* categories);

// Replaces one element of the document with another.
SubstitutionManager* getOrCreateSubstitutionManager(ADocument* doc);
