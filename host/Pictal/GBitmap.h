// A small image at a point, such as the icon of a control.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

class GBitmap : public GNode {
    A_CLASS(GBitmap)
public:
    explicit GBitmap(int type = 0, int = 0) : m_type(type) {}
    int getType() const { return m_type; }  // see BitmapType
    const XYZ& getCoord() const { return m_coord; }
    void setCoord(const XYZ& coord) { m_coord = coord; }

    // GNode
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;

protected:
    GNode* deepCopy_() const override { return new GBitmap(*this); }

private:
    int m_type;
    XYZ m_coord;
};
