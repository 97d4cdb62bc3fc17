// The category of rooms. BuiltInIds.cpp lists it with all others.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_Rooms{-9000491};
