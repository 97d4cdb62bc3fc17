#define A_SOURCE "Families\\FamilyCategories"
#include "TovelDB/Families/FamilyCategories.h"

#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Search/SymbolPredicate.h"

bool symbolMatchesFamCategory(const ControlledConstDocAccess&, ElementId categoryId, const ElemRecAccess& type, bool) {
    reportNotBuilt("symbolMatchesFamCategory");
    return type.categoryId() == categoryId;
}

void getAcceptableFamilyCategories(const ADocument*, bool, bool, bool, kvo::Set<ElementId>*) {
    reportNotBuilt("getAcceptableFamilyCategories");
}
void getFamilyBasedCategories(kvo::Set<ElementId>*, bool) { reportNotBuilt("getFamilyBasedCategories"); }
bool categoryHiddenByFilter(int, ElementId) { return notBuilt<bool>("categoryHiddenByFilter"); }
bool isSiteCategory(ElementId) { return notBuilt<bool>("isSiteCategory"); }
bool allowCategoryForNew2010Families(const ControlledConstDocAccess&, ElementId, bool) {
    return notBuilt<bool>("allowCategoryForNew2010Families");
}

bool getSymbolData(const ControlledConstDocAccess&, const Arr<ElementId>&, Arr<ElementId>*, Owner<SymbolPredicate>*) {
    return notBuilt<bool>("getSymbolData");
}

bool isFamilyCompatibleWithDoc(const ADocument*, const FamilyBase*, ResourceId*) {
    reportNotBuilt("isFamilyCompatibleWithDoc");
    return true;
}
