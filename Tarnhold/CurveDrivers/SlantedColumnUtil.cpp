#include "CurveDrivers/SlantedColumnUtil.h"

#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Pictal/GCurve.h"

// Ends are not cut back yet: the geometry fills the whole line.
Err SlantedColumnUtil::getColumnCurveAndEndParams(const FamilyInstance* column, Owner<GCurve>* curve, double* start,
                                                  double* end) {
    const StructColumnCurveDriver* driver = asKindOf<StructColumnCurveDriver>(column->getCurveDriver());
    if (!driver || !driver->getCurve())
        return Err_Failure;
    *curve = driver->getCurve()->copy();
    *start = 0.0;
    *end = (*curve)->exactLengthSlowlyComputed();
    return Err_Success;
}
