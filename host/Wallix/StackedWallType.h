// The type of walls that are built of other walls, one above the other. They are not built here: no wall has sub-walls.
#pragma once

#include "Ostrel/Arr.h"
#include "Wallix/HostObjAttr.h"

class VWall;

// One of the walls in it.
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
