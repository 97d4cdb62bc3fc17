// How each piece of a type's graphics goes with the ends of its line: what two types must share to be stretched.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

Err FamilySymbol::generateStretchDescriptor(const GLine&, Owner<FamSymStretchDescriptor>&) const {
    notBuilt<void>("FamilySymbol::generateStretchDescriptor");
    return Err_Failure;
}

Err FamilySymbol::regenerateFromStretchDescriptor(const GLine&, const GLine&, const FamilySymbol*) {
    notBuilt<void>("FamilySymbol::regenerateFromStretchDescriptor");
    return Err_Failure;
}
