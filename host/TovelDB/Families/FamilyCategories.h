// Which families go with which categories. Besides a category of its own, a place for a family may ask for a whole
// group: OST_MatchAll, OST_MatchModel, OST_MatchAnnotation, OST_MatchDetail, OST_MatchProfile or
// OST_MatchSiteComponent.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"

class ADocument;
class ControlledConstDocAccess;
class ElemRecAccess;
class FamilyBase;
class SymbolPredicate;

// Whether the type belongs to a family of the category, or of the group. With the flag those of adaptive components,
// which are placed by their points, do not.
bool symbolMatchesFamCategory(const ControlledConstDocAccess& doc, ElementId categoryId, const ElemRecAccess& type,
                              bool ignoreAdaptive);

// The categories that a family can have, ascending. Families drawn in place can also be walls, floors and the like.
void getAcceptableFamilyCategories(const ADocument* doc, bool model, bool annotation, bool inPlace,
                                   Arr<ElementId>* ids);
void getFamilyBasedCategories(kvo::Set<ElementId>* ids, bool inPlace);  // whose elements come from families
// Whether the user works in none of the disciplines of a category. `filter`: those of its row.
bool categoryHiddenByFilter(int filter, ElementId categoryId);
bool isSiteCategory(ElementId categoryId);
// Families that are drawn on points and grids make things that stand free.
bool allowCategoryForNew2010Families(const ControlledConstDocAccess& doc, ElementId categoryId, bool = false);

// The types that all selected elements accept: their ids, and a test for them. Each output may be null. False when
// nothing that is selected has a type.
bool getSymbolData(const ControlledConstDocAccess& doc, const Arr<ElementId>& selected, Arr<ElementId>* ids,
                   Owner<SymbolPredicate>* predicate);

// The reason is a message for the user, and only set when the answer is no.
bool isFamilyCompatibleWithDoc(const ADocument* doc, const FamilyBase* family, ResourceId* reason);
