// A placeholder for an object supplied by the renderer, such as a tree or a lamp.
#pragma once

#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GNode.h"

class GImposter : public GNode {
    A_CLASS(GImposter)
public:
    GImposter() = default;
    GImposter(ElementId content, const Trf& trf, const Outline& box) : m_contentId(content), m_trf(trf), m_box(box) {}
    const Trf& getTrf() const { return m_trf; }

    // GNode
    int getNodeType() const override { return GNodeType::GImposter; }
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;

protected:
    GNode* deepCopy_() const override { return new GImposter(*this); }

private:
    ElementId m_contentId;
    Trf m_trf;
    Outline m_box;  // in its own coordinates
};
