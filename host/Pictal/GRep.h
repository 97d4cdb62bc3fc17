// The complete graphics of an element. It caches its bounding box and doesn't notice when nodes below it are changed in
// place. After such a change, call forgetBBox(), or get the tree from its element for writing each time.
#pragma once

#include "Ostrel/Outline.h"
#include "Pictal/GGroup.h"

#include <memory>

class Geometry;

class GRep : public GGroup {
    A_CLASS(GRep)
public:
    GRep() = default;
    Owner<GRep> copy() const;  // only this node, without its content

    int getObjectType() const { return m_objectType; }  // see GraphicsObjectType; 3: model
    void setObjectType(int type) { m_objectType = type; }
    unsigned getSubInstanceFlags() const { return m_subInstanceFlags; }
    void setSubInstanceFlags(unsigned flags) { m_subInstanceFlags = flags; }

    // False if nothing has an extent.
    bool getBBox(Outline* box) const;
    // The box is cached from the end of a regeneration until the graphics are modified. Placed types can change without
    // notice, so graphics that contain any are only cached if the box was set explicitly.
    void keepBBox() const;
    void setBBox(const Outline& box);
    void forgetBBox() {
        m_bboxKnown = false;
        m_derived.object = nullptr;
    }
    // Data derived from the graphics, such as what a view shows of them. It is valid as long as the box. It isn't kept
    // if the box isn't cached, or if the graphics contain placed types. Copies don't inherit it. Access is thread-safe,
    // because several threads may draw graphics shared by their documents.
    struct Derived {
        virtual ~Derived() = default;
    };
    std::shared_ptr<const Derived> getDerived() const { return std::atomic_load(&m_derived.object); }
    void keepDerived(std::shared_ptr<const Derived> derived) const;
    const Geometry* getGeometry() const;  // the first solid in the tree, excluding instances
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
