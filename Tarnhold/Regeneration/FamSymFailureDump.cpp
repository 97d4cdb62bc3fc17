// Writes the family of a type that could not be regenerated to a file, for those who look into it.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

bool FamilySymbol::shouldDumpOnFailure(AString*) const { return false; }

Err FamilySymbol::dumpFamily(const AString&) const {
    notBuilt<void>("FamilySymbol::dumpFamily");
    return Err_Failure;
}
