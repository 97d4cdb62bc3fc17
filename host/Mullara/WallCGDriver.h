// The curtain grid of a wall. No wall has one here.
#pragma once

#include "Mullara/CGDriver.h"

class VWall;

class WallCGDriver : public CGDriver {
    A_CLASS(WallCGDriver)
public:
    const VWall* getWall() const { return nullptr; }
};
