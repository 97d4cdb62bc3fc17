// What materials and cut patterns do to the faces of a type.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

PatternHelper* FamilySymbol::getOrCreatePatternHelper() {
    A_NOT_BUILT("FamilySymbol::getOrCreatePatternHelper");
    return InsertableObj::getOrCreatePatternHelper();
}
