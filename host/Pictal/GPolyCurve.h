// Several connected curves as one. The integer part of its raw parameter is the index of the curve.
#pragma once

#include "Pictal/GCurve.h"

class GPolyCurve : public GCurve {
    A_CLASS(GPolyCurve)
public:
    GPolyCurve() { m_params[1] = 0; }
    GPolyCurve(const GPolyCurve& other);

    void append(Owner<GCurve> curve);
    int getNumCurves() const { return m_curves.size(); }
    const GCurve* getCurve(int index) const { return m_curves[index]; }
    OwnerArr<GCurve> getParts() const;  // copies of the curves, limited to the bounds

    // GCurve
    int curveType() const override { return 6; }
    void evaluateRaw(double param, XYZOut point, XYZOut derivative = nullptr, XYZOut second = nullptr) const override;
    double approxLength() const override;
    void flip() override;
    Owner<GCurve> offset(double distance, const XYZ& normal) const override;
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;
    Reach getReach(const XYZ& direction) const override;

protected:
    GPolyCurve* copy_() const override { return new GPolyCurve(*this); }
    void addSpanPoints_(std::vector<XYZ>* points) const override;

private:
    OwnerArr<GCurve> m_curves;
};
