/*
 * Joins curves into one by giving each a raw parameter range of length 1. Evaluation picks the
 * curve by the integer part and passes the fraction on to it. The bounds may cut off curves at
 * both ends, so length, offset, box and reach work on getParts(), which returns trimmed copies.
 */
#include "Pictal/GPolyCurve.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <algorithm>

A_CLASS_DEF(GPolyCurve, GCurve, A_CREATE)
A_FIELDS(GPolyCurve, 1, A_F_OPT(m_curves, 1, 0, 0))

GPolyCurve::GPolyCurve(const GPolyCurve& other) : GCurve(other) {
    // Fills the array directly, because the method append() would set the upper bound to the
    // number of curves.
    for (const GCurve* curve : other.m_curves)
        m_curves.append(curve->copy());
}

void GPolyCurve::append(Owner<GCurve> curve) {
    m_curves.append(std::move(curve));
    m_params[1] = m_curves.size();
}

void GPolyCurve::evaluateRaw(double param, XYZOut point, XYZOut derivative, XYZOut second) const {
    if (m_curves.empty())
        return;
    // The upper end belongs to the last curve: with 3 curves, 3.0 gives index 2 and fraction 1.
    int index = std::clamp(int(std::floor(param)), 0, m_curves.size() - 1);
    const GCurve& curve = *m_curves[index];
    double range = curve.getEndParam(1) - curve.getEndParam(0);
    XYZ first, twice;
    curve.evaluateRaw(curve.rawParam(param - index), point, &first, &twice);
    // The fraction runs over 1 while the curve's own parameter runs over range, so by the chain
    // rule the derivative is multiplied by range, and the second by its square.
    if (derivative)
        derivative = range * first;
    if (second)
        second = range * range * twice;
}

OwnerArr<GCurve> GPolyCurve::getParts() const {
    OwnerArr<GCurve> parts;
    for (int i = 0; i < m_curves.size(); ++i) {
        // With bounds 0.5 to 2, curve 0 is cut to 0.5 to 1 and curve 1 is kept whole. For curve 2,
        // both values are 0. A part is dropped if boundCurve returns an error.
        const double from = std::clamp(m_params[0] - i, 0.0, 1.0), to = std::clamp(m_params[1] - i, 0.0, 1.0);
        Owner<GCurve> part = m_curves[i]->copy();
        if ((from == 0 && to == 1) || !part->boundCurve(m_curves[i]->rawParam(from), m_curves[i]->rawParam(to)))
            parts.append(std::move(part));
    }
    return parts;
}

double GPolyCurve::approxLength() const {
    double length = 0;
    for (const GCurve* curve : getParts())
        length += curve->approxLength();
    return length;
}

void GPolyCurve::flip() {
    OwnerArr<GCurve> turned;
    // Both the curves and their order must be reversed to keep them connected.
    for (int i = m_curves.size(); i-- > 0;) {
        m_curves[i]->flip();
        turned.append(m_curves.release(i));
    }
    m_curves.swap(turned);
    double start = m_params[0];
    // With 3 curves, the bounds 0.5 to 2 become 1 to 2.5.
    m_params[0] = m_curves.size() - m_params[1];
    m_params[1] = m_curves.size() - start;
}

Owner<GCurve> GPolyCurve::offset(double distance, const XYZ& normal) const {
    Owner<GPolyCurve> result(new GPolyCurve);
    for (const GCurve* curve : getParts()) {
        Owner<GCurve> moved = curve->offset(distance, normal);
        // If one part can't be offset, there is no result at all.
        if (!moved)
            return nullptr;
        result->append(std::move(moved));
    }
    return result;
}

Err GPolyCurve::transform(const Trf& trf) {
    // Checked before the loop, so that a refused transform leaves all curves unchanged.
    if (!trf.isConformal())
        return Err_InvalidInput;
    for (GCurve* curve : m_curves)
        curve->transform(trf);
    return Err_Success;
}

void GPolyCurve::addToBBox(Outline* box) const {
    for (const GCurve* curve : getParts())
        curve->addToBBox(box);
}

Reach GPolyCurve::getReach(const XYZ& direction) const {
    Reach reach;
    for (const GCurve* curve : getParts())
        reach.add(curve->getReach(direction));
    return reach;
}

void GPolyCurve::addSpanPoints_(std::vector<XYZ>* points) const {
    for (const GCurve* curve : getParts())
        for (double at : {0.0, 0.25, 0.5, 0.75, 1.0})
            points->push_back(curve->getPoint(at));
}
