// The graphics library's view of an edge: two ends and points in between.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

class GFace;

class GEdge : public GNode {
    A_CLASS(GEdge)
public:
    // Flags for the presence of the first and last points. Always set.
    static constexpr unsigned kFirstPoint = 2, kLastPoint = 4;

    bool isActive() const;  // whether it belongs to at least one face
    virtual GFace* getGFace(int side) const = 0;

    // Indexes run from 0 to the number of inner points + 1. Straight edges have no inner points.
    virtual int getNumInnerPnts() const = 0;
    virtual XYZ getEdgePntXyz(int index) const = 0;

protected:
    GEdge() { setFlag(kFirstPoint | kLastPoint); }
};
