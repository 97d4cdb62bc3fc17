/*
 * Implements the tolerance-based vector tests, normalization and angles. The parallel and
 * orthogonal tests share two helpers that differ between callers only in the accepted sine, and
 * the signed angles share a helper that brings them into a full turn. Functions that need a
 * direction normalize it through vecUnit, which refuses vectors without a usable length.
 */
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr double kPi = std::numbers::pi;
constexpr double kSine = 1e-6, kSineExact = kVecTolerance, kSineApprox = 0.1 * kPi / 180;

// Null vectors are neither parallel nor orthogonal to anything.
int parallelSense(const XYZ& a, const XYZ& b, double sine) {
    // The cross product's length is the sine times both lengths, so this compares sines without
    // dividing. The negated comparison makes NaN count as not parallel.
    double lengths = vecLength(a) * vecLength(b);
    if (vecIsNull(a) || vecIsNull(b) || !(vecLength(vecCross(a, b)) <= sine * lengths))
        return 0;
    return vecDot(a, b) > 0 ? 1 : -1;
}
bool areOrthogonal(const XYZ& a, const XYZ& b, double sine) {
    return !vecIsNull(a) && !vecIsNull(b) && std::fabs(vecDot(a, b)) <= sine * vecLength(a) * vecLength(b);
}
// Angles just below a full turn become 0, so that rounding noise around 0 doesn't yield almost 2
// pi: -1e-12 gives 0, while -pi/2 gives 3 pi/2.
double inFullTurn(double angle) {
    if (angle < 0)
        angle += 2 * kPi;
    return angle < kVecTolerance || angle > 2 * kPi - kVecTolerance ? 0 : angle;
}
}  // namespace

bool XYZ::isZero() const { return vecIsNull(*this); }
// Tests the squared length, so the length itself may be off by about 5e-10.
bool XYZ::isUnit() const { return almostEqual(vecDot(*this, *this), 1); }
XYZ XYZ::unit() const {
    XYZ v = *this;
    vecUnit(&v);
    return v;
}

bool vecIsNull(const XYZ& v, double tolerance) { return vecAlmostEqual(v, XYZ(), tolerance); }
bool vecIsNull2d(const XYZ& v, double tolerance) { return vecAlmostEqual2d(v, XYZ(), tolerance); }
bool vecAlmostEqual(const XYZ& a, const XYZ& b, double tolerance) {
    return vecAlmostEqual2d(a, b, tolerance) && std::fabs(a.z - b.z) <= tolerance;
}
bool vecAlmostEqual2d(const XYZ& a, const XYZ& b, double tolerance) {
    return std::fabs(a.x - b.x) <= tolerance && std::fabs(a.y - b.y) <= tolerance;
}

Err vecUnit(XYZOut v) {
    XYZ old = v.get();
    double length = vecLength(old);
    // The length is also unusable if a component is NaN or if its square overflows.
    if (vecIsNull(old) || !std::isfinite(length))
        return Err_Failure;
    v = old / length;
    return Err_Success;
}

Err vecCrossUnit(const XYZ& a, const XYZ& b, XYZOut result) {
    // Works on a local copy, so the result may be one of the inputs and stays unchanged on
    // failure.
    XYZ cross = vecCross(a, b);
    if (vecUnit(&cross))
        return Err_Failure;
    result = cross;
    return Err_Success;
}

Err vecDecompose(const XYZ& v, const XYZ& direction, XYZOut along, XYZOut across) {
    XYZ unit = direction;
    if (vecUnit(&unit))
        return Err_Failure;
    XYZ part = vecDot(v, unit) * unit, rest = v - part;  // computed first, because v may be one of the outputs
    if (along)
        along = part;
    if (across)
        across = rest;
    return Err_Success;
}

int vecsAreParallel(const XYZ& a, const XYZ& b) { return parallelSense(a, b, kSine); }
int vecsAreParallelExact(const XYZ& a, const XYZ& b) { return parallelSense(a, b, kSineExact); }
int vecsAreParallelApprox(const XYZ& a, const XYZ& b) { return parallelSense(a, b, kSineApprox); }
bool vecsAreOrthogonal(const XYZ& a, const XYZ& b) { return areOrthogonal(a, b, kSine); }
bool vecsAreOrthogonalExact(const XYZ& a, const XYZ& b) { return areOrthogonal(a, b, kSineExact); }

// Unlike an arc cosine, atan2 stays accurate near 0 and pi and needs no unit vectors.
double vecAngle(const XYZ& from, const XYZ& to) { return std::atan2(vecLength(vecCross(from, to)), vecDot(from, to)); }
double vecAngle(const XYZ& from, const XYZ& to, const XYZ& normal) {
    // Ignores the components along the normal.
    XYZ n = normal.unit();
    XYZ u = from - vecDot(from, n) * n, v = to - vecDot(to, n) * n;
    // With a unit normal, the volume is the signed sine times the lengths of u and v. From x to -y
    // about z it is -1 and the dot product 0, which gives 3 pi/2.
    return inFullTurn(std::atan2(vecVolume(u, v, n), vecDot(u, v)));
}
double vecAngle2d(const XYZ& from, const XYZ& to) {
    return inFullTurn(std::atan2(from.x * to.y - from.y * to.x, from.x * to.x + from.y * to.y));
}

XYZ vecGetBasis(int axis) { return {axis == 0 ? 1.0 : 0.0, axis == 1 ? 1.0 : 0.0, axis == 2 ? 1.0 : 0.0}; }
int vecGetBaseIndex(const XYZ& v) {
    for (int axis = 0; axis < 3; ++axis)
        if (vecsAreParallel(v, vecGetBasis(axis)))
            return axis;
    return -1;
}

XYZ getOrientedOrthoVecFrom(const XYZ& v) {
    XYZ unit = v.unit(), left(-unit.y, unit.x, 0);
    if (vecLength(left) > kSine)
        return left / vecLength(left);
    // Here v is vertical or null. Removing the component along v keeps the result perpendicular
    // even if v leans slightly.
    return (vecGetBasis(0) - unit.x * unit).unit();
}
