// A curve drawn slightly offset from its actual position.
#pragma once

#include "Pictal/GCurve.h"

// Keeps an owned curve together with an offset vector, which is stored beside the curve and not
// added to it on construction. The curve is the node's only child. It is null after default
// construction or setCurve() with null, and the node then reports no children.
class GCurveDisplayOffset : public GNode {
    A_CLASS(GCurveDisplayOffset)
public:
    GCurveDisplayOffset() = default;
    GCurveDisplayOffset(Owner<GCurve> curve, const XYZ& offset) : m_oCurve(std::move(curve)), m_offset(offset) {}
    GCurveDisplayOffset(const GCurveDisplayOffset& other);
    Owner<GCurveDisplayOffset> copy() const { return Owner<GCurveDisplayOffset>(new GCurveDisplayOffset(*this)); }
    const GCurve* getCurve() const { return m_oCurve.get(); }
    void setCurve(Owner<GCurve> curve) { m_oCurve = std::move(curve); }
    const XYZ& getOffset() const { return m_offset; }

    // GNode
    int getNodeType() const override { return GNodeType::GCurveDisplayOffset; }
    int numSubNodes() const override { return m_oCurve ? 1 : 0; }
    // The index is ignored, so any value gives the curve, or null if none is set.
    const GNode* getSubNode(int) const override { return m_oCurve.get(); }
    Err transform(const Trf& trf) override;

protected:
    GNode* deepCopy_() const override { return new GCurveDisplayOffset(*this); }

private:
    Owner<GCurve> m_oCurve;
    XYZ m_offset;
};
