// The type of walls that consist of several walls on top of each other. Such walls are not supported, so none has
// sub-walls.
#pragma once

#include "Ostrel/Arr.h"
#include "Wallix/HostObjAttr.h"

class VWall;

// One of the walls in a stacked wall.
class SubWallPiece {
public:
    ElementId subWallId() const { return ElementId(); }
};

class StackedWallType : public HostObjAttr {
    A_CLASS(StackedWallType)
public:
    static bool hasSubWalls(const Element* /*wall*/, Arr<SubWallPiece>* /*pieces*/) { return false; }
    static VWall* getSubWallAtHeight(const VWall*, double /*height*/) { return nullptr; }
    static VWall* getTopOrBottomSubWall(const VWall*, int /*end*/) { return nullptr; }

protected:
    using HostObjAttr::HostObjAttr;
};
