// Questions of the host about a family type.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

double FamilySymbol::getWPBDefaultElevation() const { return notBuilt<double>("FamilySymbol::getWPBDefaultElevation"); }

bool FamilySymbol::dbgIsEquivalent(const FamilySymbol*) const {
    return notBuilt<bool>("FamilySymbol::dbgIsEquivalent");
}
