// What becomes of panels on partial tiles at the border.
#pragma once

struct TilePatternExtents {
    enum Enum : int {
        FitToBorderTile = 0,  // panel fits the partial border tile
        OverhangCropped = 1,  // panel as on a whole tile, cropped
    };
};
