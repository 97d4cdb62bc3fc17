// Properties of forms, other than their end offsets, that family parameters can drive. Numbers from -9000372 to
// -9000399 are reserved for this file.
#pragma once
#include "Ostrel/ElementId.h"

inline constexpr ElementId FORM_MATERIAL{-9000372};
inline constexpr ElementId FORM_TEXT{-9000373};       // of raised lettering
inline constexpr ElementId ARRAY_DISTANCE{-9000374};  // between neighbouring members of a row
inline constexpr ElementId POINT_OFFSET{-9000375};    // from the plane that the point is on
inline constexpr ElementId ARRAY_ANGLE{-9000376};     // between neighbouring members of a ring, up to 180 degrees
