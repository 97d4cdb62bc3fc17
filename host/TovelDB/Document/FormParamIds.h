// What parameters of a family can drive besides the ends of its forms. The numbers go on from those of BuiltInIds.h,
// up to -9000399.
#pragma once
#include "Ostrel/ElementId.h"

inline constexpr ElementId FORM_MATERIAL{-9000372};
inline constexpr ElementId FORM_TEXT{-9000373};       // of raised lettering
inline constexpr ElementId ARRAY_DISTANCE{-9000374};  // from one member of a row to the next
inline constexpr ElementId POINT_OFFSET{-9000375};    // from the plane that carries the point
inline constexpr ElementId ARRAY_ANGLE{-9000376};     // from one member of a ring to the next, up to half a turn
