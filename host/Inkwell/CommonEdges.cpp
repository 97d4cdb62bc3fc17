/*
 * Finds which parts of the areas' outlines remain to be drawn when areas of the same look lie
 * against each other. Edges are first turned so that the area is on their left, which makes edges
 * of adjoining areas run in opposite directions. Pairs that may touch are then gathered, the
 * stretches they have in common are collected edge by edge, and what is left between these is
 * joined into lines. Results are in the order of the given areas.
 */
#include "Inkwell/CommonEdges.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// A distance in most places, but in isSideOf a bound on the cosine between two directions.
constexpr double kTolerance = 1e-4;

struct Edge {
    UV from, to;  // the area is on the left
};

struct Area {
    std::vector<std::vector<Edge>> outlines;
    // Inverted at first, so that any point replaces both; an area without points touches nothing.
    UV min{1e30, 1e30}, max{-1e30, -1e30};

    explicit Area(const std::vector<std::vector<UV>>& loops) {
        // Twice the signed area of all loops together, so holes must run against the outer loop. A
        // unit square drawn clockwise gives -2, and all its edges are turned.
        double twice = 0.0;
        for (const std::vector<UV>& loop : loops) {
            outlines.emplace_back();
            for (size_t i = 0; i < loop.size(); ++i) {
                const UV &from = loop[i], &to = loop[(i + 1) % loop.size()];
                outlines.back().push_back({from, to});
                twice += from.u * to.v - from.v * to.u;
                min = UV(std::min(min.u, from.u), std::min(min.v, from.v));
                max = UV(std::max(max.u, from.u), std::max(max.v, from.v));
            }
        }
        if (twice >= 0.0)
            return;
        for (std::vector<Edge>& outline : outlines) {
            std::reverse(outline.begin(), outline.end());
            for (Edge& edge : outline)
                std::swap(edge.from, edge.to);
        }
    }
    bool touches(const Area& other) const {
        return min.u <= other.max.u + kTolerance && other.min.u <= max.u + kTolerance &&
               min.v <= other.max.v + kTolerance && other.min.v <= max.v + kTolerance;
    }
};

// True for edges at right angles to the across direction: with across (1, 0), an edge along (0, 5)
// is a side. Without a usable direction there are no sides.
bool isSideOf(const Edge& edge, const AreaOnPaper& area) {
    const UV way = edge.to - edge.from;
    const double across = std::hypot(area.across.u, area.across.v);
    return across > kTolerance &&
           std::fabs(way.u * area.across.u + way.v * area.across.v) <= kTolerance * across * std::hypot(way.u, way.v);
}

// Start and end, as fractions of the edge's length.
using Stretch = std::pair<double, double>;

// Adds the part where the other edge coincides with this one and its area is on the opposite side.
void addCommonStretch(const Edge& edge, const Edge& other, std::vector<Stretch>* stretches) {
    const UV way = edge.to - edge.from;
    const double length = std::hypot(way.u, way.v);
    if (length <= kTolerance)
        return;
    const auto getPlace = [&](const UV& point) {
        const UV to = point - edge.from;
        return (to.u * way.u + to.v * way.v) / (length * length);
    };
    const auto isBeside = [&](const UV& point) {
        const UV to = point - edge.from;
        return std::fabs(way.u * to.v - way.v * to.u) / length > kTolerance;
    };
    // The ends are swapped because the other edge runs backwards. For an edge from (0, 0) to (10,
    // 0) and another from (8, 0) to (2, 0), this gives 0.2 and 0.8. Edges of the same direction
    // give to <= from and are dropped.
    const double from = getPlace(other.to), to = getPlace(other.from);
    if (to <= from || from >= 1.0 || to <= 0.0 || isBeside(other.from) || isBeside(other.to))
        return;
    stretches->emplace_back(std::max(from, 0.0), std::min(to, 1.0));
}

// Adds the remaining parts of an outline and connects those that touch.
void addRest(const std::vector<Edge>& outline, std::vector<std::vector<Stretch>>& common,
             std::vector<std::vector<UV>>* lines) {
    const size_t first = lines->size();
    bool continues = false, beginsAtCorner = false;
    for (size_t i = 0; i < outline.size(); ++i) {
        const UV from = outline[i].from, way = outline[i].to - from;
        const double length = std::hypot(way.u, way.v), least = kTolerance / length;
        if (length <= kTolerance)
            continue;
        std::sort(common[i].begin(), common[i].end());
        // An empty stretch at the end makes the loop also add what remains after the last real
        // one. With 0.2 to 0.8 in common, 0 to 0.2 and 0.8 to 1 are left.
        common[i].emplace_back(1.0, 1.0);
        double place = 0.0;
        bool isWhole = false;  // until the next corner
        for (const auto& [start, end] : common[i]) {
            if (start - place > least) {
                if (!continues || place > 0.0)
                    lines->push_back({from + place * way});
                lines->back().push_back(from + start * way);
                beginsAtCorner = beginsAtCorner || (i == 0 && place == 0.0);
                isWhole = start > 1.0 - least;
            }
            // Stretches from several neighbours may overlap, so the place must not move back.
            place = std::max(place, end);
        }
        continues = isWhole;
    }
    // A line that reaches the outline's first corner is joined to the one that begins there. A
    // single line is already closed, with its first point repeated at the end.
    if (!continues || !beginsAtCorner || lines->size() == first + 1)
        return;
    std::vector<UV>& last = lines->back();
    last.insert(last.end(), (*lines)[first].begin() + 1, (*lines)[first].end());
    lines->erase(lines->begin() + first);
}

}  // namespace

std::vector<OuterEdges> getOuterEdges(const std::vector<AreaOnPaper>& areas) {
    std::vector<Area> all;
    for (const AreaOnPaper& area : areas)
        all.emplace_back(*area.outlines);
    std::vector<int> fromLeft(areas.size());
    std::iota(fromLeft.begin(), fromLeft.end(), 0);
    std::stable_sort(fromLeft.begin(), fromLeft.end(), [&](int a, int b) { return all[a].min.u < all[b].min.u; });

    std::vector<std::vector<int>> neighbours(areas.size());
    for (size_t i = 0; i < fromLeft.size(); ++i)
        for (size_t j = i + 1; j < fromLeft.size(); ++j) {
            const int a = fromLeft[i], b = fromLeft[j];
            // Sorted by left border, so all further ones begin even farther to the right.
            if (all[b].min.u > all[a].max.u + kTolerance)
                break;
            if (areas[a].look != areas[b].look || areas[a].look < 0 || !all[a].touches(all[b]))
                continue;
            neighbours[a].push_back(b);
            neighbours[b].push_back(a);
        }

    std::vector<OuterEdges> edges(areas.size());
    for (size_t i = 0; i < areas.size(); ++i)
        for (const std::vector<Edge>& outline : all[i].outlines) {
            std::vector<std::vector<Stretch>> common(outline.size());
            for (size_t edge = 0; edge < outline.size(); ++edge) {
                for (const int neighbour : neighbours[i]) {
                    // Between different owners, an edge that is a side of both areas stays in both
                    // outlines.
                    if (areas[i].owner != areas[neighbour].owner && isSideOf(outline[edge], areas[i]) &&
                        isSideOf(outline[edge], areas[neighbour]))
                        continue;
                    for (const std::vector<Edge>& others : all[neighbour].outlines)
                        for (const Edge& other : others)
                            addCommonStretch(outline[edge], other, &common[edge]);
                }
                // Must come before addRest, which appends a stretch to the lists.
                edges[i].areShared = edges[i].areShared || !common[edge].empty();
            }
            addRest(outline, common, &edges[i].lines);
        }
    return edges;
}
