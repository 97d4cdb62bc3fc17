// Types along a line: one is made by stretching another, as long as that gives what the family would give.
#include "Module/FamilySwitches.h"
#include "Ostrel/NotBuilt.h"
#include "Types/FamilySymbol.h"

namespace DebugModes {
DebugMode FamSymStretchingOff("FamSymStretchingOff", 5, "Disable family symbol stretching");
}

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
