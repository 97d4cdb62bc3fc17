// A point or vector in space, in feet. Functions with an XYZ parameter also accept three plain doubles.
#pragma once

// Holds three doubles that can be used by name, by axis index or as a plain array. The compound
// operators do the arithmetic, and the binary ones apply them to a by-value copy of an operand.
struct XYZ {
    double x = 0, y = 0, z = 0;

    constexpr XYZ() = default;
    constexpr XYZ(double x, double y, double z) : x(x), y(y), z(z) {}
    // Converts implicitly, so a plain array can be passed as a point. It must hold at least three
    // doubles.
    constexpr XYZ(const double* v) : x(v[0]), y(v[1]), z(v[2]) {}

    // Relies on x, y and z lying next to each other in this order. Indices must be 0 to 2; they
    // aren't checked.
    double* data() { return reinterpret_cast<double*>(this); }
    const double* data() const { return reinterpret_cast<const double*>(this); }
    double& operator[](int axis) { return data()[axis]; }
    double operator[](int axis) const { return data()[axis]; }

    bool isZero() const;  // within 1e-9
    bool isUnit() const;
    XYZ unit() const;  // a null vector is returned unchanged

    constexpr XYZ& operator+=(const XYZ& v) { return *this = XYZ(x + v.x, y + v.y, z + v.z); }
    constexpr XYZ& operator-=(const XYZ& v) { return *this = XYZ(x - v.x, y - v.y, z - v.z); }
    constexpr XYZ& operator*=(double f) { return *this = XYZ(x * f, y * f, z * f); }
    friend constexpr XYZ operator+(XYZ a, const XYZ& b) { return a += b; }
    friend constexpr XYZ operator-(XYZ a, const XYZ& b) { return a -= b; }
    friend constexpr XYZ operator-(const XYZ& v) { return XYZ(-v.x, -v.y, -v.z); }
    friend constexpr XYZ operator*(XYZ v, double f) { return v *= f; }
    friend constexpr XYZ operator*(double f, XYZ v) { return v *= f; }
    // Multiplies by the reciprocal, so the last digit may differ from a direct division.
    friend constexpr XYZ operator/(XYZ v, double f) { return v *= 1 / f; }
    friend constexpr bool operator==(const XYZ&, const XYZ&) = default;  // exactly equal
};

static_assert(sizeof(XYZ) == 3 * sizeof(double));
