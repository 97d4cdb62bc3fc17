// The box of a loop in a frame of its own.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class CurveLoop;

// Along the two directions, which are unit vectors square to each other, and from the origin. Fails for an empty loop.
Err computeCurveLoopExtents(const CurveLoop& loop, const XYZ& origin, const XYZ& first, const XYZ& second, UV* lower,
                            UV* upper, const TessEpsCntrl& eps = TessEpsCntrl());
