// Which types a list offers: those of a category that instances can use.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

bool FamilySymbol::isSimilarTypeImpl(const ElemRecAccess& other) const {
    A_NOT_BUILT("FamilySymbol::isSimilarTypeImpl");
    return InsertableObj::isSimilarTypeImpl(other);
}
