// The curve driver of line-based components.
#include "CurveDrivers/CurveBasedFamInstCurveDriver.h"
#include "Ostrel/ADDTable.h"

A_CLASS_DEF(CurveBasedFamInstCurveDriver, GenFamInstCurveDriver, A_CREATE)
A_FIELDS(CurveBasedFamInstCurveDriver, 1)
