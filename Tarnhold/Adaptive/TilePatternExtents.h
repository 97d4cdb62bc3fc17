// How panels on partial border tiles are handled.
#pragma once

struct TilePatternExtents {
    enum Enum : int {
        FitToBorderTile = 0,  // panel has the shape of the partial tile
        OverhangCropped = 1,  // panel has the shape of a whole tile and is cropped
    };
};
