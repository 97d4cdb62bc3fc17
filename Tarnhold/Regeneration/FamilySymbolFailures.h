// Reports a type that can't be regenerated and offers to delete it with everything that uses it. While a document is
// loading, the user can't be asked, so the type is deleted immediately.
#pragma once

#include "Ostrel/Err.h"

class FamSymParExecErrStatus;
class FamilySymbol;

// Both return the result for the type's geometry step; usually regeneration continues.
Err reportFailedRegen(FamilySymbol* type, const FamSymParExecErrStatus& status);
Err reportCorruptFamily(FamilySymbol* type);
