// Vector functions. They all use the same absolute tolerance of 1e-9.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <cmath>
#include <cstddef>

// In feet, or as the sine of an angle. Smaller differences are ignored when comparing positions, lengths and
// directions. With a smaller tolerance, something rotated back and forth would count as changed, so types would
// multiply and regenerations would never end. With a larger one, short edges of fine details would disappear. Solids
// are less accurate and use their own tolerances.
inline constexpr double kVecTolerance = 1e-9;

// An output of three doubles: an XYZ or a plain array.
class XYZOut {
public:
    XYZOut(XYZ* v) : m_at(v ? v->data() : nullptr) {}
    XYZOut(double* v) : m_at(v) {}
    XYZOut(std::nullptr_t) {}
    explicit operator bool() const { return m_at != nullptr; }
    void operator=(const XYZ& v) const {
        m_at[0] = v.x;
        m_at[1] = v.y;
        m_at[2] = v.z;
    }
    XYZ get() const { return XYZ(m_at); }

private:
    double* m_at = nullptr;
};

inline bool almostEqual(double a, double b) { return std::fabs(a - b) <= kVecTolerance; }

inline constexpr double vecDot(const XYZ& a, const XYZ& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline constexpr XYZ vecCross(const XYZ& a, const XYZ& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline constexpr XYZ vecLinCom(double a, const XYZ& u, double b, const XYZ& v) { return a * u + b * v; }
inline constexpr double vecVolume(const XYZ& a, const XYZ& b, const XYZ& c) { return vecDot(vecCross(a, b), c); }
inline double vecLength(const XYZ& v) { return std::sqrt(vecDot(v, v)); }
inline double vecLength2d(const XYZ& v) { return std::hypot(v.x, v.y); }
inline double vecDist(const XYZ& a, const XYZ& b) { return vecLength(a - b); }
inline double vecDist2d(const XYZ& a, const XYZ& b) { return vecLength2d(a - b); }

bool vecIsNull(const XYZ& v, double tolerance = kVecTolerance);
bool vecIsNull2d(const XYZ& v, double tolerance = kVecTolerance);
bool vecAlmostEqual(const XYZ& a, const XYZ& b, double tolerance = kVecTolerance);  // per component
bool vecAlmostEqual2d(const XYZ& a, const XYZ& b, double tolerance = kVecTolerance);

Err vecUnit(XYZOut v);  // fails for a null vector and leaves it unchanged
Err vecCrossUnit(const XYZ& a, const XYZ& b, XYZOut result);

// Splits v into a part along the direction and the rest. Each output may be null.
Err vecDecompose(const XYZ& v, const XYZ& direction, XYZOut along, XYZOut across);

// 1: same direction, -1: opposite, 0: not parallel, or one of them is null.
int vecsAreParallel(const XYZ& a, const XYZ& b);        // sine up to 1e-6
int vecsAreParallelExact(const XYZ& a, const XYZ& b);   // 1e-9
int vecsAreParallelApprox(const XYZ& a, const XYZ& b);  // 0.1 degree
bool vecsAreOrthogonal(const XYZ& a, const XYZ& b);
bool vecsAreOrthogonalExact(const XYZ& a, const XYZ& b);

double vecAngle(const XYZ& from, const XYZ& to);                     // in [0, pi]
double vecAngle(const XYZ& from, const XYZ& to, const XYZ& normal);  // counter-clockwise about the normal, in [0, 2 pi)
double vecAngle2d(const XYZ& from, const XYZ& to);                   // in plan, in [0, 2 pi)

XYZ vecGetBasis(int axis);
int vecGetBaseIndex(const XYZ& v);  // the axis to which it is parallel, in either direction, or -1

// A unit vector perpendicular to v that depends only on v: horizontal and to the left of it, or the x axis if v is
// vertical.
XYZ getOrientedOrthoVecFrom(const XYZ& v);
