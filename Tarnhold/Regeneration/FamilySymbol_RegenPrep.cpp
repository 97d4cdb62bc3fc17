// Prepares the regeneration of a type: what its family needs to know before it takes the shape of the type's values.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

Err FamilySymbol::regenPrep(GeomGenerator*, unsigned*, bool*, bool*, FailureDefinitionId*, BoolCallback*,
                            const kvo::Set<Atom>*, Owner<FamSymParExecData>*) {
    notBuilt<void>("FamilySymbol::regenPrep");
    return Err_Failure;
}
