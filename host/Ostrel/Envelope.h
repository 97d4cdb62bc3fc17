// A box in the parameter space of a surface. Empty if a minimum exceeds its maximum, as in a new one.
#pragma once

// Provides a point with two coordinates and a box spanned by two such points. The box is stored as
// a plain array of points, so both types can hand out their contents as consecutive doubles
// through data(). For this, u and v must stay the only members, in this order. A new box starts
// empty and takes its limits from the points or boxes added to it.
struct UV {
    double u = 0, v = 0;
    constexpr UV() = default;
    constexpr UV(double u, double v) : u(u), v(v) {}
    constexpr explicit UV(const double* uv) : u(uv[0]), v(uv[1]) {}
    double* data() { return reinterpret_cast<double*>(this); }
    const double* data() const { return reinterpret_cast<const double*>(this); }
    friend constexpr UV operator+(UV a, UV b) { return {a.u + b.u, a.v + b.v}; }
    friend constexpr UV operator-(UV a, UV b) { return {a.u - b.u, a.v - b.v}; }
    friend constexpr UV operator*(double f, UV a) { return {f * a.u, f * a.v}; }
    friend constexpr bool operator==(UV, UV) = default;
};

class Envelope {
public:
    Envelope() = default;
    Envelope(UV min, UV max) : m_corners{min, max} {}

    const UV& operator[](int index) const { return m_corners[index != 0]; }  // 0: minimum, 1: maximum
    const UV& getMin() const { return m_corners[0]; }
    const UV& getMax() const { return m_corners[1]; }
    void getCorners(UV* min, UV* max) const;
    UV getCorner(int index) const;  // 0 to 3, counter-clockwise from the minimum
    // Four doubles in the order minimum u, minimum v, maximum u, maximum v. Writing through the
    // pointer can make the box empty.
    double* data() { return m_corners[0].data(); }
    const double* data() const { return m_corners[0].data(); }

    // The comparison is negated so that a NaN in a corner also counts as empty.
    bool isEmpty() const { return !(getMin().u <= getMax().u && getMin().v <= getMax().v); }
    void setEmpty() { *this = Envelope(); }
    void updateEnvelopeForPnt(UV point);
    void updateEnvelope(const Envelope& other);
    void inflate(double margin);
    bool pntInside(UV point, double tolerance = 0) const;
    bool intersects(const Envelope& other, double tolerance = 0) const;

    // Compares the corners themselves, so two empty boxes with different corners are unequal.
    friend bool operator==(const Envelope&, const Envelope&) = default;

private:
    // Minimum above maximum in both directions, which makes isEmpty() true until something is
    // added.
    UV m_corners[2] = {{1e30, 1e30}, {-1e30, -1e30}};
};
