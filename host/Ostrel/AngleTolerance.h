// How exactly angles are compared that come from what somebody has drawn.
#pragma once

inline constexpr double kTenthOfDegree = 0.0017453292519943279;  // in radians; also the sine of that angle
