// What an element draws with, as a whole. It keeps its box and does not see when nodes below it change in place:
// whoever does that calls forgetBBox() afterwards, or takes the tree from its element for writing each time.
#pragma once

#include "Ostrel/Outline.h"
#include "Pictal/GGroup.h"

class Geometry;

class GRep : public GGroup {
    A_CLASS(GRep)
public:
    GRep() = default;
    Owner<GRep> copy() const;  // the node itself, without what is below it

    int getObjectType() const { return m_objectType; }  // see GraphicsObjectType; 3: a model
    void setObjectType(int type) { m_objectType = type; }
    unsigned getSubInstanceFlags() const { return m_subInstanceFlags; }
    void setSubInstanceFlags(unsigned flags) { m_subInstanceFlags = flags; }

    // False when nothing has an extent.
    bool getBBox(Outline* box) const;
    // Boxes are kept from the end of a regeneration until the graphics are written to. Where types are placed, they may
    // change unseen: then the box is not kept, unless somebody sets it.
    void keepBBox() const;
    void setBBox(const Outline& box);
    void forgetBBox() { m_bboxKnown = false; }
    const Geometry* getGeometry() const;  // the first solid below, not inside instances
    Geometry* getGeometry() { return const_cast<Geometry*>(static_cast<const GRep*>(this)->getGeometry()); }

    // GNode
    int getNodeType() const override { return GNodeType::GRep; }

protected:
    GNode* deepCopy_() const override { return new GRep(*this); }
    void contentChanged_() override { forgetBBox(); }

private:
    int m_objectType = 0;
    unsigned m_subInstanceFlags = 0;
    mutable Outline m_bbox;
    mutable bool m_bboxKnown = false;
};
