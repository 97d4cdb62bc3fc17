// Removes pockets from the outline of a section that can't be seen along the x axis.
#pragma once

#include "Ostrel/Err.h"

class CurveLoop;

// Closes them with lines parallel to x. The loop is open and leads from one height in y to another. Unchanged on
// failure.
Err cutProfileShadows(CurveLoop* loop);
