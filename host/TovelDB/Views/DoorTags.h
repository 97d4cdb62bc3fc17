// The category of tags of doors. BuiltInIds.cpp lists it with all others.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_DoorTags{-9000490};
