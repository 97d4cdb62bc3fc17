// Cuts a wall to embed another one in it. Embedded walls are not supported.
#pragma once

#include "TovelDB/Regeneration/GeomStep.h"

class WallEmbedWallGStep : public GeomStep {
    A_CLASS(WallEmbedWallGStep)
public:
    // The steps with which walls cut the host: all, or those of one wall.
    static bool hasEmbedWallStepsFromWall(const Element* /*host*/, ElementId /*wall*/,
                                          Arr<const WallEmbedWallGStep*>* /*steps*/, bool = true) {
        return false;
    }

protected:
    WallEmbedWallGStep() = default;
};
