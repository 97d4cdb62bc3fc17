// A circular arc or a whole circle, counter-clockwise about its normal. Angle 0 is at its x vector.
#pragma once

#include "Pictal/GCurve.h"

// Represents the arc as a frame in its plane, a radius and the angle range inherited from GCurve.
// Evaluation, projection and turn finding all work with components along x and y, so these must
// stay perpendicular unit vectors.
class GArc : public GCurve {
    A_CLASS(GArc)
public:
    GArc() = default;
    // Stores the values as given, so the caller must supply perpendicular unit vectors.
    GArc(const XYZ& center, const XYZ& x, const XYZ& y, double radius, double startAngle, double endAngle);
    static GArc circle(const XYZ& center, const XYZ& normal, double radius);
    // Null if the three points are on a line.
    static Owner<GArc> throughPoints(const XYZ& start, const XYZ& middle, const XYZ& end);

    const XYZ& getCenter() const { return m_center; }
    const XYZ& getX() const { return m_x; }
    const XYZ& getY() const { return m_y; }
    // Derived, not stored, so it can't disagree with x and y after a flip or a mirroring.
    XYZ getNorm() const { return vecCross(m_x, m_y); }
    void getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut center = nullptr) const;
    double getRadius() const { return m_radius; }
    Owner<GArc> copy() const { return Owner<GArc>(copy_()); }

    // GCurve
    int curveType() const override { return CurveType::Arc; }
    bool isParamCyclic(double* period = nullptr) const override;
    void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr, XYZOut second = nullptr) const override;
    // Exact for an arc: radius 2 from 0 to pi/2 gives pi. The angles must ascend, or it is
    // negative.
    double approxLength() const override { return m_radius * (m_params[1] - m_params[0]); }
    void flip() override;
    Owner<GCurve> offset(double distance, const XYZ& normal) const override;
    Err getPlaneNormal(XYZ* normal) const override;
    Err transform(const Trf& trf) override;

protected:
    Err projectRaw(const XYZ& point, double near, double* param) const override;
    void findTurns_(const XYZ& direction, std::vector<double>* params) const override {
        // The radius is left out because it doesn't change the angles at which the curve turns
        // back along the direction.
        findRoundTurns_(vecDot(m_x, direction), vecDot(m_y, direction), params);
    }
    GArc* copy_() const override { return new GArc(*this); }

private:
    XYZ m_center, m_x = {1, 0, 0}, m_y = {0, 1, 0};
    double m_radius = 1;
};
