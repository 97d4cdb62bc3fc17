// What no caller should pass, such as a null, a face of another solid or a number that is none, changes nothing and is
// reported.
#pragma once

#include "Ostrel/DbgWarn.h"
#include "Ostrel/Err.h"

inline Err badInput(const char* operation) {
    dbgWarn(0, "Formex", AString("Bad input to ") + operation + ".");
    return Err_InvalidInput;
}
