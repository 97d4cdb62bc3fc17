// Copies of a type: duplicates, slaves, and what they take over.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

void FamilySymbol::copyOverHistoryTablesFromMaster(const ControlledConstDocAccess&) {
    if (isASlave())
        notBuilt<void>("FamilySymbol::copyOverHistoryTablesFromMaster");
}

ElementType* FamilySymbol::createIdenticalSymbol(ADocument* doc) const {
    A_NOT_BUILT("FamilySymbol::createIdenticalSymbol");
    return InsertableObj::createIdenticalSymbol(doc);
}

bool FamilySymbol::canBeCopied_() const {
    A_NOT_BUILT("FamilySymbol::canBeCopied_");
    return InsertableObj::canBeCopied_();
}
