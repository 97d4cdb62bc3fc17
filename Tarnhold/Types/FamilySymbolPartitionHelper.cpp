// Where a type belongs when several people work on a document, and how another takes its place.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

PartitionHelper* FamilySymbol::getPartitionHelper() {
    A_NOT_BUILT("FamilySymbol::getPartitionHelper");
    return InsertableObj::getPartitionHelper();
}

const PartitionHelper* FamilySymbol::getPartitionHelper() const {
    return const_cast<FamilySymbol*>(this)->getPartitionHelper();
}
