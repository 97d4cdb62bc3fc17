// Types along a line: one is made by stretching another, as long as that gives what the family would give.
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

Err FamilySymbol::getSymStretchLine(GLine*) const {
    notBuilt<void>("FamilySymbol::getSymStretchLine");
    return Err_NotApplicable;
}

Err FamilySymbol::regenerateByStretchingIfPossible(GLine*, const kvo::Set<Atom>*, bool* mayBeStretchable,
                                                   const FamilySymbol** prototype, bool* stretchingFailed) {
    notBuilt<void>("FamilySymbol::regenerateByStretchingIfPossible");
    for (bool* flag : {mayBeStretchable, stretchingFailed})
        if (flag)
            *flag = false;
    if (prototype)
        *prototype = nullptr;
    return Err_NotApplicable;
}
