// Lengths are stored in feet. Write 1200 * kMm for 1200 millimetres.
#pragma once

inline constexpr double kMm = 1 / 304.8;
