// Ids of parameters and categories for curtain grids. BuiltInIds.cpp lists them with all others.
#pragma once

#include "Ostrel/ElementId.h"

// Host types: the mullions on the border and on the lines
inline constexpr ElementId AUTO_MULLION_BORDER{-9000460};
inline constexpr ElementId AUTO_MULLION_LINE{-9000461};
// Mullion types
inline constexpr ElementId MULLION_IS_CORNER{-9000462};
inline constexpr ElementId MULLION_PROFILE{-9000463};
inline constexpr ElementId MULLION_PROFILE_ACROSS{-9000464};
inline constexpr ElementId MULLION_PROFILE_ALONG{-9000465};
inline constexpr ElementId MULLION_PROFILE_ANGLE{-9000466};

inline constexpr ElementId OST_CurtaSystem{-9000467};
inline constexpr ElementId OST_CurtainGridLines{-9000468};
