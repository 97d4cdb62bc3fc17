// A plane with a frame: u runs along its x vector, v along its y vector. The default is the xy plane.
#pragma once

#include "Formex/Surface.h"
#include "Ostrel/Trf.h"

class Plane : public Surface {
    A_CLASS(Plane)
public:
    Plane() = default;
    Plane(const XYZ& x, const XYZ& y, const XYZ& normal, const XYZ& origin)
        : m_x(x), m_y(y), m_norm(normal), m_origin(origin) {}
    explicit Plane(const Trf& frame) : Plane(frame.getX(), frame.getY(), frame.getZ(), frame.getOrigin()) {}
    Plane(const XYZ& normal, const XYZ& point) { setArbitraryPlane(normal, point); }

    // Each output may be null.
    void getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut origin) const;
    // Null keeps the old value.
    void setVecs(const XYZ* x, const XYZ* y, const XYZ* normal, const XYZ* origin);
    const XYZ& getX() const { return m_x; }
    const XYZ& getY() const { return m_y; }
    const XYZ& getNorm() const { return m_norm; }
    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getOrigin_() const { return m_origin; }
    // The axes are arbitrary. A null normal fails and changes nothing.
    Err setArbitraryPlane(const XYZ& normal, const XYZ& point);
    void assign(const Plane& other, bool withEnvelope = true);
    Trf getFrame() const;
    bool isLeftHanded() const { return vecVolume(m_x, m_y, m_norm) < 0; }  // for instance after mirroring

    double signedDistance(const XYZ& point) const { return vecDot(m_norm, point - m_origin); }
    UV toUV(const XYZ& point) const { return {vecDot(m_x, point - m_origin), vecDot(m_y, point - m_origin)}; }
    XYZ toPoint(UV uv) const { return m_origin + uv.u * m_x + uv.v * m_y; }
    Plane offset(double distance) const;

    // Surface
    int surfaceType() const override;
    Owner<Plane> copy(bool withEnvelope = true) const;
    void evaluate(UV uv, XYZOut point, XYZOut normal = nullptr, XYZOut du = nullptr,
                  XYZOut dv = nullptr) const override;
    Err projectPntToSurf(const XYZ& point, UV* uv, double* distance = nullptr,
                         XYZOut projected = nullptr) const override;
    bool isParallelToVec(const XYZ& direction) const override;
    Err transform(const Trf& trf) override;
    Owner<Surface> offset(double distance, Err* err) const override;

private:
    Surface* copy_() const override { return new Plane(*this); }
    XYZ m_x = {1, 0, 0}, m_y = {0, 1, 0}, m_norm = {0, 0, 1}, m_origin;
};
