// Straight lines between consecutive points.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

// A node that stores the points of connected straight lines in order, and owns its array of them.
class GPolyLine : public GNode {
    A_CLASS(GPolyLine)
public:
    GPolyLine() = default;
    explicit GPolyLine(const Arr<XYZ>& points) : m_points(points) {}
    const Arr<XYZ>& getPoints() const { return m_points; }

    // GNode
    Err transform(const Trf& trf) override;
    void addToBBox(Outline* box) const override;

protected:
    // The copy keeps the GInfo but not m_hasOwner, so it can get its own owner.
    GNode* deepCopy_() const override { return new GPolyLine(*this); }

private:
    Arr<XYZ> m_points;
};
