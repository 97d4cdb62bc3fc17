/*
 * Evaluates a rational spline by repeatedly blending the poles that affect one knot span. The
 * poles are multiplied by their weights first, and the division by the blended weight comes last,
 * which is why the derivatives need the quotient rule. Evaluation and constructor both check the
 * number of knots against the degree and the poles.
 */
#include "Pictal/GNurbSpline.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"

#include <algorithm>
#include <vector>

A_CLASS_DEF(GNurbSpline, GCurve, A_CREATE)
A_FIELDS(GNurbSpline, 1, A_F(m_degree), A_F(m_poles), A_F(m_weights), A_F(m_knots))

GNurbSpline::GNurbSpline(int degree, const Arr<XYZ>& poles, const Arr<double>& weights, const Arr<double>& knots)
    : m_degree(degree), m_poles(poles), m_weights(weights), m_knots(knots) {
    // The curve covers only the knots between these two: with degree 3 and 4 poles there must be 8
    // knots, and the bounds are knots 3 and 4. If the counts don't match, the bounds aren't set
    // here.
    if (m_degree >= 1 && m_poles.size() > m_degree && m_knots.size() == m_poles.size() + m_degree + 1) {
        m_params[0] = m_knots[m_degree];
        m_params[1] = m_knots[m_poles.size()];
    }
}

namespace {
struct Weighted {  // a point multiplied by its weight, and the weight
    XYZ p;
    double w = 0;
    friend Weighted operator+(const Weighted& a, const Weighted& b) { return {a.p + b.p, a.w + b.w}; }
    friend Weighted operator-(const Weighted& a, const Weighted& b) { return {a.p - b.p, a.w - b.w}; }
    friend Weighted operator*(double f, const Weighted& a) { return {f * a.p, f * a.w}; }
};
// Repeated knots have a difference of 0, and their terms must vanish instead of dividing by zero.
double inverse(double difference) { return difference > 0 ? 1 / difference : 0; }
}  // namespace

// De Boor's algorithm. The derivatives result from differences in its last two rows.
void GNurbSpline::evaluateRaw(double param, XYZOut point, XYZOut derivative, XYZOut second) const {
    const int degree = m_degree, count = m_poles.size();
    if (degree < 1 || count <= degree || m_knots.size() != count + degree + 1) {
        for (XYZOut out : {point, derivative, second})
            if (out)
                out = XYZ();
        return;
    }
    const double* knots = m_knots.data();
    double t = std::clamp(param, knots[degree], knots[count]);
    // Finds the last knot that isn't above t, then steps back over empty spans. With degree 2 and
    // knots 0 0 0 1 2 2 2, t = 2 gives span 3, from 1 to 2, so the end of the curve belongs to the
    // last span.
    int span = int(std::upper_bound(knots + degree, knots + count, t) - knots) - 1;
    while (span > degree && knots[span] == knots[span + 1])
        --span;
    std::vector<Weighted> row(degree + 1);
    for (int i = 0; i <= degree; ++i) {
        double weight = m_weights.empty() ? 1 : m_weights[span - degree + i];
        row[i] = {weight * m_poles[span - degree + i], weight};
    }
    Weighted first, twice;
    for (int level = 1; level <= degree; ++level) {
        // Must run before this level's blending, while three points are left. With degree 1 it is
        // never reached, and the second derivative of the weighted points stays 0.
        if (level == degree - 1)
            twice = inverse(knots[span + 2] - knots[span]) * (row[degree] - row[degree - 1]) -
                    inverse(knots[span + 1] - knots[span - 1]) * (row[degree - 1] - row[degree - 2]);
        if (level == degree)
            first = degree * inverse(knots[span + 1] - knots[span]) * (row[degree] - row[degree - 1]);
        // Runs downwards, because row[i] needs the value of row[i - 1] from the previous level.
        for (int i = degree; i >= level; --i) {
            int knot = span - degree + i;
            double share = (t - knots[knot]) * inverse(knots[knot + degree + 1 - level] - knots[knot]);
            row[i] = (1 - share) * row[i - 1] + share * row[i];
        }
    }
    twice = degree * (degree - 1) * inverse(knots[span + 1] - knots[span]) * twice;
    const Weighted& at = row[degree];
    // Quotient rule: the derivative of the weighted point still contains the change of the weight,
    // which is subtracted.
    XYZ p = at.p / at.w, d = (first.p - first.w * p) / at.w;
    if (point)
        point = p;
    if (derivative)
        derivative = d;
    if (second)
        second = (twice.p - 2 * first.w * d - twice.w * p) / at.w;
}

void GNurbSpline::flip() {
    std::reverse(m_poles.begin(), m_poles.end());
    std::reverse(m_weights.begin(), m_weights.end());
    std::reverse(m_knots.begin(), m_knots.end());
    // Negating the reversed knots keeps them ascending: 0 0 1 3 becomes -3 -1 0 0.
    for (double& knot : m_knots)
        knot = -knot;
    std::swap(m_params[0], m_params[1]);
    m_params[0] = -m_params[0];
    m_params[1] = -m_params[1];
}

Owner<GCurve> GNurbSpline::offset(double, const XYZ&) const { return nullptr; }  // not supported

Err GNurbSpline::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    // Moving the poles moves the whole curve, so weights, knots and bounds stay as they are.
    for (XYZ& pole : m_poles)
        pole = trf.mapPoint(pole);
    return Err_Success;
}
