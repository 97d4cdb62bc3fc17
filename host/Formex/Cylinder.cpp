/*
 * Evaluates a cylinder from an angle and a length, finds the nearest point on it, and transforms
 * or offsets it. The formulas need x, y and the axis to be perpendicular unit vectors: one
 * constructor derives them from the axis, the other takes them as given. The inward flag reverses
 * the normal, and with it the sign of distances and the effect of an offset.
 */
#include "Formex/Cylinder.h"

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <numbers>

A_CLASS_DEF(Cylinder, Surface, A_CREATE)
A_FIELDS(Cylinder, 1, A_F(m_x), A_F(m_y), A_F(m_axis), A_F(m_center), A_F(m_radius), A_F(m_isInward))

Cylinder::Cylinder(const XYZ& center, const XYZ& axis, double radius)
    : m_x(getOrientedOrthoVecFrom(axis)),
      m_y(vecCross(axis.unit(), m_x)),
      m_axis(axis.unit()),
      m_center(center),
      m_radius(radius) {}

int Cylinder::surfaceType() const { return SurfaceType::Cylinder; }

void Cylinder::evaluate(UV uv, XYZOut point, XYZOut normal, XYZOut du, XYZOut dv) const {
    double cosine = std::cos(uv.u), sine = std::sin(uv.u);
    XYZ out = cosine * m_x + sine * m_y;
    if (point)
        point = m_center + m_radius * out + uv.v * m_axis;
    // Taken from the flag, not from du and dv, so it also holds for a left-handed frame.
    if (normal)
        normal = m_isInward ? -out : out;
    if (du)
        du = m_radius * (cosine * m_y - sine * m_x);
    if (dv)
        dv = m_axis;
}

Err Cylinder::projectPntToSurf(const XYZ& point, UV* uv, double* distance, XYZOut projected) const {
    XYZ from = point - m_center;
    double u = vecDot(from, m_x), v = vecDot(from, m_y), away = std::hypot(u, v);
    if (away <= kVecTolerance)
        return Err_Failure;  // on the axis, all directions are equally near
    UV at(std::atan2(v, u), vecDot(from, m_axis));
    if (Envelope used; !getEnvelope(&used)) {  // use the turn that contains the used part
        double middle = (used.getMin().u + used.getMax().u) / 2;
        // With a used range of pi to 3 pi, the middle is 2 pi. An angle of -pi/2 is 1.25 turns
        // away, which rounds to 1 and gives 3 pi/2.
        at.u += getPeriodU() * std::round((middle - at.u) / getPeriodU());
    }
    if (uv)
        *uv = at;
    if (distance)
        *distance = m_isInward ? m_radius - away : away - m_radius;
    if (projected)
        projected = getPoint(at);
    return Err_Success;
}

bool Cylinder::isParallelToVec(const XYZ& direction) const { return vecsAreParallel(direction, m_axis) != 0; }

Err Cylinder::transform(const Trf& trf) {
    double scale = 1;
    // Other transforms would make the circle an ellipse. Nothing has changed yet at this point.
    if (!trf.isConformal(&scale))
        return Err_InvalidInput;
    m_x = trf.mapVector(m_x) / scale;
    m_y = trf.mapVector(m_y) / scale;
    m_axis = trf.mapVector(m_axis) / scale;
    m_center = trf.mapPoint(m_center);
    m_radius *= scale;
    // v is a length and scales, while u is an angle and doesn't.
    if (const Envelope used = getEnvelope(); scale != 1 && !used.isEmpty())
        setEnvelope(Envelope({used.getMin().u, scale * used.getMin().v}, {used.getMax().u, scale * used.getMax().v}));
    return Err_Success;
}

Owner<Surface> Cylinder::offset(double distance, Err* err) const {
    // Moves along the normal: an inward cylinder of radius 5 offset by 2 gets radius 3, and by 5
    // it fails.
    const double radius = m_radius + (m_isInward ? -distance : distance);
    bool ok = radius > kVecTolerance;
    if (err)
        *err = ok ? Err_Success : Err_Failure;
    if (!ok)
        return nullptr;
    Owner<Cylinder> result(new Cylinder(*this));
    result->m_radius = radius;
    return result;
}

double Cylinder::getPeriodU() const { return 2 * std::numbers::pi; }
