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

// Whether the type belongs to a family of the category, or of the group.
bool symbolMatchesFamCategory(const ControlledConstDocAccess& doc, ElementId categoryId, const ElemRecAccess& type,
                              bool ignoreAdaptive);

// The categories that a family can have: those of models, or those of annotation; families drawn in place have fewer.
void getAcceptableFamilyCategories(const ADocument* doc, bool model, bool annotation, bool inPlace,
                                   kvo::Set<ElementId>* ids);
void getFamilyBasedCategories(kvo::Set<ElementId>* ids, bool);  // whose elements are placed from families
// `filter`: the disciplines whose categories are listed, one bit each.
bool categoryHiddenByFilter(int filter, ElementId categoryId);
bool isSiteCategory(ElementId categoryId);
bool allowCategoryForNew2010Families(const ControlledConstDocAccess& doc, ElementId categoryId, bool);

// The types that all selected elements accept. The ids, which may be null, are those of such types.
bool getSymbolData(const ControlledConstDocAccess& doc, const Arr<ElementId>& selected, Arr<ElementId>* ids,
                   Owner<SymbolPredicate>* predicate);

// The reason is a message for the user, and only set when the answer is no.
bool isFamilyCompatibleWithDoc(const ADocument* doc, const FamilyBase* family, ResourceId* reason);
