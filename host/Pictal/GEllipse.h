// An elliptical arc or a whole ellipse.
#pragma once

#include "Pictal/GCurve.h"

// Describes an ellipse by its center, two axes and two radii, with the parameter range inherited
// from GCurve. The constructor moves the longer radius to x, so the getters can return other axes
// and radii than those passed in. Evaluation and the search for turns both read these members
// directly.
class GEllipse : public GCurve {
    A_CLASS(GEllipse)
public:
    GEllipse() = default;
    GEllipse(const XYZ& center, const XYZ& x, const XYZ& y, double radiusX, double radiusY, double start, double end);

    const XYZ& getCenter() const { return m_center; }
    void getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut center = nullptr) const;
    double getRadiusX() const { return m_radiusX; }
    double getRadiusY() const { return m_radiusY; }

    // GCurve
    int curveType() const override { return CurveType::ClosedCurve; }
    bool isParamCyclic(double* period = nullptr) const override;
    void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr, XYZOut second = nullptr) const override;
    void flip() override;
    Owner<GCurve> offset(double distance, const XYZ& normal) const override;
    Err getPlaneNormal(XYZ* normal) const override;
    Err transform(const Trf& trf) override;

protected:
    // Along the direction, the curve turns where tan(t) equals the second projection divided by
    // the first. With projections 3 and 0, that is at 0 and pi.
    void findTurns_(const XYZ& direction, std::vector<double>* params) const override {
        findRoundTurns_(m_radiusX * vecDot(m_x, direction), m_radiusY * vecDot(m_y, direction), params);
    }
    GEllipse* copy_() const override { return new GEllipse(*this); }

private:
    XYZ m_center, m_x = {1, 0, 0}, m_y = {0, 1, 0};
    double m_radiusX = 1, m_radiusY = 1;
};
