/*
 * Implements a plane whose parameters are coordinates along its x and y vectors. Evaluation and
 * projection rest on toPoint and toUV, which undo each other only if x and y are perpendicular
 * unit vectors. setArbitraryPlane creates such a frame and transform preserves it, while setVecs
 * stores its input unchecked.
 */
#include "Formex/Plane.h"

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

A_CLASS_DEF(Plane, Surface, A_CREATE)
A_FIELDS(Plane, 1, A_F(m_x), A_F(m_y), A_F(m_norm), A_F(m_origin))

// ---- The frame ----------------------------------------------------------------------------------------------------

void Plane::getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut origin) const {
    // Each output tests as false if the caller passed none; assigning to it writes the caller's
    // vector.
    if (x)
        x = m_x;
    if (y)
        y = m_y;
    if (normal)
        normal = m_norm;
    if (origin)
        origin = m_origin;
}

void Plane::setVecs(const XYZ* x, const XYZ* y, const XYZ* normal, const XYZ* origin) {
    if (x)
        m_x = *x;
    if (y)
        m_y = *y;
    if (normal)
        m_norm = *normal;
    if (origin)
        m_origin = *origin;
}

Err Plane::setArbitraryPlane(const XYZ& normal, const XYZ& point) {
    XYZ unit = normal;
    if (vecUnit(&unit))
        return Err_Failure;
    m_norm = unit;
    m_x = getOrientedOrthoVecFrom(unit);
    // Normal x x, in this order, gives a right-handed frame.
    m_y = vecCross(m_norm, m_x);
    m_origin = point;
    return Err_Success;
}

void Plane::assign(const Plane& other, bool withEnvelope) {
    *this = other;
    if (!withEnvelope)
        unsetEnvelope();
}

Trf Plane::getFrame() const { return Trf(m_x, m_y, m_norm, m_origin); }

Plane Plane::offset(double distance) const {
    Plane result = *this;
    result.m_origin += distance * m_norm;
    return result;
}

// ---- Surface ------------------------------------------------------------------------------------------------------

int Plane::surfaceType() const { return SurfaceType::Plane; }

Owner<Plane> Plane::copy(bool withEnvelope) const {
    Owner<Plane> result(new Plane);
    result->assign(*this, withEnvelope);
    return result;
}

void Plane::evaluate(UV uv, XYZOut point, XYZOut normal, XYZOut du, XYZOut dv) const {
    if (point)
        point = toPoint(uv);
    if (normal)
        normal = m_norm;
    if (du)
        du = m_x;
    if (dv)
        dv = m_y;
}

Err Plane::projectPntToSurf(const XYZ& point, UV* uv, double* distance, XYZOut projected) const {
    UV at = toUV(point);
    if (uv)
        *uv = at;
    // The distance is signed: negative for points behind the normal.
    if (distance)
        *distance = signedDistance(point);
    if (projected)
        projected = toPoint(at);
    return Err_Success;
}

bool Plane::isParallelToVec(const XYZ& direction) const { return vecsAreOrthogonal(direction, m_norm); }

Err Plane::transform(const Trf& trf) {
    double scale = 1;
    // Tested before any change, so a rejected transformation leaves the plane as it was.
    if (!trf.isConformal(&scale))
        return Err_InvalidInput;
    // Mapped vectors are longer by the scale, so dividing restores unit length. With scale 2, (1,
    // 0, 0) becomes (2, 0, 0) and then (1, 0, 0) again. The origin is a point and keeps the full
    // effect.
    m_x = trf.mapVector(m_x) / scale;
    m_y = trf.mapVector(m_y) / scale;
    m_norm = trf.mapVector(m_norm) / scale;
    m_origin = trf.mapPoint(m_origin);
    // u and v are lengths, so with scale 2 a corner at (1, 3) moves to (2, 6). Rotations and
    // translations carry the frame along and leave the envelope valid.
    if (scale != 1 && !getEnvelope().isEmpty())
        setEnvelope(Envelope(scale * getEnvelope().getMin(), scale * getEnvelope().getMax()));
    return Err_Success;
}

Owner<Surface> Plane::offset(double distance, Err* err) const {
    if (err)
        *err = Err_Success;
    // The inner call with one argument is the overload that returns a Plane by value, so this
    // doesn't recurse.
    return Owner<Surface>(new Plane(offset(distance)));
}
