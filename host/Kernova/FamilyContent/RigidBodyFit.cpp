/*
 * Finds a rotation first and a translation last. The spread of the points in both sets picks one
 * of three methods: frame to frame for a single place, line to line with a roll, or a quaternion
 * fit of the positions. Each method yields just a turn, and the caller then moves the centre of
 * the first set onto the centre of the second. Frame directions matter only in the first two
 * methods, where positions alone leave the rotation open.
 */
#include "Kernova/FamilyContent/RigidBodyFit.h"

#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>

namespace {

// The list must not be empty, since the sum is divided by its size.
XYZ getCentre(const Arr<Trf>& frames) {
    XYZ sum;
    for (const Trf& frame : frames)
        sum = sum + frame.getOrigin();
    return sum / frames.size();
}

// The two points farthest apart, and whether all others are on the line between them. Distances below the tolerance
// count as zero.
struct Span {
    // Compares every pair, so the cost grows with the square of the number of frames. On equal
    // distances the first pair found stays.
    explicit Span(const Arr<Trf>& frames) {
        for (int i = 0; i < frames.size(); ++i)
            for (int j = i + 1; j < frames.size(); ++j)
                if (const double distance = vecLength(frames[j].getOrigin() - frames[i].getOrigin());
                    distance > length) {
                    length = distance;
                    first = i;
                    last = j;
                }
        // Leaves before the division by length, which could be zero. The width then stays 0, so
        // isLine() is true for a point as well and isPoint() has to be asked first.
        if (isPoint())
            return;
        const XYZ start = frames[first].getOrigin(), along = (frames[last].getOrigin() - start) / length;
        for (const Trf& frame : frames)
            width = std::max(width, vecLength(vecCross(frame.getOrigin() - start, along)));
    }
    bool isPoint() const { return length <= kVecTolerance; }
    // Relative to the length: points 10 apart allow the others to lie up to 0.00001 beside the
    // line.
    bool isLine() const { return width <= 1e-6 * length; }

    int first = 0, last = 0;
    double length = 0.0, width = 0.0;
};

// The rotation about an axis through the origin that best aligns the first frames with the second ones.
Trf findRoll(const Arr<Trf>& from, const Arr<Trf>& to, const Trf& turn, const XYZ& axis) {
    // Turning a by an angle about the axis changes its dot product with b by the sine and cosine
    // terms summed here, so atan2 of the sums gives the best angle. If X should become Y and Y
    // become -X about Z, the sums are 2 and 0, which gives 90 degrees.
    double sine = 0.0, cosine = 0.0;
    for (int i = 0; i < from.size(); ++i)
        for (int k = 0; k < 3; ++k) {
            const XYZ a = turn.mapVector(from[i].getVec(k)), b = to[i].getVec(k);
            sine += vecDot(axis, vecCross(a, b));
            cosine += vecDot(a, b) - vecDot(a, axis) * vecDot(b, axis);
        }
    Trf roll;
    // If both sums vanish, no angle is better than another and the roll stays the identity.
    if (std::hypot(sine, cosine) > kVecTolerance)
        roll.setToRotation(axis, std::atan2(sine, cosine));
    return roll;
}

Err fitLine(const Arr<Trf>& from, const Arr<Trf>& to, const Span& span, Trf* turn) {
    // The span comes from just one of the sets, so the same two points may coincide in the other
    // one. There is no direction to turn to or from in that case, and the fit fails.
    const XYZ before = from[span.last].getOrigin() - from[span.first].getOrigin();
    XYZ after = to[span.last].getOrigin() - to[span.first].getOrigin();
    if (vecLength(before) <= kVecTolerance || vecUnit(&after) != Err_Success)
        return Err_Failure;
    // Takes the line onto the other line. The roll is applied after it, about the new direction,
    // so it doesn't move the line again. That axis has unit length because vecUnit has normalised
    // it.
    if (const Err err = turn->setToMinimalTransform(before, after, XYZ(), XYZ()))
        return err;
    *turn = findRoll(from, to, *turn, after) * *turn;
    return Err_Success;
}

// Diagonalises the matrix and transforms the vectors accordingly. Each pass reduces the off-diagonal elements.
void diagonalize(double (&m)[4][4], double (&vectors)[4][4]) {
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            vectors[i][j] = i == j;
    constexpr int kMaxPasses = 60;
    // Cyclic Jacobi rotations on a symmetric matrix. Clearing one element can refill another,
    // hence the repeated passes; after the last one the result is used as it is.
    for (int pass = 0; pass < kMaxPasses; ++pass) {
        double beside = 0.0, all = 0.0;
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j)
                (i == j ? all : beside) += m[i][j] * m[i][j];
        if (beside <= 1e-32 * all)
            return;
        for (int p = 0; p < 4; ++p)
            for (int q = p + 1; q < 4; ++q) {
                if (m[p][q] == 0.0)
                    continue;
                // Picks the smaller of the two angles that clear m[p][q], at most 45 degrees. With
                // 2 on the diagonal and 1 beside it, ratio is 0 and t is 1, and the diagonal
                // becomes 1 and 3.
                const double ratio = (m[q][q] - m[p][p]) / (2 * m[p][q]);
                const double t = std::copysign(1.0, ratio) / (std::abs(ratio) + std::hypot(1.0, ratio));
                const double c = 1 / std::hypot(1.0, t), s = t * c;
                for (int k = 0; k < 4; ++k) {
                    const double a = m[k][p], b = m[k][q];
                    m[k][p] = c * a - s * b;
                    m[k][q] = s * a + c * b;
                }
                for (int k = 0; k < 4; ++k) {
                    const double a = m[p][k], b = m[q][k];
                    m[p][k] = c * a - s * b;
                    m[q][k] = s * a + c * b;
                }
                // Accumulates the rotations, so column i ends up as the eigenvector for m[i][i].
                for (int k = 0; k < 4; ++k) {
                    const double a = vectors[k][p], b = vectors[k][q];
                    vectors[k][p] = c * a - s * b;
                    vectors[k][q] = s * a + c * b;
                }
            }
    }
}

// The least-squares rotation as a quaternion: the eigenvector with the largest eigenvalue.
Trf fitPositions(const Arr<Trf>& from, const Arr<Trf>& to, const XYZ& before, const XYZ& after) {
    // Sums the products of the centred coordinates. Removing the centres first separates the
    // rotation from the translation.
    double s[3][3] = {};
    for (int i = 0; i < from.size(); ++i) {
        const XYZ a = from[i].getOrigin() - before, b = to[i].getOrigin() - after;
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c)
                s[r][c] += a.data()[r] * b.data()[c];
    }
    double m[4][4] = {
        {s[0][0] + s[1][1] + s[2][2], s[1][2] - s[2][1], s[2][0] - s[0][2], s[0][1] - s[1][0]},
        {s[1][2] - s[2][1], s[0][0] - s[1][1] - s[2][2], s[0][1] + s[1][0], s[2][0] + s[0][2]},
        {s[2][0] - s[0][2], s[0][1] + s[1][0], s[1][1] - s[0][0] - s[2][2], s[1][2] + s[2][1]},
        {s[0][1] - s[1][0], s[2][0] + s[0][2], s[1][2] + s[2][1], s[2][2] - s[0][0] - s[1][1]},
    };
    double vectors[4][4];
    diagonalize(m, vectors);
    int best = 0;
    for (int i = 1; i < 4; ++i)
        if (m[i][i] > m[best][best])
            best = i;
    // A unit quaternion describes a pure rotation, so the fit can't mirror the points, even when
    // they are all in one plane.
    double w = vectors[0][best], x = vectors[1][best], y = vectors[2][best], z = vectors[3][best];
    const double length = std::sqrt(w * w + x * x + y * y + z * z);
    w /= length, x /= length, y /= length, z /= length;
    return Trf({1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y)},
               {2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x)},
               {2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y)}, XYZ());
}

}  // namespace

Err computeFlexGeomRigidBodyTrf(const Arr<Trf>& from, const Arr<Trf>& to, bool, Trf* result) {
    if (from.empty() || from.size() != to.size() || !result)
        return Err_InvalidInput;
    const XYZ before = getCentre(from), after = getCentre(to);
    const Span old(from), now(to);
    Trf turn;
    // The order matters, because a point also passes as a line. One degenerate set is enough to
    // rule out the more general methods.
    if (old.isPoint() || now.isPoint()) {
        Err err = Err_Success;
        turn = to[0] * from[0].invert(&err);
        if (err)
            return err;
    } else if (old.isLine() || now.isLine()) {
        if (const Err err = fitLine(from, to, old.isLine() ? old : now, &turn))
            return err;
    } else {
        turn = fitPositions(from, to, before, after);
    }
    turn.setOrigin(XYZ());
    // Maps centre to centre. With centres (1,0,0) and (5,0,0) and a quarter turn about Z, the
    // turned centre is (0,1,0), so the origin becomes (5,-1,0).
    turn.setOrigin(after - turn.mapVector(before));
    *result = turn;
    return Err_Success;
}
