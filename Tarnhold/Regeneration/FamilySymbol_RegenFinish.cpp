// Puts on the type what the regeneration of its family has made.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::regenFinish(GeomGenerator*, const FamSymParExecData*, FamSymParExecResult*) {
    notBuilt<void>("FamilySymbol::regenFinish");
}
