/*
 * Derives points, projections, spans, boxes and lengths from evaluateRaw and the two raw end
 * parameters, so that a derived class gets numeric defaults and can override the virtual ones it
 * knows in closed form. Normalised parameters are turned into raw ones before evaluation. Sampling
 * needs finite bounds, because an unbounded line has its ends at plus and minus 1e30.
 */
#include "Pictal/GCurve.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"

#include <algorithm>
#include <numbers>

A_CLASS_DEF(GCurve, GNode, A_ABSTRACT)
A_FIELDS(GCurve, 1, A_F(m_params))

// ---- Bounds -------------------------------------------------------------------------------------------------------

void GCurve::getEndParams(double* start, double* end) const {
    if (start)
        *start = m_params[0];
    if (end)
        *end = m_params[1];
}

Err GCurve::getEndParams(double (&params)[2]) const {
    getEndParams(&params[0], &params[1]);
    return isBounded() ? Err_Success : Err_Failure;
}

Err GCurve::boundCurve(double start, double end) {
    // Written as a negation so that NaN is rejected as well. The old bounds are kept on failure,
    // and the new ones may reach beyond them.
    if (!(end - start > kVecTolerance))
        return Err_InvalidInput;
    m_params[0] = start;
    m_params[1] = end;
    return Err_Success;
}

void GCurve::unBoundCurve() {
    double period = 0;
    if (isParamCyclic(&period)) {
        // The start is kept: an arc from 1 to 2 becomes the full circle from 1 to 1 + 2 pi.
        m_params[1] = m_params[0] + period;
    } else if (curveType() == CurveType::Line) {
        m_params[0] = -Infinite;
        m_params[1] = Infinite;
    }
}

bool GCurve::isBounded() const {
    return std::fabs(m_params[0]) < Infinite / 2 && std::fabs(m_params[1]) < Infinite / 2;
}

bool GCurve::isClosed() const {
    return isBounded() && curveType() != CurveType::Line && vecAlmostEqual(getEnd(0), getEnd(1));
}

double GCurve::normParam(double raw) const {
    double range = m_params[1] - m_params[0];
    // Values outside the bounds are allowed: with bounds 2 and 4, raw 5 gives 1.5. An empty range
    // gives 0 instead of a division by zero.
    return range > 0 ? (raw - m_params[0]) / range : 0;
}

// ---- Points -------------------------------------------------------------------------------------------------------

void GCurve::evaluate(double param, bool normalized, XYZOut point, XYZOut derivative, XYZOut tangent) const {
    XYZ along;
    evaluateRaw(normalized ? rawParam(param) : param, point, &along);
    if (derivative)
        derivative = along;
    if (tangent)
        tangent = along.unit();
}

XYZ GCurve::getPoint(double param, bool normalized) const {
    XYZ point;
    evaluateRaw(normalized ? rawParam(param) : param, &point);
    return point;
}

XYZ GCurve::getTangent(double param, bool normalized) const {
    XYZ tangent;
    evaluate(param, normalized, nullptr, nullptr, &tangent);
    return tangent;
}

void GCurve::getEnds(XYZOut start, XYZOut end) const {
    if (start)
        start = getEnd(0);
    if (end)
        end = getEnd(1);
}

Err GCurve::projectPoint(const XYZ& point, XYZOut foot, double* param, bool normalized, bool* isOnCurve,
                         double* distance) const {
    double raw = 0;
    // A hint for curves with several projections, such as an arc, whose angle is only determined
    // up to full turns: the one nearest the middle is preferred.
    double middle = isBounded() ? (m_params[0] + m_params[1]) / 2 : 0;
    if (Err err = projectRaw(point, middle, &raw))
        return err;
    XYZ at = getPoint(raw, false);
    if (foot)
        foot = at;
    if (param)
        *param = normalized ? normParam(raw) : raw;
    if (isOnCurve)
        *isOnCurve = raw >= m_params[0] - kVecTolerance && raw <= m_params[1] + kVecTolerance;
    if (distance)
        *distance = vecDist(at, point);
    return Err_Success;
}

Err GCurve::closestPoint(const XYZ& point, XYZOut closest, double* param, bool normalized, double* distance) const {
    double raw = 0;
    if (Err err = projectPoint(point, nullptr, &raw))
        return err;
    // A foot beyond an end is moved to that end: for bounds 0 and 10, 13 becomes 10. The clamped
    // point needn't be the nearest one, so both ends are compared as well; a tie keeps the foot.
    raw = std::clamp(raw, m_params[0], m_params[1]);
    XYZ best = getPoint(raw, false);
    if (isBounded())
        for (double end : m_params)
            if (XYZ at = getPoint(end, false); vecDist(at, point) < vecDist(best, point)) {
                best = at;
                raw = end;
            }
    if (closest)
        closest = best;
    if (param)
        *param = normalized ? normParam(raw) : raw;
    if (distance)
        *distance = vecDist(best, point);
    return Err_Success;
}

// Starts at the nearest sample and applies Newton's method.
Err GCurve::projectRaw(const XYZ& point, double, double* param) const {
    if (!isBounded())
        return Err_NotApplicable;
    constexpr int samples = 64;
    double best = m_params[0], bestDistance = Infinite, step = (m_params[1] - m_params[0]) / samples;
    for (int i = 0; i <= samples; ++i)
        if (double distance = vecDist(getPoint(m_params[0] + i * step, false), point); distance < bestDistance) {
            best = m_params[0] + i * step;
            bestDistance = distance;
        }
    // Looks for a zero of (p - point) . first, which is half the derivative of the squared
    // distance. Limiting each change to one step keeps the search near the best sample, and that
    // sample is returned after all if the result is farther away.
    double at = best;
    for (int i = 0; i < 30; ++i) {
        XYZ p, first, second;
        evaluateRaw(at, &p, &first, &second);
        double slope = vecDot(first, first) + vecDot(p - point, second);
        // Without a positive slope the step could lead towards a maximum, so the second derivative
        // is dropped; if the first one vanishes too, there is no step to take.
        if (!(slope > 0))
            slope = vecDot(first, first);
        if (!(slope > 0))
            break;
        double change = std::clamp(vecDot(p - point, first) / slope, -step, step);
        at = std::clamp(at - change, m_params[0], m_params[1]);
        if (std::fabs(change) < 1e-14 * (1 + std::fabs(at)))
            break;
    }
    *param = vecDist(getPoint(at, false), point) <= bestDistance ? at : best;
    return Err_Success;
}

// ---- Span ---------------------------------------------------------------------------------------------------------

void GCurve::addSpanPoints_(std::vector<XYZ>* points) const {
    // Two points are enough for a line. If it is infinite, raw parameters 0 and 1 replace its
    // ends, which are too far away to calculate with.
    const int count = curveType() == CurveType::Line ? 1 : 16;
    for (int i = 0; i <= count; ++i)
        points->push_back(isBounded() ? getPoint(double(i) / count) : getPoint(double(i) / count, false));
}

Err GCurve::findAffineSpan(int* dimension, XYZOut point, XYZOut first, XYZOut second) const {
    std::vector<XYZ> points;
    addSpanPoints_(&points);
    if (points.empty())
        return Err_InvalidInput;
    const XYZ origin = points.front();
    XYZ axes[3];
    int count = 0;
    // Each round takes the point farthest from the space found so far and adds its perpendicular
    // part as an axis. For a planar arc, the third round finds nothing beyond the tolerance, so
    // count stays at 2.
    for (; count < 3; ++count) {
        XYZ farthest;  // the largest distance from the space spanned so far
        for (const XYZ& p : points) {
            XYZ away = p - origin;
            for (int i = 0; i < count; ++i)
                away = away - vecDot(away, axes[i]) * axes[i];
            if (!std::isfinite(vecDot(away, away)))
                return Err_InvalidInput;
            if (vecDot(away, away) > vecDot(farthest, farthest))
                farthest = away;
        }
        if (vecLength(farthest) <= kVecTolerance)
            break;
        axes[count] = farthest.unit();
    }
    *dimension = count;
    if (point)
        point = origin;
    if (first)
        first = axes[0];
    if (second)
        second = axes[1];
    return Err_Success;
}

// ---- Reach --------------------------------------------------------------------------------------------------------

void GCurve::searchTurns_(const XYZ& direction, int pieces, std::vector<double>* params) const {
    auto rises = [&](double param) {
        XYZ along;
        evaluateRaw(param, nullptr, &along);
        return vecDot(along, direction) > 0;
    };
    double from = m_params[0];
    bool wasRising = rises(from);
    for (int i = 1; i <= pieces; ++i) {
        const double to = rawParam(double(i) / pieces);
        // Only the signs at the ends of a piece are compared, so two turns within one piece cancel
        // out and are missed.
        if (const bool isRising = rises(to); isRising != wasRising) {
            double low = from, high = to;
            // Halves the interval until no number lies between low and high; low keeps the sign
            // from before the turn.
            for (double middle = 0.5 * (low + high); middle > low && middle < high; middle = 0.5 * (low + high))
                (rises(middle) == wasRising ? low : high) = middle;
            params->push_back(low);
            wasRising = isRising;
        }
        from = to;
    }
}

void GCurve::findRoundTurns_(double x, double y, std::vector<double>* params) const {
    constexpr double half = std::numbers::pi;
    const double first = std::atan2(y, x);
    // The sum is a cosine with its peak at first, so extremes follow every half turn. ceil finds
    // the first one from the start on: x = 0, y = 1 and bounds 0 and 2 pi give pi/2 and 3 pi/2.
    for (double at = first + half * std::ceil((m_params[0] - first) / half); at < m_params[1]; at += half)
        params->push_back(at);
}

void GCurve::findTurns_(const XYZ& direction, std::vector<double>* params) const {
    if (curveType() != CurveType::Line)
        searchTurns_(direction, 64, params);
}

Reach GCurve::getReach(const XYZ& direction) const {
    Reach reach;
    if (!isBounded())
        return reach;
    std::vector<double> params{m_params[0], m_params[1]};
    findTurns_(direction, &params);
    for (double param : params)
        reach.add(vecDot(getPoint(param, false), direction));
    return reach;
}

void GCurve::addToBBox(Outline* box) const {
    if (!isBounded())
        return;
    std::vector<double> params{m_params[0], m_params[1]};
    for (int axis = 0; axis < 3; ++axis)
        findTurns_(vecGetBasis(axis), &params);
    for (double param : params)
        box->addPoint(getPoint(param, false));
}

// ---- Length -------------------------------------------------------------------------------------------------------

namespace {
// half is half the width of a piece: bounds 0 and 8 with 4 pieces give 1 and the centres 1, 3, 5
// and 7. The weights add up to 2, so a constant speed is integrated exactly apart from rounding.
double lengthOf(const GCurve& curve, int pieces) {
    // Gaussian quadrature with three points per piece.
    constexpr double offsets[3] = {-0.7745966692414834, 0, 0.7745966692414834},
                     weights[3] = {5.0 / 9, 8.0 / 9, 5.0 / 9};
    double start = curve.getEndParam(0), half = (curve.getEndParam(1) - start) / pieces / 2, length = 0;
    for (int piece = 0; piece < pieces; ++piece)
        for (int i = 0; i < 3; ++i) {
            XYZ derivative;
            curve.evaluateRaw(start + half * (2 * piece + 1 + offsets[i]), nullptr, &derivative);
            length += weights[i] * half * vecLength(derivative);
        }
    return length;
}
}  // namespace

double GCurve::approxLength() const { return isBounded() ? lengthOf(*this, 16) : Infinite; }

double GCurve::exactLengthSlowlyComputed() const {
    if (curveType() == CurveType::Line || curveType() == CurveType::Arc || !isBounded())
        return approxLength();
    double length = lengthOf(*this, 32);
    // Doubles the pieces until the length changes by at most a relative 1e-12; after 4096 pieces
    // the last value is returned regardless.
    for (int pieces = 64; pieces <= 4096; pieces *= 2) {
        double finer = lengthOf(*this, pieces);
        bool done = std::fabs(finer - length) <= 1e-12 * finer;
        length = finer;
        if (done)
            break;
    }
    return length;
}

// The negation makes a NaN length count as too short; an unbounded curve never does.
bool GCurve::isTooShort(double eps) const { return isBounded() && !(approxLength() > eps); }

bool GCurve::isValid() const {
    XYZ start = getEnd(0), end = getEnd(1);
    // One NaN or infinite coordinate makes the sum non-finite, so a single test covers all six.
    double sum = start.x + start.y + start.z + end.x + end.y + end.z;
    return isBounded() && std::isfinite(sum) && !isTooShort();
}

// ---- Modification -------------------------------------------------------------------------------------------------

void GCurve::move(const XYZ& shift) { transform(Trf::translation(shift)); }
