// Tags of doors came later than the other built-in categories.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId OST_DoorTags{-9000490};
