// Which families are allowed in which categories. Instead of a category, callers may pass a group: OST_MatchAll,
// OST_MatchModel, OST_MatchAnnotation, OST_MatchDetail, OST_MatchProfile or OST_MatchSiteComponent.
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

// Whether the type belongs to a family of the category or group. `ignoreAdaptive` excludes adaptive components, which
// are placed by their points.
bool symbolMatchesFamCategory(const ControlledConstDocAccess& doc, ElementId categoryId, const ElemRecAccess& type,
                              bool ignoreAdaptive);

// The categories that a family can have, in ascending order. In-place families can also be walls, floors and so on.
void getAcceptableFamilyCategories(const ADocument* doc, bool model, bool annotation, bool inPlace,
                                   Arr<ElementId>* ids);
void getFamilyBasedCategories(kvo::Set<ElementId>* ids, bool inPlace);  // categories whose elements come from families
// Whether all disciplines of a category are hidden. `filter` holds the disciplines of its row.
bool categoryHiddenByFilter(int filter, ElementId categoryId);
bool isSiteCategory(ElementId categoryId);
// Conceptual families (see isNew2010FamilyElem) are limited to free-standing model categories.
bool allowCategoryForNew2010Families(const ControlledConstDocAccess& doc, ElementId categoryId, bool = false);

// The types that all selected elements can be switched to, as ids and as a predicate. Either output may be null. False
// if no selected element has a type.
bool getSymbolData(const ControlledConstDocAccess& doc, const Arr<ElementId>& selected, Arr<ElementId>* ids,
                   Owner<SymbolPredicate>* predicate);

// `reason` is a user message, set only if the result is false.
bool isFamilyCompatibleWithDoc(const ADocument* doc, const FamilyBase* family, ResourceId* reason);
