// A point.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

// A node with a position and a color number, which takes part in transforms and bounding boxes
// like other nodes.
class GPoint : public GNode {
    A_CLASS(GPoint)
public:
    GPoint() = default;
    explicit GPoint(const XYZ& coord) : m_coord(coord) {}
    const XYZ& getCoord() const { return m_coord; }
    void setCoord(const XYZ& coord) { m_coord = coord; }
    int getColor() const { return m_color; }
    void setColor(int color) { m_color = color; }

    // GNode
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;

protected:
    // The copy belongs to no group, because GNode's copy constructor leaves out m_hasOwner.
    GNode* deepCopy_() const override { return new GPoint(*this); }

private:
    XYZ m_coord;
    int m_color = 0;
};
