// Mirrors the geometry of a type.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::mirror() { notBuilt<void>("FamilySymbol::mirror"); }
