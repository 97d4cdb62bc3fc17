// Fits one set of points to another without changing its shape. This places an adaptive instance between its points.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

// The rigid motion that maps the frames to others with the same index. With one pair, it maps frame to frame. With two
// pairs, or if all points are on a line, it maps line to line and rotates about it to match the frames. Otherwise, it
// is the least-squares fit of the positions. Exact if both sets have the same shape. The flag has no effect.
Err computeFlexGeomRigidBodyTrf(const Arr<Trf>& from, const Arr<Trf>& to, bool, Trf* result);
