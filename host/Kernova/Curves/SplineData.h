// The data of a curve driver whose element follows a spline: the driving curve has the ends, the spline the shape in
// between.
#pragma once

#include "Pictal/GCurve.h"

class CurveDriver;

class SplineData : public AObject {
    A_CLASS(SplineData)
public:
    explicit SplineData(Owner<GCurve> curve = nullptr) : m_oCurve(std::move(curve)) {}
    const GCurve* getGeomCurve() const { return m_oCurve.get(); }  // null if there is no shape yet

private:
    friend struct TempSplineUtil;
    Owner<GCurve> m_oCurve;
};

// For callers that are about to change the spline and have called `preTouch` on the element.
struct TempSplineUtil {
    static GCurve* getGeomCurveForWrite(CurveDriver* driver);  // null if the driver has no spline
};
