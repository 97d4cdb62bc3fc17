// The category of door tags. It is included in the tables of BuiltInIds.cpp.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_DoorTags{-9000490};
