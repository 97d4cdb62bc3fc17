/*
 * Computes with axis-aligned boxes: growing them, transforming them and testing them against
 * points and other boxes. The methods treat the axes independently and handle empty boxes
 * explicitly, because an empty box may have any reversed bounds, not just the initial ones.
 */
#include "Ostrel/Outline.h"

#include "Ostrel/Trf.h"

#include <algorithm>

XYZ Outline::getCorner(int index) const {
    return {(index & 1 ? m_max : m_min).x, (index & 2 ? m_max : m_min).y, (index & 4 ? m_max : m_min).z};
}

void Outline::addPoint(const XYZ& point) {
    // Extending reversed bounds could include too much: an empty range from 5 to 3 extended by 10
    // would become 5 to 10.
    if (isEmpty())
        *this = Outline(point, point);
    for (int i = 0; i < 3; ++i) {
        m_min[i] = std::min(m_min[i], point[i]);
        m_max[i] = std::max(m_max[i], point[i]);
    }
}

void Outline::addOutline(const Outline& other) {
    if (other.isEmpty())
        return;
    if (isEmpty()) {
        *this = other;
        return;
    }
    for (int i = 0; i < 3; ++i) {
        m_min[i] = std::min(m_min[i], other.m_min[i]);
        m_max[i] = std::max(m_max[i], other.m_max[i]);
    }
}

void Outline::addMargin_(double margin) {
    // Without this check, a margin of 2 would turn the empty range 5 to 3 into 3 to 5. A negative
    // margin can make a box empty.
    if (isEmpty())
        return;
    m_min -= XYZ(margin, margin, margin);
    m_max += XYZ(margin, margin, margin);
}

// Adds up the lowest and highest contribution of each axis, which gives the same as transforming all corners.
void Outline::transform(const Trf& trf) {
    if (isEmpty())
        return;
    // The loop overwrites the bounds axis by axis, while each new axis needs all the old ones.
    const Outline box = *this;
    const XYZ origin = trf.getOrigin();
    for (int i = 0; i < 3; ++i) {
        const double* factors = trf.data() + 3 * i;
        double low = 0, high = 0;
        for (int axis = 0; axis < 3; ++axis) {
            // A negative factor swaps the ends: -2 applied to the range 1 to 3 gives -6 as least
            // and -2 as most.
            const auto [least, most] = std::minmax({factors[axis] * box.m_min[axis], factors[axis] * box.m_max[axis]});
            low += least;
            high += most;
        }
        m_min[i] = low + origin[i];
        m_max[i] = high + origin[i];
    }
}

bool Outline::contains(const XYZ& p, double tolerance) const {
    // The negated condition also rejects NaN coordinates.
    for (int i = 0; i < 3; ++i)
        if (!(p[i] >= m_min[i] - tolerance && p[i] <= m_max[i] + tolerance))
            return false;
    // A large tolerance can bridge reversed bounds, so an empty box has to be ruled out
    // separately.
    return !isEmpty();
}

bool Outline::contains(const Outline& other, double tolerance) const {
    return !other.isEmpty() && contains(other.m_min, tolerance) && contains(other.m_max, tolerance);
}

bool Outline::intersects(const Outline& other, double tolerance) const {
    // Ranges that only touch count as intersecting: 0 to 1 and 1 to 2 do so even with tolerance 0.
    for (int i = 0; i < 3; ++i)
        if (!(m_min[i] <= other.m_max[i] + tolerance && other.m_min[i] <= m_max[i] + tolerance))
            return false;
    return !isEmpty() && !other.isEmpty();
}
