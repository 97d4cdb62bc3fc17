// The message for a type that cannot be made, and the way out that it offers: to delete it with all that is
// built from it. While a document loads there is nobody to ask, so the type goes at once.
#pragma once

#include "Ostrel/Err.h"

class FamSymParExecErrStatus;
class FamilySymbol;

// Both return the result of the type's geometry step, which mostly is that the regeneration goes on.
Err reportFailedRegen(FamilySymbol* type, const FamSymParExecErrStatus& status);
Err reportCorruptFamily(FamilySymbol* type);
