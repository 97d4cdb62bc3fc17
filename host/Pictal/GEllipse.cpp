/*
 * Evaluates, reverses and transforms an ellipse with the formula center + cos(t) * radiusX * x +
 * sin(t) * radiusY * y. The axes, radii and parameter range depend on each other, so a method that
 * turns or flips an axis also adjusts the parameters to keep the same points.
 */
#include "Pictal/GEllipse.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <numbers>

A_CLASS_DEF(GEllipse, GCurve, A_CREATE)
A_FIELDS(GEllipse, 1, A_F(m_center), A_F(m_x), A_F(m_y), A_F(m_radiusX), A_F(m_radiusY))

GEllipse::GEllipse(const XYZ& center, const XYZ& x, const XYZ& y, double radiusX, double radiusY, double start,
                   double end)
    : m_center(center), m_x(x), m_y(y), m_radiusX(radiusX), m_radiusY(radiusY) {
    m_params[0] = start;
    m_params[1] = end;
    // Subtracting pi/2 makes up for the quarter turn of the axes. With radii 1 and 2, the point 2
    // * y from the center moves from parameter pi/2 to 0.
    if (radiusX < radiusY) {  // the longer axis first
        m_x = y;
        // Needs the argument x, because m_x already holds y.
        m_y = -x;
        std::swap(m_radiusX, m_radiusY);
        for (double& param : m_params)
            param -= std::numbers::pi / 2;
    }
}

void GEllipse::getVecs(XYZOut x, XYZOut y, XYZOut normal, XYZOut center) const {
    if (x)
        x = m_x;
    if (y)
        y = m_y;
    if (normal)
        normal = vecCross(m_x, m_y);
    if (center)
        center = m_center;
}

bool GEllipse::isParamCyclic(double* period) const {
    if (period)
        *period = 2 * std::numbers::pi;
    return true;
}

void GEllipse::evaluateRaw(double param, XYZOut point, XYZOut derivative, XYZOut second) const {
    XYZ x = m_radiusX * m_x, y = m_radiusY * m_y;
    double cosine = std::cos(param), sine = std::sin(param);
    if (point)
        point = m_center + cosine * x + sine * y;
    if (derivative)
        derivative = cosine * y - sine * x;
    if (second)
        second = -(cosine * x + sine * y);
}

// Negating and swapping keeps the range ascending: [0, 1] becomes [-1, 0]. The negated y cancels
// the changed sign of the sine, so the old end point is now the start.
void GEllipse::flip() {
    std::swap(m_params[0], m_params[1]);
    m_params[0] = -m_params[0];
    m_params[1] = -m_params[1];
    m_y = -m_y;
}

Owner<GCurve> GEllipse::offset(double, const XYZ&) const { return nullptr; }  // the result wouldn't be an ellipse

Err GEllipse::getPlaneNormal(XYZ* normal) const {
    *normal = vecCross(m_x, m_y);
    return Err_Success;
}

Err GEllipse::transform(const Trf& trf) {
    double scale = 1;
    if (!trf.isConformal(&scale))
        return Err_InvalidInput;
    m_center = trf.mapPoint(m_center);
    // Dividing by the scale keeps the axes' length, so only the radii grow.
    m_x = trf.mapVector(m_x) / scale;
    m_y = trf.mapVector(m_y) / scale;
    m_radiusX *= scale;
    m_radiusY *= scale;
    return Err_Success;
}
