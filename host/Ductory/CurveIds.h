// Categories of straight ducts, pipes, trays and wires, and of the centre lines of fittings. BuiltInIds.cpp lists them
// with all others.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_Ducts{-9000492};
inline constexpr ElementId OST_Pipes{-9000493};
inline constexpr ElementId OST_CableTrays{-9000494};
inline constexpr ElementId OST_Wires{-9000495};
inline constexpr ElementId OST_CenterLine{-9000496};  // subcategory with this name in families of fittings
