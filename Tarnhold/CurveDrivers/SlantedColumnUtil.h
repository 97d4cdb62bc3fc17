// The geometry of columns that follow a line.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class FamilyInstance;
class GCurve;

struct SlantedColumnUtil {
    // The line of the column between its end planes, and the part of it that the family's geometry fills, as positions
    // along the line. Both 0 when a failure was posted instead.
    static Err getColumnCurveAndEndParams(const FamilyInstance* column, Owner<GCurve>* curve, double* start, double* end);
};
