// The graphics of a type, which its instances show.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::attachPretaggedGNodeToGGroup(int, const Trf&, GGroup*) const {
    notBuilt<void>("FamilySymbol::attachPretaggedGNodeToGGroup");
}

GRep* FamilySymbol::generateFamilySymbolModelGRep() {
    return notBuilt<GRep*>("FamilySymbol::generateFamilySymbolModelGRep");
}
