#include "Pictal/GPolyCurve.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <algorithm>

A_CLASS_DEF(GPolyCurve, GCurve, A_CREATE)
A_FIELDS(GPolyCurve, 1, A_F_OPT(m_curves, 1, 0, 0))

GPolyCurve::GPolyCurve(const GPolyCurve& other) : GCurve(other) {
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
    int index = std::clamp(int(std::floor(param)), 0, m_curves.size() - 1);
    const GCurve& curve = *m_curves[index];
    double range = curve.getEndParam(1) - curve.getEndParam(0);
    XYZ first, twice;
    curve.evaluateRaw(curve.rawParam(param - index), point, &first, &twice);
    if (derivative)
        derivative = range * first;
    if (second)
        second = range * range * twice;
}

double GPolyCurve::approxLength() const {
    double length = 0;
    for (const GCurve* curve : m_curves)
        length += curve->approxLength();
    return length;
}

void GPolyCurve::flip() {
    OwnerArr<GCurve> turned;
    for (int i = m_curves.size(); i-- > 0;) {
        m_curves[i]->flip();
        turned.append(m_curves.release(i));
    }
    m_curves.swap(turned);
    double start = m_params[0];
    m_params[0] = m_curves.size() - m_params[1];
    m_params[1] = m_curves.size() - start;
}

Owner<GCurve> GPolyCurve::offset(double distance, const XYZ& normal) const {
    Owner<GPolyCurve> result(new GPolyCurve);
    for (const GCurve* curve : m_curves) {
        Owner<GCurve> moved = curve->offset(distance, normal);
        if (!moved)
            return nullptr;
        result->append(std::move(moved));
    }
    return result;
}

Err GPolyCurve::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    for (GCurve* curve : m_curves)
        curve->transform(trf);
    return Err_Success;
}

void GPolyCurve::addToBBox(Outline* box) const {
    for (const GCurve* curve : m_curves)
        curve->addToBBox(box);
}

void GPolyCurve::addSpanPoints_(std::vector<XYZ>* points) const {
    for (const GCurve* curve : m_curves)
        for (double at : {0.0, 0.25, 0.5, 0.75, 1.0})
            points->push_back(curve->getPoint(at));
}
