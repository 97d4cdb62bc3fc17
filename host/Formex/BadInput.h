// Reports invalid arguments, such as a null pointer, a face of another solid or a NaN. The operation then changes
// nothing.
#pragma once

#include "Formex/BadInput.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <cmath>

inline bool isFinite(double number) { return std::isfinite(number); }
inline bool isFinite(const XYZ& point) { return std::isfinite(point.x + point.y + point.z); }

inline Err badInput(const char* operation) {
    dbgWarn(0, "Formex", AString("Bad input to ") + operation + ".");
    return Err_InvalidInput;
}
