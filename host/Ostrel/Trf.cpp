/*
 * Builds, combines, inverts and analyses affine maps, which apply a 3x3 linear part and then add
 * an origin. The linear part is stored row by row, with the images of the axes as its columns.
 * Functions that can fail work on local values and write their results last, so a failure leaves
 * the target unchanged. The functions that find a map between two frames all go through findTrf().
 */
#include "Ostrel/Trf.h"

#include "Ostrel/VecOps.h"

#include <algorithm>

namespace {
// The result must not overlap a or b, which are still read while it is written. Callers therefore
// pass a local array.
void multiply(const double* a, const double* b, double* result) {
    for (int row = 0; row < 3; ++row)
        for (int col = 0; col < 3; ++col)
            result[3 * row + col] = a[3 * row] * b[col] + a[3 * row + 1] * b[3 + col] + a[3 * row + 2] * b[6 + col];
}
// A right-handed frame whose x axis is the first direction, with the second direction on the side of the y axis.
Err makeFrame(const XYZ& first, const XYZ& second, Trf* frame) {
    // For (2,0,0) and (1,1,0), x is (1,0,0), z is (0,0,1) and y = z × x is (0,1,0). The lengths of
    // the inputs are lost.
    XYZ x = first, z;
    if (vecUnit(&x) || !vecsAreParallel(second, second) || vecsAreParallelExact(first, second) ||
        vecCrossUnit(x, second.unit(), &z))
        return Err_Failure;
    *frame = Trf(x, vecCross(z, x), z, XYZ());
    return Err_Success;
}
}  // namespace

Trf::Trf(const XYZ& x, const XYZ& y, const XYZ& z, const XYZ& origin) {
    setVec(0, x);
    setVec(1, y);
    setVec(2, z);
    setOrigin(origin);
}

void Trf::setVec(int axis, const XYZ& image) {
    for (int row = 0; row < 3; ++row)
        m_values[3 * row + axis] = image[row];
}

// The second map is applied first, so its origin is mapped by the first one. The local product
// allows the result to be one of the factors.
void Trf::concatTrf(const Trf& first, const Trf& second, Trf* result) {
    Trf product;
    multiply(first.m_values, second.m_values, product.m_values);
    product.setOrigin(first.mapPoint(second.getOrigin()));
    *result = product;
}

// The result keeps its own origin.
void Trf::concatLinearParts(const Trf& first, const Trf& second, Trf* result) {
    double product[9];
    multiply(first.m_values, second.m_values, product);
    std::copy(product, product + 9, result->m_values);
}

// Scales before this map is applied, so the origin stays. scaleLeft() scales afterwards and
// includes the origin: with factor 2, (1,2,3) becomes (2,4,6).
void Trf::scaleRight(double factor) {
    for (int i = 0; i < 9; ++i)
        m_values[i] *= factor;
}

void Trf::scaleLeft(double factor) {
    for (double& value : m_values)
        value *= factor;
}

Trf Trf::invert(Err* err) const {
    XYZ x = getX(), y = getY(), z = getZ();
    // The volume is compared with the product of the column lengths, so small scales aren't
    // mistaken for flat maps: a uniform scale of 0.001 gives 1e-9 for both.
    double volume = det(), size = vecLength(x) * vecLength(y) * vecLength(z);
    bool ok = std::isfinite(volume) && std::fabs(volume) > 1e-12 * size && size > 0;
    if (err)
        *err = ok ? Err_Success : Err_Failure;
    if (!ok)
        return Trf();
    // The rows of the inverse are the cross products of the columns.
    XYZ rows[3] = {vecCross(y, z) / volume, vecCross(z, x) / volume, vecCross(x, y) / volume};
    Trf inverse;
    for (int row = 0; row < 3; ++row)
        XYZOut(inverse.m_values + 3 * row) = rows[row];
    // Undoes the translation after the linear part: doubling with origin (2,0,0) has an inverse
    // that halves, with origin (-1,0,0).
    inverse.setOrigin(-inverse.mapVector(getOrigin()));
    return inverse;
}

Err Trf::setToRotation(const XYZ& axis, double angle) { return setToRotationAtPoint(XYZ(), axis, angle); }

Err Trf::setToRotationAtPoint(const XYZ& point, const XYZ& axis, double angle) {
    XYZ unit = axis;
    if (vecUnit(&unit) || !std::isfinite(angle))
        return Err_Failure;
    double sine = std::sin(angle), cosine = std::cos(angle);
    Trf turn;
    // Rodrigues' formula, applied to each basis vector; unit[i] is its dot product with the axis.
    // A quarter turn about z takes x to y.
    for (int i = 0; i < 3; ++i) {
        XYZ v = vecGetBasis(i);
        turn.setVec(i, cosine * v + sine * vecCross(unit, v) + (1 - cosine) * unit[i] * unit);
    }
    // Keeps the point fixed. For a quarter turn about z at (1,0,0), the linear part gives (0,1,0),
    // so the origin becomes (1,-1,0).
    turn.setOrigin(point - turn.mapVector(point));
    *this = turn;
    return Err_Success;
}

Err Trf::setMirrorTrf(const XYZ& planeOrigin, const XYZ& planeNormal) {
    XYZ normal = planeNormal;
    if (vecUnit(&normal))
        return Err_Failure;
    Trf mirror;
    for (int i = 0; i < 3; ++i)
        mirror.setVec(i, vecGetBasis(i) - 2 * normal[i] * normal);
    // For the plane z = 3 the origin is (0,0,6), so z = 1 goes to -1 + 6 = 5.
    mirror.setOrigin(2 * vecDot(planeOrigin, normal) * normal);
    *this = mirror;
    return Err_Success;
}

Err Trf::setToMinimalTransform(const XYZ& fromDirection, const XYZ& toDirection, const XYZ& fromPoint,
                               const XYZ& toPoint) {
    if (vecIsNull(fromDirection) || vecIsNull(toDirection))
        return Err_Failure;
    XYZ axis = vecCross(fromDirection.unit(), toDirection.unit());
    double angle = vecAngle(fromDirection, toDirection);
    Trf turn;
    // The cross product vanishes for equal and for opposite directions. Opposite ones need half a
    // turn about some orthogonal axis; for equal ones the angle is about 0 and the rotation is
    // skipped.
    if (vecIsNull(axis))
        axis = getOrientedOrthoVecFrom(fromDirection);
    if (angle > kVecTolerance && turn.setToRotation(axis, angle))
        return Err_Failure;
    turn.setOrigin(toPoint - turn.mapVector(fromPoint));
    *this = turn;
    return Err_Success;
}

// Goes back through `from` and then applies `to`, so `from` must be invertible.
Err Trf::findTrf(const Trf& from, const Trf& to, Trf* result) {
    Err err;
    Trf inverse = from.invert(&err);
    if (!err)
        concatTrf(to, inverse, result);
    return err;
}

Err Trf::findRigidBodyTrf(const XYZ& fromPoint, const XYZ& fromFirst, const XYZ& fromSecond, const XYZ& toPoint,
                          const XYZ& toFirst, const XYZ& toSecond, Trf* result) {
    Trf from, to;
    if (makeFrame(fromFirst, fromSecond, &from) || makeFrame(toFirst, toSecond, &to))
        return Err_Failure;
    from.setOrigin(fromPoint);
    to.setOrigin(toPoint);
    return findTrf(from, to, result);
}

// The cross products supply the third axis that inversion needs. Lengths matter here: if unit axes
// are mapped to axes of length 2, the normal direction is stretched by 4.
Err Trf::findPlaneMappingTrf(const XYZ& fromOrigin, const XYZ& fromX, const XYZ& fromY, const XYZ& toOrigin,
                             const XYZ& toX, const XYZ& toY, Trf* result) {
    return findTrf(Trf(fromX, fromY, vecCross(fromX, fromY), fromOrigin), Trf(toX, toY, vecCross(toX, toY), toOrigin),
                   result);
}

bool Trf::isTranslation(double tolerance) const {
    Trf linear = *this;
    linear.setOrigin(XYZ());
    return linear.isIdentity(tolerance);
}

bool Trf::isEqual(const Trf& other, double tolerance) const {
    return std::equal(m_values, m_values + 12, other.m_values,
                      [=](double a, double b) { return std::fabs(a - b) <= tolerance; });
}

// The columns must be orthogonal and equally long. The negated comparisons also reject NaN. The
// scale is always positive; mirroring is reported separately.
bool Trf::isConformal(double* scale, bool* mirrored) const {
    XYZ x = getX(), y = getY(), z = getZ();
    double length = vecLength(x), slack = kVecTolerance * std::max(1.0, length);
    if (!(length > kVecTolerance) || !(std::fabs(vecLength(y) - length) <= slack) ||
        !(std::fabs(vecLength(z) - length) <= slack) || !vecsAreOrthogonalExact(x, y) ||
        !vecsAreOrthogonalExact(y, z) || !vecsAreOrthogonalExact(z, x))
        return false;
    if (scale)
        *scale = length;
    if (mirrored)
        *mirrored = det() < 0;
    return true;
}

Err Trf::extractRotationAxisAndAngle(XYZOut axis, double* angle) const {
    double scale = 1;
    bool mirrored = false;
    if (!isConformal(&scale, &mirrored))
        return Err_Failure;
    Trf turn = *this;
    // Removes the scale. Negating all three axes turns a mirrored map into a rotation:
    // diag(1,1,-1) becomes diag(-1,-1,1), half a turn about z.
    turn.scaleRight((mirrored ? -1 : 1) / scale);
    const double* m = turn.m_values;
    XYZ twice(m[7] - m[5], m[2] - m[6], m[3] - m[1]);  // the axis multiplied by 2 sin(angle)
    // The trace is 1 + 2 cos(angle), so atan2 gets twice the sine and twice the cosine. The angle
    // lies between 0 and pi; the axis carries the sense of rotation. Without a turn there is no
    // axis, hence the failure below.
    double turned = std::atan2(vecLength(twice), m[0] + m[4] + m[8] - 1);
    if (turned <= kVecTolerance)
        return Err_Failure;
    if (vecLength(twice) <= 1e-6) {
        // For half a turn, matrix + identity equals twice the outer product of the axis with itself. Its longest column
        // is the most accurate.
        twice = XYZ();
        for (int i = 0; i < 3; ++i)
            if (XYZ column = turn.getVec(i) + vecGetBasis(i); vecLength(column) > vecLength(twice))
                twice = column;
    }
    if (vecUnit(&twice))
        return Err_Failure;
    if (axis)
        axis = twice;
    if (angle)
        *angle = turned;
    return Err_Success;
}
