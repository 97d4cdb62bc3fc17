// The tolerance for comparing angles of drawn geometry.
#pragma once

inline constexpr double kTenthOfDegree = 0.0017453292519943279;  // in radians; also the sine of that angle
