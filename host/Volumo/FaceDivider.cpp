#include "Volumo/FaceDivider.h"

#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kTouch = 1e-6;  // smaller overlaps only count as touching

using Node = TilePatternType::Node;

Node operator-(const Node& a, const Node& b) { return {a.first - b.first, a.second - b.second}; }

double cross(const XYZ& a, const XYZ& b) { return a.x * b.y - a.y * b.x; }

double getArea(const std::vector<XYZ>& corners) {
    double twice = 0.0;
    for (std::size_t i = 0; i < corners.size(); ++i)
        twice += cross(corners[i], corners[(i + 1) % corners.size()]);
    return 0.5 * twice;
}

// Merges adjacent collinear lines into a single side.
void joinLines(std::vector<Owner<GCurve>>* curves) {
    const auto lineAt = [&](std::size_t i) { return asKindOf<GLine>((*curves)[i % curves->size()].get()); };
    for (std::size_t i = 0; i < curves->size() && curves->size() > 2;) {
        GLine *line = lineAt(i), *next = lineAt(i + 1);
        if (!line || !next || vecsAreParallel(line->getDirection(), next->getDirection()) != 1) {
            ++i;
            continue;
        }
        line->setEnd(1, next->getEnd(1));
        curves->erase(curves->begin() + (i + 1) % curves->size());
    }
}

}  // namespace

FaceDivider::FaceDivider(const Face& face, const Trf& grid, double size, const Arr<Node>& nodes, bool isMirrored)
    : m_face(face), m_grid(grid), m_toGrid(grid.invert()), m_size(size), m_nodes(nodes) {
    // The vectors to the adjacent tiles connect opposite sides. Triangles alternate with rotated ones.
    const int first = nodes.size() == 6 ? 2 : 1, second = nodes.size() == 6 ? 4 : nodes.size() - 1;
    m_steps[0] = nodes[first] - nodes[0];
    m_steps[1] = nodes[second] - nodes[0];
    if (isMirrored) {
        int width = 0;
        for (const Node& node : nodes)
            width = std::max(width, node.first);
        for (Node& node : m_nodes)
            node.first = width - node.first;
    }
    for (int i = 0; i < face.getNumLoops(); ++i)
        for (const EdgeUse& use : face.getLoop(i)->getUses()) {
            const Owner<GCurve> curve = use.edge->convertToCrv(&face);
            Arr<XYZ> points;
            if (!curve || tessellateCurve(*curve, TessellationTols(), &points) != Err_Success)
                continue;
            if (!vecAlmostEqual(points[0], use.start()))
                std::reverse(points.begin(), points.end());
            for (int k = 0; k + 1 < points.size(); ++k) {
                m_outline.push_back(points[k]);
                m_sides.push_back({m_toGrid.mapPoint(points[k]), m_toGrid.mapPoint(points[k + 1])});
            }
        }
}

XYZ FaceDivider::getPoint(const Node& node) const {
    return m_grid.mapPoint({node.first * m_size, node.second * m_size, 0});
}

std::vector<DividedTile> FaceDivider::divide() const {
    std::vector<DividedTile> tiles;
    if (m_sides.empty())
        return tiles;
    XYZ low(1e30, 1e30, 0), high(-1e30, -1e30, 0);
    for (const Side& side : m_sides) {
        low = {std::min(low.x, side.from.x), std::min(low.y, side.from.y), 0};
        high = {std::max(high.x, side.from.x), std::max(high.y, side.from.y), 0};
    }
    // Finds all places whose tiles can overlap the face: its bounding box, enlarged by one tile, in terms of these
    // vectors.
    const auto [a, b] = m_steps;
    const double area = a.first * b.second - a.second * b.first;
    double from[2] = {1e30, 1e30}, to[2] = {-1e30, -1e30};
    for (const double x : {low.x / m_size - 3, high.x / m_size})
        for (const double y : {low.y / m_size - 3, high.y / m_size}) {
            const double place[2] = {(x * b.second - y * b.first) / area, (y * a.first - x * a.second) / area};
            for (int k = 0; k < 2; ++k) {
                from[k] = std::min(from[k], std::floor(place[k]));
                to[k] = std::max(to[k], std::ceil(place[k]));
            }
        }
    if (!((to[0] - from[0] + 1) * (to[1] - from[1] + 1) <= 4.0 * kMaxTiles))
        return tiles;
    const int turns = m_nodes.size() == 3 ? 2 : 1;
    for (int j = static_cast<int>(from[1]); j <= to[1]; ++j)
        for (int i = static_cast<int>(from[0]); i <= to[0]; ++i)
            for (int turned = 0; turned < turns; ++turned) {
                DividedTile tile;
                tile.place[0] = i;
                tile.place[1] = j;
                tile.place[2] = turned;
                const Node shift{i * a.first + j * b.first, i * a.second + j * b.second};
                std::vector<XYZ> corners;
                XYZ middle;
                for (const Node& node : m_nodes) {
                    const Node own = turned ? Node(1 - node.first, 1 - node.second) : node;
                    tile.nodes.push_back({own.first + shift.first, own.second + shift.second});
                    const Node& last = tile.nodes.back();
                    corners.push_back({last.first * m_size, last.second * m_size, 0});
                    middle += (1.0 / m_nodes.size()) * corners.back();
                }
                const auto isBeyond = [&](auto test) { return std::all_of(corners.begin(), corners.end(), test); };
                if (isBeyond([&](const XYZ& c) { return c.x < low.x + kTouch; }) ||
                    isBeyond([&](const XYZ& c) { return c.y < low.y + kTouch; }) ||
                    isBeyond([&](const XYZ& c) { return c.x > high.x - kTouch; }) ||
                    isBeyond([&](const XYZ& c) { return c.y > high.y - kTouch; }))
                    continue;
                tile.area = std::abs(getArea(corners));
                if (isCrossed(corners) ? cutOff(corners, &tile) : isInside(middle))
                    tiles.push_back(std::move(tile));
            }
    return tiles;
}

// A side crosses the tile if a part of it is on the inner side of all sides of the tile, which is convex.
bool FaceDivider::isCrossed(const std::vector<XYZ>& corners) const {
    const double sense = getArea(corners) > 0 ? 1 : -1;
    return std::any_of(m_sides.begin(), m_sides.end(), [&](const Side& side) {
        double start = 0.0, end = 1.0;
        for (std::size_t i = 0; i < corners.size() && start < end; ++i) {
            const XYZ along = corners[(i + 1) % corners.size()] - corners[i];
            const double length = vecLength(along);
            const double first = sense * cross(along, side.from - corners[i]) / length - kTouch;
            const double last = sense * cross(along, side.to - corners[i]) / length - kTouch;
            if (first <= 0 && last <= 0)
                return false;
            if (first < 0)
                start = std::max(start, first / (first - last));
            else if (last < 0)
                end = std::min(end, first / (first - last));
        }
        return start < end;
    });
}

bool FaceDivider::isInside(const XYZ& point) const {
    bool isInside = false;
    for (const Side& side : m_sides)
        if ((side.from.y > point.y) != (side.to.y > point.y) &&
            point.x < side.from.x + (point.y - side.from.y) / (side.to.y - side.from.y) * (side.to.x - side.from.x))
            isInside = !isInside;
    return isInside;
}

// The intersection of face and tile. False if it is empty.
bool FaceDivider::cutOff(const std::vector<XYZ>& corners, DividedTile* tile) const {
    LocalGeomGenerator ids, columnIds;
    Geometry shared, column;
    shared.setGenerator(&ids);
    column.setGenerator(&columnIds);
    const Face* face = shared.acquireFace(m_face.standAloneCopy(&shared));
    Arr<XYZ> base;
    for (const XYZ& corner : corners)
        base.push_back(m_grid.mapPoint(corner));
    const bool isClockwise = (getArea(corners) < 0) != (m_grid.det() < 0);
    if (isClockwise)
        std::reverse(base.begin(), base.end());
    OwnerArr<CurveLoop> outline;
    outline.append(makePolygon(base));
    if (!face || extrudeLoops(&column, outline, m_grid.getZ(), -1, 1) != Err_Success ||
        booleanSolidsCopySecondOperand(&shared, column, BooleanOperation::Intersection) != Err_Success ||
        !shared.hasFace(face))
        return false;
    const double left = face->getArea();
    if (left < kTouch * tile->area)
        return false;
    if (left > (1 - kTouch) * tile->area)
        return true;
    tile->area = left;
    for (int i = 0; i < face->getNumLoops(); ++i) {
        CurveLoop loop;
        for (const EdgeUse& use : face->getLoop(i)->getUses())
            loop.append(use.edge->convertToCrv(face));
        if (!loop.flipCurvesToMakeContinuous())
            return false;
        const bool isHole = !face->getLoop(i)->isOuter();
        if (loop.isCCW(m_grid.getZ()) == (isHole != isClockwise))
            loop.flip();
        std::vector<Owner<GCurve>> curves;
        for (const GCurve* curve : loop)
            curves.push_back(Owner<GCurve>(copyObject(*curve)));
        joinLines(&curves);
        for (const Node& node : tile->nodes) {
            const auto start = std::find_if(curves.begin(), curves.end(), [&](const Owner<GCurve>& curve) {
                return vecAlmostEqual(curve->getEnd(0), getPoint(node), 1e-5);
            });
            if (start == curves.end())
                continue;
            std::rotate(curves.begin(), start, curves.end());
            break;
        }
        Owner<CurveLoop> ordered(new CurveLoop);
        for (Owner<GCurve>& curve : curves)
            ordered->append(std::move(curve));
        tile->loops.append(std::move(ordered));
    }
    return true;
}
