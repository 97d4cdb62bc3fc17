// Copies of a type: duplicates, slaves, and what they take over.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::copyOverHistoryTablesFromMaster(const ControlledConstDocAccess&) {
    if (isASlave())
        notBuilt<void>("FamilySymbol::copyOverHistoryTablesFromMaster");
}
