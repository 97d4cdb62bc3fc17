// The graphics of a type, which its instances show.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::attachPretaggedGNodeToGGroup(int, const Trf&, GGroup*) const {
    notBuilt<void>("FamilySymbol::attachPretaggedGNodeToGGroup");
}

GRep* FamilySymbol::generateFamilySymbolModelGRep() {
    return notBuilt<GRep*>("FamilySymbol::generateFamilySymbolModelGRep");
}

GRep* FamilySymbol::generateGRep(const DBView* view, bool* visible) {
    A_NOT_BUILT("FamilySymbol::generateGRep");
    return InsertableObj::generateGRep(view, visible);
}

void FamilySymbol::getAllNonBRepGeomPtrs(Arr<const GNode*>*) const {
    notBuilt<void>("FamilySymbol::getAllNonBRepGeomPtrs");
}

const kvo::Set<ElementId>& FamilySymbol::getNonBRepGeomIds() const {
    notBuilt<void>("FamilySymbol::getNonBRepGeomIds");
    return m_nonBRepGeomIds;
}
