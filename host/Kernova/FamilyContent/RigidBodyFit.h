// Lays one set of points onto another without bending it: how an adaptive instance finds its place between its points.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

// The turn and shift that carry frames onto others, paired by index. One pair: the frame onto the other. Two, or all in
// a line: the line onto the other, turned about it as the frames are. More: the least squares of the positions. Exact
// for sets of one shape. The flag changes nothing.
Err computeFlexGeomRigidBodyTrf(const Arr<Trf>& from, const Arr<Trf>& to, bool, Trf* result);
