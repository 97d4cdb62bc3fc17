// An affine transform: p -> matrix * p + origin. Also used as a frame. Stored as twelve doubles: the matrix row by row,
// whose columns are the images of the axes, followed by the origin. A new one is the identity.
#pragma once

#include "Ostrel/VecOps.h"

class Trf {
public:
    Trf() = default;
    Trf(const XYZ& x, const XYZ& y, const XYZ& z, const XYZ& origin);  // the images of the axes and the origin
    static Trf translation(const XYZ& shift) { return Trf({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, shift); }

    XYZ getVec(int axis) const { return {m_values[axis], m_values[3 + axis], m_values[6 + axis]}; }
    void setVec(int axis, const XYZ& image);
    XYZ getX() const { return getVec(0); }
    XYZ getY() const { return getVec(1); }
    XYZ getZ() const { return getVec(2); }
    XYZ getOrigin() const { return XYZ(m_values + 9); }
    void setOrigin(const XYZ& origin) { XYZOut(m_values + 9) = origin; }
    double* data() { return m_values; }
    const double* data() const { return m_values; }

    XYZ mapPoint(const XYZ& p) const { return mapVector(p) + getOrigin(); }
    XYZ mapVector(const XYZ& v) const {
        const double* m = m_values;
        return {m[0] * v.x + m[1] * v.y + m[2] * v.z, m[3] * v.x + m[4] * v.y + m[5] * v.z,
                m[6] * v.x + m[7] * v.y + m[8] * v.z};
    }

    // first * second: the second one is applied first. The result may be one of the two.
    static void concatTrf(const Trf& first, const Trf& second, Trf* result);
    static void concatLinearParts(const Trf& first, const Trf& second, Trf* result);  // keeps the result's origin
    friend Trf operator*(const Trf& first, const Trf& second) {
        Trf result;
        concatTrf(first, second, &result);
        return result;
    }
    void scaleRight(double factor);        // scales before this transform
    void scaleLeft(double factor);         // scales after this transform
    Trf invert(Err* err = nullptr) const;  // if singular, returns the identity and an error

    void setToIdentity() { *this = Trf(); }
    Err setToRotation(const XYZ& axis, double angle);
    Err setToRotationAtPoint(const XYZ& point, const XYZ& axis, double angle);
    Err setMirrorTrf(const XYZ& planeOrigin, const XYZ& planeNormal);
    // The smallest rotation from one direction to the other and the translation between the points; no scaling.
    Err setToMinimalTransform(const XYZ& fromDirection, const XYZ& toDirection, const XYZ& fromPoint,
                              const XYZ& toPoint);

    // Maps the first frame to the second; both may be left-handed.
    static Err findTrf(const Trf& from, const Trf& to, Trf* result);
    // Maps a point and two directions to others, without scaling or mirroring. The first directions match exactly, the
    // second ones as closely as their angles permit. Fails for null or parallel directions.
    static Err findRigidBodyTrf(const XYZ& fromPoint, const XYZ& fromFirst, const XYZ& fromSecond, const XYZ& toPoint,
                                const XYZ& toFirst, const XYZ& toSecond, Trf* result);
    static Err findPlaneMappingTrf(const XYZ& fromOrigin, const XYZ& fromX, const XYZ& fromY, const XYZ& toOrigin,
                                   const XYZ& toX, const XYZ& toY, Trf* result);

    double det() const { return vecVolume(getX(), getY(), getZ()); }
    bool isIdentity(double tolerance = kVecTolerance) const { return isEqual(Trf(), tolerance); }
    bool isTranslation(double tolerance = kVecTolerance) const;
    bool isEqual(const Trf& other, double tolerance = kVecTolerance) const;
    // Whether the transform preserves angles, i.e. its axes are perpendicular and of equal length, which is the scale.
    // Both outputs may be null.
    bool isConformal(double* scale = nullptr, bool* mirrored = nullptr) const;
    Err extractRotationAxisAndAngle(XYZOut axis, double* angle) const;  // fails if there is no rotation

    friend bool operator==(const Trf&, const Trf&) = default;  // exactly equal

private:
    double m_values[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};
};
