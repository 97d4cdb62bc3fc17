// What an element draws with, as a whole. It keeps its box and does not see when nodes below it change in place:
// whoever does that calls forgetBBox() afterwards, or takes the tree from its element for writing each time.
#pragma once

#include "Ostrel/Outline.h"
#include "Pictal/GGroup.h"

#include <memory>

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
    void forgetBBox() {
        m_bboxKnown = false;
        m_derived.object = nullptr;
    }
    // What was made of the graphics and stays right as long as the box does, such as what a view left of them. It is
    // not kept when the box is not, nor when types are placed. Copies start without. Several threads may draw graphics
    // that their documents share.
    struct Derived {
        virtual ~Derived() = default;
    };
    std::shared_ptr<const Derived> getDerived() const { return std::atomic_load(&m_derived.object); }
    void keepDerived(std::shared_ptr<const Derived> derived) const;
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
    mutable struct Kept {
        Kept() = default;
        Kept(const Kept&) {}
        Kept& operator=(const Kept&) {
            object = nullptr;
            return *this;
        }
        std::shared_ptr<const Derived> object;
    } m_derived;
};
