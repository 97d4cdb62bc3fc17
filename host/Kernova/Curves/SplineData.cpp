/*
 * Registers the spline data class with its stored curve and finds that curve for writing when a
 * driver's control data is a spline.
 */
#include "Kernova/Curves/SplineData.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ADDTable.h"

A_CLASS_DEF(SplineData, AObject, A_CREATE)
A_FIELDS(SplineData, 1, A_F(m_oCurve))

GCurve* TempSplineUtil::getGeomCurveForWrite(CurveDriver* driver) {
    const auto* data = driver ? asKindOf<const SplineData>(driver->getControlData()) : nullptr;
    return data ? const_cast<SplineData*>(data)->m_oCurve.get() : nullptr;
}
