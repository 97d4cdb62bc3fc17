// A spline defined by poles, weights and knots. Its raw parameter is that of the knots.
#pragma once

#include "Ostrel/Arr.h"
#include "Pictal/GCurve.h"

#include <algorithm>

class GNurbSpline : public GCurve {
    A_CLASS(GNurbSpline)
public:
    GNurbSpline() = default;
    // The number of knots is that of the poles + degree + 1, in ascending order. Weights may be empty.
    GNurbSpline(int degree, const Arr<XYZ>& poles, const Arr<double>& weights, const Arr<double>& knots);

    int getDegree() const { return m_degree; }
    const Arr<XYZ>& getPoles() const { return m_poles; }
    const Arr<double>& getWeights() const { return m_weights; }
    const Arr<double>& getKnots() const { return m_knots; }

    // GCurve
    int curveType() const override { return CurveType::Curve5; }
    void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr, XYZOut second = nullptr) const override;
    void flip() override;
    Owner<GCurve> offset(double distance, const XYZ& normal) const override;
    Err transform(const Trf& trf) override;

protected:
    void findTurns_(const XYZ& direction, std::vector<double>* params) const override {
        searchTurns_(direction, std::max(32, 8 * m_poles.size()), params);
    }
    GNurbSpline* copy_() const override { return new GNurbSpline(*this); }
    void addSpanPoints_(std::vector<XYZ>* points) const override { points->assign(m_poles.begin(), m_poles.end()); }

private:
    int m_degree = 1;
    Arr<XYZ> m_poles;
    Arr<double> m_weights;
    Arr<double> m_knots;
};
