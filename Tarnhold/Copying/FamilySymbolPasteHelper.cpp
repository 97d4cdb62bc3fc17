// What a type needs and becomes when it is copied and pasted.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

PasteHelper* FamilySymbol::getPasteHelper() {
    A_NOT_BUILT("FamilySymbol::getPasteHelper");
    return InsertableObj::getPasteHelper();
}

const PasteHelper* FamilySymbol::getPasteHelper() const { return const_cast<FamilySymbol*>(this)->getPasteHelper(); }
