// Pockets in the outline of a section into which nobody looks along the x axis.
#pragma once

#include "Ostrel/Err.h"

class CurveLoop;

// Closes them by lines along x, in an open loop that leads from one level in y to another. On failure nothing changes.
Err cutProfileShadows(CurveLoop* loop);
