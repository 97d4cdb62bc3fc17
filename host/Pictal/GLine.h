// A straight line, bounded or infinite.
#pragma once

#include "Pictal/GCurve.h"

class GLine : public GCurve {
    A_CLASS(GLine)
public:
    GLine() = default;  // degenerate
    GLine(const XYZ& start, const XYZ& end) { setEnds(start, end); }
    static GLine unbounded(const XYZ& point, const XYZ& direction);

    const XYZ& getOrigin() const { return m_origin; }        // the point with raw parameter 0
    const XYZ& getDirection() const { return m_direction; }  // a unit vector
    void setEnds(const XYZ& start, const XYZ& end);
    // The same, but keeps the raw parameters of elements along the line. They stay in place when the line is lengthened
    // or shortened, and move with it when it is moved. When it is rotated, they keep their distance from the stationary
    // end.
    void dragEnds(const XYZ& start, const XYZ& end);
    void setEnd(int end, const XYZ& point);
    bool isDegenerate() const { return !(m_params[1] - m_params[0] > kVecTolerance); }
    void assign(const GLine& other) { *this = other; }
    Owner<GLine> copy() const { return Owner<GLine>(copy_()); }

    // GCurve
    int curveType() const override { return CurveType::Line; }
    void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr, XYZOut second = nullptr) const override;
    double approxLength() const override { return m_params[1] - m_params[0]; }
    void flip() override;
    Owner<GCurve> offset(double distance, const XYZ& normal) const override;
    Err transform(const Trf& trf) override;

protected:
    Err projectRaw(const XYZ& point, double near, double* param) const override;
    GLine* copy_() const override { return new GLine(*this); }

private:
    XYZ m_origin, m_direction = {1, 0, 0};
};
