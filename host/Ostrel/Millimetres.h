// Lengths are stored in feet: 1200 * kMm is a length of 1200 millimetres.
#pragma once

inline constexpr double kMm = 1 / 304.8;
