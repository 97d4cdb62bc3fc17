// What the host asks of a type around a regeneration.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

RegenHelper* FamilySymbol::getRegenHelper() {
    A_NOT_BUILT("FamilySymbol::getRegenHelper");
    return InsertableObj::getRegenHelper();
}

const RegenHelper* FamilySymbol::getRegenHelper() const { return const_cast<FamilySymbol*>(this)->getRegenHelper(); }
