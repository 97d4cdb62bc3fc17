/*
 * Evaluates, edits and projects onto arcs given by a center, two perpendicular unit vectors and a
 * radius. The curve parameter is the angle in radians from x towards y, and the inherited m_params
 * hold the start and end angles. The normal follows from x and y, so changing these also changes
 * the direction of travel.
 */
#include "Pictal/GArc.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <numbers>

A_CLASS_DEF(GArc, GCurve, A_CREATE)
A_FIELDS(GArc, 1, A_F(m_center), A_F(m_x), A_F(m_y), A_F(m_radius))

namespace {
constexpr double kPeriod = 2 * std::numbers::pi;
}

GArc::GArc(const XYZ& center, const XYZ& x, const XYZ& y, double radius, double startAngle, double endAngle)
    : m_center(center), m_x(x), m_y(y), m_radius(radius) {
    m_params[0] = startAngle;
    m_params[1] = endAngle;
}

GArc GArc::circle(const XYZ& center, const XYZ& normal, double radius) {
    XYZ x = getOrientedOrthoVecFrom(normal);
    // Normal cross x gives the y for which getNorm returns the unit normal again.
    return GArc(center, x, vecCross(normal.unit(), x), radius, 0, kPeriod);
}

Owner<GArc> GArc::throughPoints(const XYZ& start, const XYZ& middle, const XYZ& end) {
    XYZ a = middle - start, b = end - start, normal = vecCross(a, b);
    double size = vecDot(normal, normal);
    // Also true if two of the points coincide. The limit is relative to the lengths, so it bounds
    // the sine between both chords.
    if (!(std::sqrt(size) > kVecTolerance * vecLength(a) * vecLength(b)) || size == 0)
        return nullptr;
    // The circumcenter formula. For (0,0), (1,1) and (2,0), the normal is (0,0,-2) and the offset
    // (8,0,0) / 8, so the center is (1,0).
    XYZ center = start + vecCross(vecDot(a, a) * b - vecDot(b, b) * a, normal) / (2 * size);
    double radius = vecDist(center, start);
    XYZ x = (start - center) / radius, z = normal.unit();
    // Since x points to the start, the arc begins at 0. The normal's sense makes it pass through
    // the middle point before the end.
    return Owner<GArc>(new GArc(center, x, vecCross(z, x), radius, 0, vecAngle(x, end - center, z)));
}

void GArc::getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut center) const {
    if (x)
        x = m_x;
    if (y)
        y = m_y;
    if (normal)
        normal = getNorm();
    if (center)
        center = m_center;
}

bool GArc::isParamCyclic(double* period) const {
    if (period)
        *period = kPeriod;
    return true;
}

void GArc::evaluateRaw(double param, XYZOut point, XYZOut derivative, XYZOut second) const {
    double cosine = m_radius * std::cos(param), sine = m_radius * std::sin(param);
    XYZ out = cosine * m_x + sine * m_y;
    if (point)
        point = m_center + out;
    if (derivative)
        derivative = cosine * m_y - sine * m_x;
    if (second)
        second = -out;
}

// Negating both y and the angles keeps the points in place: 0 to pi/2 becomes -pi/2 to 0. The swap
// keeps the angles ascending, and the normal reverses.
void GArc::flip() {
    std::swap(m_params[0], m_params[1]);
    m_params[0] = -m_params[0];
    m_params[1] = -m_params[1];
    m_y = -m_y;
}

Owner<GCurve> GArc::offset(double distance, const XYZ& normal) const {
    int sense = vecsAreParallel(getNorm(), normal);
    // A normal opposite to the arc's own turns growth into shrinking: radius 5 and distance 2 give
    // 3.
    double radius = m_radius + sense * distance;
    if (!sense || !(radius > kVecTolerance))
        return nullptr;
    Owner<GArc> result = copy();
    result->m_radius = radius;
    return result;
}

Err GArc::getPlaneNormal(XYZ* normal) const {
    *normal = getNorm();
    return Err_Success;
}

Err GArc::transform(const Trf& trf) {
    double scale = 1;
    // Other transforms could turn the circle into an ellipse. The arc is still unchanged here.
    if (!trf.isConformal(&scale))
        return Err_InvalidInput;
    m_center = trf.mapPoint(m_center);
    // Dividing by the scale keeps x and y unit vectors; the radius takes the scale instead.
    m_x = trf.mapVector(m_x) / scale;
    m_y = trf.mapVector(m_y) / scale;
    m_radius *= scale;
    return Err_Success;
}

Err GArc::projectRaw(const XYZ& point, double near, double* param) const {
    double u = vecDot(point - m_center, m_x), v = vecDot(point - m_center, m_y);
    if (std::hypot(u, v) <= kVecTolerance)
        return Err_Failure;  // on the axis, all points are equally near
    double angle = std::atan2(v, u);
    *param = angle + kPeriod * std::round((near - angle) / kPeriod);
    return Err_Success;
}
