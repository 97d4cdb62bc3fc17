/*
 * Represents a line by a point, a unit direction and two raw parameters, which are distances from
 * that point along the direction. Evaluation, projection and length rely on the direction having
 * length 1. setEnds restarts the parameters at 0, while dragEnds calls it and then shifts the
 * origin along the line.
 */
#include "Pictal/GLine.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <cmath>

A_CLASS_DEF(GLine, GCurve, A_CREATE)
A_FIELDS(GLine, 1, A_F(m_origin), A_F(m_direction))

GLine GLine::unbounded(const XYZ& point, const XYZ& direction) {
    GLine line;
    line.m_origin = point;
    line.m_direction = direction.unit();
    line.m_params[0] = -Infinite;
    line.m_params[1] = Infinite;
    return line;
}

void GLine::setEnds(const XYZ& start, const XYZ& end) {
    double length = vecDist(start, end);
    m_origin = start;
    m_params[0] = 0;
    m_params[1] = length;
    // Ends that coincide give no direction, so the previous one is kept and stays a unit vector.
    if (length > kVecTolerance)
        m_direction = (end - start) / length;
}

void GLine::dragEnds(const XYZ& start, const XYZ& end) {
    const GLine before = *this;
    setEnds(start, end);
    if (isDegenerate() || before.isDegenerate())
        return;
    const double length = m_params[1], change = length - before.approxLength();
    double first = before.m_params[0];
    // Dragging the start of a line from x = 0 to -2, with its end at 10, changes the length by 2
    // and gives first = -2, so the origin stays at 0. If only the end is stationary, first is
    // counted back from it.
    if (std::fabs(change) > kVecTolerance && vecAlmostEqual(m_direction, before.m_direction))
        first = vecDot(start - before.m_origin, m_direction);
    else if (vecAlmostEqual(end, before.getEnd(1)))
        first = before.m_params[1] - length;
    m_origin = start - first * m_direction;
    m_params[0] = first;
    m_params[1] = first + length;
}

void GLine::setEnd(int end, const XYZ& point) {
    XYZ other = getEnd(1 - end);
    end ? setEnds(other, point) : setEnds(point, other);
}

void GLine::evaluateRaw(double param, XYZOut point, XYZOut derivative, XYZOut second) const {
    if (point)
        point = m_origin + param * m_direction;
    if (derivative)
        derivative = m_direction;
    if (second)
        second = XYZ();
}

void GLine::flip() {
    // The range 2 to 5 becomes -5 to -2, which covers the same points in the reversed direction.
    std::swap(m_params[0], m_params[1]);
    m_params[0] = -m_params[0];
    m_params[1] = -m_params[1];
    m_direction = -m_direction;
}

Owner<GCurve> GLine::offset(double distance, const XYZ& normal) const {
    XYZ side;
    if (vecCrossUnit(m_direction, normal, &side))
        return nullptr;
    Owner<GLine> result = copy();
    result->m_origin += distance * side;
    return result;
}

Err GLine::transform(const Trf& trf) {
    double scale = 1;
    if (!trf.isConformal(&scale))
        return Err_InvalidInput;
    m_origin = trf.mapPoint(m_origin);
    m_direction = trf.mapVector(m_direction) / scale;
    // Parameters are distances, so they scale too, but infinite bounds must keep their value.
    if (scale != 1)
        for (double& param : m_params)
            if (std::fabs(param) < Infinite / 2)
                param *= scale;
    return Err_Success;
}

Err GLine::projectRaw(const XYZ& point, double, double* param) const {
    *param = vecDot(point - m_origin, m_direction);
    return Err_Success;
}
