// What a curve driver keeps when its element follows a spline: the driving curve has the ends, the spline the shape
// between them.
#pragma once

#include "Pictal/GCurve.h"

class CurveDriver;

class SplineData : public AObject {
    A_CLASS(SplineData)
public:
    explicit SplineData(Owner<GCurve> curve = nullptr) : m_oCurve(std::move(curve)) {}
    const GCurve* getGeomCurve() const { return m_oCurve.get(); }  // null when there is no shape yet

private:
    friend struct TempSplineUtil;
    Owner<GCurve> m_oCurve;
};

// For an element that is about to change its spline, and has pre-touched itself.
struct TempSplineUtil {
    static GCurve* getGeomCurveForWrite(CurveDriver* driver);  // null when the driver keeps no spline
};
