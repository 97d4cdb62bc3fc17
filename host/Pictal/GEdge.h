// An edge as graphics see it: two ends and points between them.
#pragma once

#include "Ostrel/VecOps.h"
#include "Pictal/GNode.h"

class GFace;

class GEdge : public GNode {
    A_CLASS(GEdge)
public:
    // Flag bits that say that the first and the last point are there. They are always set.
    static constexpr unsigned kFirstPoint = 2, kLastPoint = 4;

    bool isActive() const;  // at least one face has it
    virtual GFace* getGFace(int side) const = 0;

    // Points 0 to the number of inner points + 1; a straight edge has no inner ones.
    virtual int getNumInnerPnts() const = 0;
    virtual XYZ getEdgePntXyz(int index) const = 0;

protected:
    GEdge() { setFlag(kFirstPoint | kLastPoint); }
};
