// An unbounded circular cylinder: u is the angle from its x vector, v the length along its axis. Its normal points away
// from the axis, or towards it if the flag is set.
#pragma once

#include "Formex/Surface.h"

class Cylinder : public Surface {
    A_CLASS(Cylinder)
public:
    Cylinder() = default;
    Cylinder(const XYZ& center, const XYZ& axis, double radius);
    Cylinder(const XYZ& center, const XYZ& x, const XYZ& y, const XYZ& axis, double radius)
        : m_x(x), m_y(y), m_axis(axis), m_center(center), m_radius(radius) {}

    const XYZ& getX() const { return m_x; }
    const XYZ& getY() const { return m_y; }
    const XYZ& getAxis() const { return m_axis; }
    const XYZ& getCenter() const { return m_center; }
    double getRadius() const { return m_radius; }
    void setInward(bool isInward) { m_isInward = isInward; }
    bool isInward() const { return m_isInward; }

    // Surface
    int surfaceType() const override;
    void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr,
                  XYZOut dv = nullptr) const override;
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr,
                         XYZOut projected = nullptr) const override;
    bool isParallelToVec(const XYZ& direction) const override;
    Err transform(const Trf& trf) override;
    Owner<Surface> offset(double distance, Err* err = nullptr) const override;
    double getPeriodU() const override;

private:
    Surface* copy_() const override { return new Cylinder(*this); }
    XYZ m_x = {1, 0, 0}, m_y = {0, 1, 0}, m_axis = {0, 0, 1}, m_center;
    double m_radius = 1;
    bool m_isInward = false;
};
