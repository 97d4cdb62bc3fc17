// How far something has moved as a whole along an axis, given how far its sides have. If it was also resized, the side
// that moved less decides, so elements on it stay where they are when a single side moves.
#pragma once

#include "Ostrel/Reach.h"

inline double getCommonMove(const Reach& sides) { return sides.low > 0.0 ? sides.low : std::min(sides.high, 0.0); }
