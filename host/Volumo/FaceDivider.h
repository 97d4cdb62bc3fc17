// Divides a planar face with a pattern of tiles, and clips the tiles that extend beyond it.
#pragma once

#include "Formex/CurveLoop.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Ostrel/Trf.h"

#include <vector>

class Face;

struct DividedTile {
    int place[3] = {0, 0, 0};          // in the pattern; the third is 1 for rotated tiles
    Arr<TilePatternType::Node> nodes;  // grid nodes, in the order of the pattern
    double area = 0.0;                 // remaining area
    // Only for clipped tiles. Outer loops come first. The curves have the order of the nodes, and start at the first
    // remaining one.
    OwnerArr<CurveLoop> loops;
};

class FaceDivider {
public:
    // The nodes of the grid are at multiples of `size` along X and Y. A mirrored pattern has the same tiles, with their
    // nodes in the opposite order.
    FaceDivider(const Face& face, const Trf& grid, double size, const Arr<TilePatternType::Node>& nodes,
                bool isMirrored);

    static constexpr int kMaxTiles = 100000;
    std::vector<DividedTile> divide() const;  // empty if there would be more than kMaxTiles
    XYZ getPoint(const TilePatternType::Node& node) const;
    const std::vector<XYZ>& getOutline() const { return m_outline; }  // the corners, and points on curved sides

private:
    struct Side {
        XYZ from, to;
    };
    bool isCrossed(const std::vector<XYZ>& corners) const;  // by a side of the face
    bool isInside(const XYZ& point) const;
    bool cutOff(const std::vector<XYZ>& corners, DividedTile* tile) const;

    const Face& m_face;
    const Trf m_grid;
    const Trf m_toGrid;
    const double m_size;
    Arr<TilePatternType::Node> m_nodes;
    TilePatternType::Node m_steps[2];  // vectors to the adjacent tiles
    std::vector<Side> m_sides;         // in the coordinates of the grid
    std::vector<XYZ> m_outline;
};
