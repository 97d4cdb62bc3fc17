/*
 * Grows, pads and queries a box stored as two corners, minimum first. Growing by a box comes down
 * to adding its two corners as points. Merging, padding and both tests check for emptiness first,
 * so the corners of an empty box never count as real limits.
 */
#include "Ostrel/Envelope.h"

#include <algorithm>

void Envelope::getCorners(UV* min, UV* max) const {
    if (min)
        *min = getMin();
    if (max)
        *max = getMax();
}

// Index 1 gives maximum u with minimum v, 2 both maxima, 3 minimum u with maximum v.
UV Envelope::getCorner(int index) const { return {m_corners[index == 1 || index == 2].u, m_corners[index >= 2].v}; }

void Envelope::updateEnvelopeForPnt(UV p) {
    // Empty boxes may have other corners than a new one: with u from 5 to 3, adding 10 without
    // this reset would give 5 to 10 instead of 10 to 10.
    if (isEmpty())
        *this = Envelope(p, p);
    m_corners[0] = {std::min(getMin().u, p.u), std::min(getMin().v, p.v)};
    m_corners[1] = {std::max(getMax().u, p.u), std::max(getMax().v, p.v)};
}

void Envelope::updateEnvelope(const Envelope& other) {
    if (other.isEmpty())
        return;
    updateEnvelopeForPnt(other.getMin());
    updateEnvelopeForPnt(other.getMax());
}

void Envelope::inflate(double margin) {
    if (isEmpty())
        return;
    // A negative margin shrinks the box and can empty it: 0 to 4 with -3 becomes 3 to 1.
    m_corners[0] = getMin() - UV(margin, margin);
    m_corners[1] = getMax() + UV(margin, margin);
}

bool Envelope::pntInside(UV p, double tolerance) const {
    return !isEmpty() && p.u >= getMin().u - tolerance && p.u <= getMax().u + tolerance &&
           p.v >= getMin().v - tolerance && p.v <= getMax().v + tolerance;
}

bool Envelope::intersects(const Envelope& other, double tolerance) const {
    // Boxes that touch, or whose gap in each direction is within the tolerance, count as
    // intersecting.
    return !isEmpty() && !other.isEmpty() && getMin().u <= other.getMax().u + tolerance &&
           other.getMin().u <= getMax().u + tolerance && getMin().v <= other.getMax().v + tolerance &&
           other.getMin().v <= getMax().v + tolerance;
}
