// Adapts curves to new ends.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class GCurve;

// A line gets the new ends; other curves are moved, rotated and scaled to fit, in the plane with the given normal.
Owner<GCurve> moveCurveToEnds(const GCurve* curve, const XYZ (&ends)[2], const XYZ& normal);
