// A type as content of another family: how its copy there keeps up with the original.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

FamilyHelper* FamilySymbol::getFamilyHelper() {
    A_NOT_BUILT("FamilySymbol::getFamilyHelper");
    return InsertableObj::getFamilyHelper();
}

const FamilyHelper* FamilySymbol::getFamilyHelper() const { return const_cast<FamilySymbol*>(this)->getFamilyHelper(); }
