// The parameters of ProjectInfo, all of them texts. They are included in the tables of BuiltInIds.cpp.
#pragma once

#include "Ostrel/ElementId.h"

inline constexpr ElementId PROJECT_NAME{-9000470};
inline constexpr ElementId PROJECT_NUMBER{-9000471};
inline constexpr ElementId PROJECT_CLIENT{-9000472};
inline constexpr ElementId PROJECT_ADDRESS{-9000473};
