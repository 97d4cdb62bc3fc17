// Lays a pattern of tiles over a planar face, and cuts off the tiles that reach beyond it.
#pragma once

#include "Formex/CurveLoop.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Ostrel/Trf.h"

#include <vector>

class Face;

struct DividedTile {
    int place[3] = {0, 0, 0};          // in the pattern; the third is 1 for those that are turned round
    Arr<TilePatternType::Node> nodes;  // of the grid, in the order of the pattern
    double area = 0.0;                 // of what is left
    // Only of tiles that are cut off. Outer loops come first. They run as the nodes do, and begin at the first that is
    // left.
    OwnerArr<CurveLoop> loops;
};

class FaceDivider {
public:
    // The grid has its nodes at multiples of the size along X and Y. A mirrored pattern has the same tiles, whose nodes
    // run the other way round.
    FaceDivider(const Face& face, const Trf& grid, double size, const Arr<TilePatternType::Node>& nodes,
                bool isMirrored);

    static constexpr int kMaxTiles = 100000;
    std::vector<DividedTile> divide() const;  // nothing when there would be more
    XYZ getPoint(const TilePatternType::Node& node) const;
    const std::vector<XYZ>& getOutline() const { return m_outline; }  // the corners, and points of round sides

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
    TilePatternType::Node m_steps[2];  // from a tile to the next ones
    std::vector<Side> m_sides;         // seen from the grid
    std::vector<XYZ> m_outline;
};
