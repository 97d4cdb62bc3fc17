// Curves whose ends have moved.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class GCurve;

// A line takes its new ends; other curves are shifted, turned and scaled to theirs, in the plane of the normal.
Owner<GCurve> moveCurveToEnds(const GCurve* curve, const XYZ (&ends)[2], const XYZ& normal);
