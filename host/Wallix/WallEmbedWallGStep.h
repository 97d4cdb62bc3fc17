// Cuts a wall out for another one that stands in it. Walls cannot be embedded here.
#pragma once

#include "TovelDB/Regeneration/GeomStep.h"

class WallEmbedWallGStep : public GeomStep {
    A_CLASS(WallEmbedWallGStep)
public:
    // The steps by which walls cut the host: all, or those of one wall.
    static bool hasEmbedWallStepsFromWall(const Element* /*host*/, ElementId /*wall*/,
                                          Arr<const WallEmbedWallGStep*>* /*steps*/, bool = true) {
        return false;
    }

protected:
    WallEmbedWallGStep() = default;
};
