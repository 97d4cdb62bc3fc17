// The categories of straight ducts, pipes, trays and wires. BuiltInIds.cpp lists them with all others.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_Ducts{-9000492};
inline constexpr ElementId OST_Pipes{-9000493};
inline constexpr ElementId OST_CableTrays{-9000494};
inline constexpr ElementId OST_Wires{-9000495};
