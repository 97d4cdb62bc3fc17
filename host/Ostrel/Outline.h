// An axis-aligned box. Empty if a minimum exceeds its maximum, as in a new one. An empty box stays empty when
// transformed or enlarged.
#pragma once

#include "Ostrel/XYZ.h"

class Trf;

class Outline {
public:
    Outline() = default;
    Outline(const XYZ& min, const XYZ& max) : m_min(min), m_max(max) {}

    const XYZ& getMin() const { return m_min; }
    const XYZ& getMax() const { return m_max; }
    void setOutline_(const XYZ& min, const XYZ& max) { *this = Outline(min, max); }
    XYZ getCorner(int index) const;  // 0 to 7: bits 0, 1, 2 select the maximum in x, y, z
    XYZ getCenter() const { return 0.5 * (m_min + m_max); }
    XYZ getSize() const { return isEmpty() ? XYZ() : m_max - m_min; }
    double* data() { return m_min.data(); }
    const double* data() const { return m_min.data(); }

    bool isEmpty() const { return !(m_min.x <= m_max.x && m_min.y <= m_max.y && m_min.z <= m_max.z); }
    void setEmpty() { *this = Outline(); }
    void addPoint(const XYZ& point);
    void addPointX_(const XYZ& point) { addPoint(point); }
    void addPointX_(double x, double y) { addPoint({x, y, 0}); }
    void addOutline(const Outline& other);
    void addMargin_(double margin);
    void transform(const Trf& trf);  // becomes the bounding box of the transformed box
    bool contains(const XYZ& point, double tolerance = 0) const;
    bool contains_(const XYZ& point, double tolerance) const { return contains(point, tolerance); }
    bool contains(const Outline& other, double tolerance = 0) const;
    bool intersects(const Outline& other, double tolerance = 0) const;

    friend bool operator==(const Outline&, const Outline&) = default;

private:
    XYZ m_min = {1e30, 1e30, 1e30};
    XYZ m_max = {-1e30, -1e30, -1e30};
};
