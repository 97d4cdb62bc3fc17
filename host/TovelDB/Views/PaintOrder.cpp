/*
 * Puts faces and lines into an order for painting, far ones first, and cuts them where they pass
 * through faces. Distances grow towards the viewer, so the larger one is in front. getPaintOrder
 * sorts by distance, takes overlapping candidates from the grid in ShapesOnPaper and compares
 * pairs with isBehind. Shapes that overlap in a ring have no right order; getPaintOrder can report
 * them, while divideAt and divideLine split shapes at a cut.
 */
#include "TovelDB/Views/PaintOrder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

// A sloping plane plus, for round faces, a bulge across the axis. With at = {5, 0, 0}, across =
// {0, 1, 0} and bulge 2, the distance is 7 at u = 0, 6.6 at u = 0.6 and 5 at u = 1. Farther out,
// max keeps the root from becoming NaN.
double getDistance(const PaintedShape& face, const UV& point) {
    const double across = face.across[0] + face.across[1] * point.u + face.across[2] * point.v;
    return face.at[0] + face.at[1] * point.u + face.at[2] * point.v +
           face.bulge * std::sqrt(std::max(0.0, 1.0 - across * across));
}

namespace {

constexpr double kTolerance = 1e-6;

struct Box {
    // Starts inside out, so that the first point sets both corners; a box without points meets
    // nothing.
    UV min{1e30, 1e30}, max{-1e30, -1e30};
    explicit Box(const std::vector<std::vector<UV>>& outlines) {
        for (const std::vector<UV>& outline : outlines)
            for (const UV& point : outline) {
                min = UV(std::min(min.u, point.u), std::min(min.v, point.v));
                max = UV(std::max(max.u, point.u), std::max(max.v, point.v));
            }
    }
    bool meets(const Box& other) const {
        return min.u < other.max.u - kTolerance && other.min.u < max.u - kTolerance &&
               min.v < other.max.v - kTolerance && other.min.v < max.v - kTolerance;
    }
};

// Where outlines cross a strip between two heights that contains no corners. Sorted from left to right; the odd ones
// enter the area.
struct Crossing {
    double low, high;
    bool operator<(const Crossing& other) const { return low + high < other.low + other.high; }
};
std::vector<Crossing> cross(const std::vector<std::vector<UV>>& outlines, double low, double high) {
    std::vector<Crossing> crossings;
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            UV a = outline[i], b = outline[(i + 1) % outline.size()];
            if (a.v > b.v)
                std::swap(a, b);
            // Skips sides that don't span the strip. Level ones are left out too, as `at` would
            // divide by zero.
            if (a.v > low + 1e-12 || b.v < high - 1e-12 || b.v - a.v < 1e-12)
                continue;
            const auto at = [&](double v) { return a.u + (b.u - a.u) * (v - a.v) / (b.v - a.v); };
            crossings.push_back({at(low), at(high)});
        }
    std::sort(crossings.begin(), crossings.end());
    return crossings;
}

// Within the widest section that both faces cover, but not in its middle: there, a round post has no depth where it
// comes out of a floor.
bool findCommonPoint(const PaintedShape& a, const PaintedShape& b, UV* point) {
    // The corners of both faces divide the paper into strips in which no side begins or ends, so
    // the common sections there have straight sides.
    std::vector<double> heights;
    for (const PaintedShape* shape : {&a, &b})
        for (const std::vector<UV>& outline : *shape->outlines)
            for (const UV& corner : outline)
                heights.push_back(corner.v);
    std::sort(heights.begin(), heights.end());
    double widest = kTolerance;
    for (size_t i = 1; i < heights.size(); ++i) {
        const double low = heights[i - 1], high = heights[i];
        if (high - low < kTolerance)
            continue;
        const std::vector<Crossing> ofA = cross(*a.outlines, low, high), ofB = cross(*b.outlines, low, high);
        for (size_t j = 1; j < ofA.size(); j += 2)
            for (size_t k = 1; k < ofB.size(); k += 2) {
                const Crossing *left[] = {&ofA[j - 1], &ofB[k - 1]}, *right[] = {&ofA[j], &ofB[k]};
                // The widest place is at an end or where two sides cross.
                double places[] = {0.0, 1.0, 0.5, 0.5};
                // If the two left or the two right sides swap their order within the strip, they
                // cross at a fraction of its height: with below = 1 and above = -3, at 1 / (1 + 3)
                // = 0.25.
                for (int side : {0, 1}) {
                    const Crossing* const* sides = side ? right : left;
                    const double below = sides[0]->low - sides[1]->low, above = sides[0]->high - sides[1]->high;
                    if (below * above < 0.0)
                        places[2 + side] = below / (below - above);
                }
                for (const double place : places) {
                    const auto at = [place](const Crossing* side) {
                        return side->low + place * (side->high - side->low);
                    };
                    const double from = std::max(at(left[0]), at(left[1])), to = std::min(at(right[0]), at(right[1]));
                    // The width to beat starts at kTolerance, so slivers give no point. A section
                    // from 2 to 12 gives u = 2 + 0.4 * 10 = 6.
                    if (to - from > widest) {
                        widest = to - from;
                        *point = UV(from + 0.4 * (to - from), low + place * (high - low));
                    }
                }
            }
    }
    return widest > kTolerance;
}

// Counts the sides to the right of the point; an odd number means inside, so holes work whatever
// their direction. Comparing both ends with > also keeps level sides from dividing by zero.
bool isInside(const PaintedShape& face, const UV& point) {
    bool inside = false;
    for (const std::vector<UV>& outline : *face.outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            if ((a.v > point.v) != (b.v > point.v) && point.u < a.u + (b.u - a.u) * (point.v - a.v) / (b.v - a.v))
                inside = !inside;
        }
    return inside;
}

// The parts of a line that are over a face, as fractions of its length.
std::vector<std::pair<double, double>> getStretches(const UV& start, const UV& way, const PaintedShape& face) {
    std::vector<double> places{0.0, 1.0};
    for (const std::vector<UV>& outline : *face.outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV corner = outline[i], side = outline[(i + 1) % outline.size()] - corner, to = corner - start;
            const double turn = way.u * side.v - way.v * side.u;
            // Where the line meets the side or its extension. For a way of (4, 0) from the origin
            // and a side from (1, -1) to (1, 1), it is 2 / 8 = 0.25. Parallel sides get -1 and
            // drop out.
            const double place = turn == 0.0 ? -1.0 : (to.u * side.v - to.v * side.u) / turn;
            if (place > 0.0 && place < 1.0)
                places.push_back(place);
        }
    std::sort(places.begin(), places.end());
    std::vector<std::pair<double, double>> stretches;
    // Places on the mere extension of a side do no harm, as the middle of each piece is tested,
    // but a stretch may come in several adjoining pieces.
    for (size_t i = 1; i < places.size(); ++i)
        if (isInside(face, start + (places[i - 1] + places[i]) / 2 * way))
            stretches.emplace_back(places[i - 1], places[i]);
    return stretches;
}

// How much closer to the viewer a line is than a face, measured in the middle of the longest part over it; 0 if there
// is none.
double getLead(const PaintedShape& line, const PaintedShape& face) {
    const std::vector<UV>& points = (*line.outlines)[0];
    double longest = kTolerance, lead = 0.0;
    for (size_t i = 1; i < points.size(); ++i) {
        const UV start = points[i - 1], way = points[i] - start;
        for (const auto& [from, to] : getStretches(start, way, face)) {
            // A line seen from its end still has a place.
            const double middle = (from + to) / 2,
                         length = (to - from) * std::max(std::hypot(way.u, way.v), 2 * kTolerance);
            if (length <= longest)
                continue;
            longest = length;
            lead = line.alongLine[i - 1] + middle * (line.alongLine[i] - line.alongLine[i - 1]) -
                   getDistance(face, start + middle * way);
        }
    }
    return lead;
}

// False also stands for undecided: two lines, or faces without a common point, place no demand on
// the order.
bool isBehind(const PaintedShape& a, const PaintedShape& b) {
    if (a.isLine && b.isLine)
        return false;
    if (a.isLine || b.isLine)
        return (a.isLine ? getLead(a, b) : -getLead(b, a)) < -kTolerance;
    UV point;
    if (!findCommonPoint(a, b, &point))
        return false;
    const double lead = getDistance(b, point) - getDistance(a, point);
    // Faces at the same distance are decided by isOnTop. If both or neither have it, neither is
    // behind the other, so they don't form a ring of two.
    return std::fabs(lead) > kTolerance ? lead > 0.0 : b.isOnTop && !a.isOnTop;
}

}  // namespace

// Sums signed areas, so a hole has to run against its outer outline to be subtracted: a square of
// side 2 gives 8, a hole of side 1 in the other direction -2, and the area is 3.
double getArea(const std::vector<std::vector<UV>>& outlines) {
    double twice = 0.0;
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            twice += a.u * b.v - a.v * b.u;
        }
    return std::fabs(twice / 2);
}

namespace {

// The part of a face in front of another face, or the part behind it.
class SideOfCut {
public:
    // The sign makes the depth 0 or more on the wanted side. Both shapes are kept as references
    // and must outlive this object.
    SideOfCut(const PaintedShape& face, const PaintedShape& pierced, bool isBefore)
        : m_face(face), m_pierced(pierced), m_sign(isBefore ? 1.0 : -1.0) {}

    // Where the outline leaves this side, the part follows the cut to the nearest place where it enters it again.
    std::vector<std::vector<UV>> clip(const std::vector<UV>& outline) const {
        // Past this check some point has a negative depth, so each run found has a definite start
        // and end.
        if (std::ranges::all_of(outline, [&](const UV& point) { return getDepth(point) >= 0.0; }))
            return {outline};
        const std::vector<std::vector<UV>> runs = getRuns(outline);
        std::vector<size_t> entries(runs.size());
        std::iota(entries.begin(), entries.end(), 0);
        std::vector<size_t> exits = entries, next = entries;
        // The part follows the cut from an exit to the entry of the same rank. In an arch cut
        // through its legs, the outer run enters at 9 and exits at 2, the inner one enters at 3
        // and exits at 8. Exits 2, 8 and entries 3, 9 pair up and link both runs into one part.
        std::ranges::sort(entries, {}, [&](size_t run) { return getPlaceOnCut(runs[run].front()); });
        std::ranges::sort(exits, {}, [&](size_t run) { return getPlaceOnCut(runs[run].back()); });
        for (size_t i = 0; i < runs.size(); ++i)
            next[exits[i]] = entries[i];
        std::vector<std::vector<UV>> parts;
        std::vector<bool> isDone(runs.size());
        for (size_t first = 0; first < runs.size(); ++first) {
            std::vector<UV> part;
            for (size_t run = first; !isDone[run]; run = next[run]) {
                isDone[run] = true;
                part.insert(part.end(), runs[run].begin(), runs[run].end());
                addCurve(part.back(), runs[next[run]].front(), &part);
            }
            if (part.size() > 2)
                parts.push_back(std::move(part));
        }
        return parts;
    }
    void addEdges(const std::vector<UV>& line, std::vector<std::vector<UV>>* edges) const {
        bool goesOn = false;
        for (size_t i = 1; i < line.size(); ++i) {
            UV a = line[i - 1], b = line[i];
            const double depthA = getDepth(a), depthB = getDepth(b);
            if (std::max(depthA, depthB) <= kTolerance) {
                goesOn = false;
                continue;
            }
            // Replaces the end beyond the cut. If that is a, goesOn is false, because the previous
            // segment ended on the other side, and a new edge begins at the cut.
            if (depthA * depthB < 0.0)
                (depthA < 0.0 ? a : b) = crossBetween(a, b);
            if (!goesOn)
                edges->push_back({a});
            edges->back().push_back(b);
            goesOn = depthB >= 0.0;
        }
    }

    // Adds the lines along which the part emerges from the pierced face.
    void addCut(const std::vector<UV>& part, std::vector<std::vector<UV>>* edges) const {
        const UV toPierced = -1e-3 * getRise();  // pipes fill their hole
        for (size_t i = 0; i < part.size(); ++i) {
            const UV start = part[i], end = part[(i + 1) % part.size()], way = end - start;
            if (std::max(std::fabs(getDepth(start)), std::fabs(getDepth(end))) > kTolerance)
                continue;
            // If there is a rise, the test runs beside the cut, where the depth is lower by 1e-3,
            // but the edges are added at the unshifted place.
            for (const auto& [from, to] : getStretches(start + toPierced, way, m_pierced))
                edges->push_back({start + from * way, start + to * way});
        }
    }

private:
    // The stretches of the outline on this side, which it also leaves.
    std::vector<std::vector<UV>> getRuns(const std::vector<UV>& outline) const {
        // The first run collects the points before the first entry. The outline is closed, so they
        // belong to the end of the last run and are moved there below.
        std::vector<std::vector<UV>> runs(1);
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            const double depthA = getDepth(a), depthB = getDepth(b);
            if (depthA >= 0.0)
                runs.back().push_back(a);
            // The order of these steps matters: a crossing that enters must open the new run, and
            // one that leaves must end the current run after its last corner.
            if (depthA < 0.0 && depthB >= 0.0)
                runs.emplace_back();
            if (depthA * depthB < 0.0)
                runs.back().push_back(crossBetween(a, b));
        }
        if (runs.size() > 1)  // the last one continues at the first point
            runs.back().insert(runs.back().end(), runs.front().begin(), runs.front().end());
        runs.erase(runs.begin());
        return runs;
    }
    double getPlaceOnCut(const UV& point) const {
        // Orders points along the cut. For flat faces, this is at right angles to the slope of the
        // depth: if the depth is u, the place is v. A round face is ordered across its axis.
        return m_face.bulge != 0.0
                   ? m_face.across[1] * point.u + m_face.across[2] * point.v
                   : (m_face.at[1] - m_pierced.at[1]) * point.v - (m_face.at[2] - m_pierced.at[2]) * point.u;
    }
    double getDepth(const UV& point) const {
        return m_sign * (getDistance(m_face, point) - getDistance(m_pierced, point));
    }
    // The way along the axis of a round face on which its depth increases by 1. None if the axis is parallel to the
    // pierced face, as that of a round column in a wall; the face then emerges along straight lines.
    UV getRise() const {
        // Along the axis the bulge stays the same, so the depth is linear there if the pierced
        // face is flat, and two points give its slope. If it grows by 0.5 over (0, 1), the result
        // is (0, 2).
        const UV alongAxis(-m_face.across[2], m_face.across[1]);
        const double rise = getDepth(alongAxis) - getDepth(UV());
        return std::fabs(rise) < kTolerance ? UV() : 1.0 / rise * alongAxis;
    }
    // A round face emerges along a curve. Its ends are copied, because they may be in the part, which grows.
    void addCurve(UV from, UV to, std::vector<UV>* part) const {
        constexpr int kSteps = 60;
        for (int i = 1; i < kSteps && m_face.bulge != 0.0; ++i) {
            // The cosine sets the points closer together at the ends, where a round face bends
            // away most steeply: the first is at 0.0007 of the way, the 30th at 0.5.
            const UV point = from + (1.0 - std::cos(std::numbers::pi * i / kSteps)) / 2 * (to - from);
            part->push_back(point - getDepth(point) * getRise());
        }
    }
    UV crossBetween(UV a, UV b) const {
        // The depths must have opposite signs. For flat faces, the interpolation below is exact: 3
        // and -1 give 3 / 4 of the way. A round face isn't linear, so 20 halvings first shrink the
        // interval to about a millionth.
        for (int i = 0; i < 20 && m_face.bulge != 0.0; ++i) {
            const UV middle = a + 0.5 * (b - a);
            (getDepth(a) * getDepth(middle) > 0.0 ? a : b) = middle;
        }
        return a + getDepth(a) / (getDepth(a) - getDepth(b)) * (b - a);
    }

    const PaintedShape &m_face, &m_pierced;
    double m_sign;
};

bool liesOnBothSides(const PaintedShape& face, const PaintedShape& pierced) {
    const double least = 1e-4 + 1e-3 * std::fabs(face.bulge);  // more than the chords of a round face are off
    double lowest = 0.0, highest = 0.0;
    for (const std::vector<UV>& outline : *face.outlines)
        for (const UV& point : outline) {
            const double lead = getDistance(face, point) - getDistance(pierced, point);
            lowest = std::min(lowest, lead);
            highest = std::max(highest, lead);
        }
    return lowest < -least && highest > least;
}

}  // namespace

// Side 0 gets what is behind the pierced face, side 1 what is in front. After false, parts may
// hold leftovers of the attempt and mustn't be used.
bool divideAt(const PaintedShape& pierced, const PaintedShape& face, const std::vector<std::vector<UV>>& edges,
              PartOfFace (&parts)[2], bool mustMeet) {
    if (!liesOnBothSides(face, pierced))
        return false;
    for (const int side : {0, 1}) {
        const SideOfCut ofCut(face, pierced, side == 1);
        parts[side] = PartOfFace();
        for (const std::vector<UV>& outline : *face.outlines)
            std::ranges::move(ofCut.clip(outline), std::back_inserter(parts[side].outlines));
        for (const std::vector<UV>& line : edges)
            ofCut.addEdges(line, &parts[side].edges);
        for (size_t i = 0; side == 1 && mustMeet && i < parts[side].outlines.size(); ++i)
            ofCut.addCut(parts[side].outlines[i], &parts[side].edges);
        PaintedShape half = face;
        half.outlines = &parts[side].outlines;
        UV point;
        // The surface of the pierced face is computed beyond its outlines too. With mustMeet, both
        // parts have to overlap the face itself, or the cut would be beside it.
        if (parts[side].outlines.empty() || (mustMeet && !findCommonPoint(half, pierced, &point)))
            return false;
    }
    return true;
}

std::vector<PartOfLine> divideLine(const PaintedShape& line, const std::vector<PaintedShape>& shapes) {
    const std::vector<UV>& points = (*line.outlines)[0];
    std::vector<PartOfLine> parts{{{points[0]}, {line.alongLine[0]}}};
    for (size_t i = 1; i < points.size(); ++i) {
        const UV start = points[i - 1], way = points[i] - start;
        const double from = line.alongLine[i - 1], to = line.alongLine[i];
        std::vector<double> places;
        for (const PaintedShape& face : shapes) {
            // The fraction below relies on distances that change linearly, which those of a round
            // face don't.
            if (!face.isPlane)
                continue;
            // Leads of the line over the face at both ends. With 3 and -1 the line passes through
            // at 3 / 4 of the way, which counts if the face covers that point.
            const double first = from - getDistance(face, start), last = to - getDistance(face, points[i]);
            if (first * last < 0.0 && isInside(face, start + first / (first - last) * way))
                places.push_back(first / (first - last));
        }
        std::sort(places.begin(), places.end());
        for (const double place : places) {
            const PartOfLine cut{{start + place * way}, {from + place * (to - from)}};
            parts.back().points.push_back(cut.points[0]);
            parts.back().distances.push_back(cut.distances[0]);
            parts.push_back(cut);
        }
        parts.back().points.push_back(points[i]);
        parts.back().distances.push_back(to);
    }
    return parts;
}

namespace {

// Finds shapes that may overlap another one, using a grid of squares.
class ShapesOnPaper {
public:
    // `byRank` determines the order in which they are found.
    ShapesOnPaper(const std::vector<PaintedShape>& shapes, const std::vector<int>& byRank) : m_byRank(byRank) {
        double sizes = 0.0;
        for (const PaintedShape& shape : shapes) {
            const Box& box = m_boxes.emplace_back(*shape.outlines);
            sizes += std::max(box.max.u - box.min.u, box.max.v - box.min.v);
            m_origin = UV(std::min(m_origin.u, box.min.u), std::min(m_origin.v, box.min.v));
            m_end = UV(std::max(m_end.u, box.max.u), std::max(m_end.v, box.max.v));
        }
        const double extent = std::max({m_end.u - m_origin.u, m_end.v - m_origin.v, 0.0});
        // Squares are about as large as an average shape: three shapes with sizes of 8 in total
        // and an extent of 20 give 8 / 4 = 2, and 11 squares a side. kMaxSide limits the grid for
        // many tiny shapes.
        m_square = std::max({sizes / double(shapes.size() + 1), extent / kMaxSide, kTolerance});
        m_side = int(extent / m_square) + 1;
        m_squares.resize(size_t(m_side) * m_side);
        // Ranks are added in ascending order, so the lists are sorted, as the binary search in
        // findOver requires.
        for (size_t rank = 0; rank < byRank.size(); ++rank)
            if (const Squares squares = getSquares(m_boxes[byRank[rank]]); squares.isLarge())
                m_large.push_back(int(rank));
            else
                forEach(squares, [&](std::vector<int>& ranks) { ranks.push_back(int(rank)); });
    }

    // The ranks of overlapping shapes, starting with the given one.
    std::vector<int> findOver(int shape, size_t from) {
        const Box& box = m_boxes[shape];
        std::vector<int> found;
        const auto take = [&](const std::vector<int>& ranks) {
            for (auto rank = std::lower_bound(ranks.begin(), ranks.end(), int(from)); rank != ranks.end(); ++rank)
                if (m_boxes[m_byRank[*rank]].meets(box))
                    found.push_back(*rank);
        };
        take(m_large);
        forEach(getSquares(box), take);
        // A shape in several squares is found several times. Besides bringing repeats together,
        // the sorting lets getPaintOrder stop at the first shape that is too near.
        std::sort(found.begin(), found.end());
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }

private:
    static constexpr int kMaxSide = 512;
    struct Squares {
        int left, right, low, high;
        bool isLarge() const { return (right - left + 1) * (high - low + 1) > 64; }
    };

    Squares getSquares(const Box& box) const {
        // The far edge would fall outside the grid, hence the clamp. It comes before the
        // conversion to int, which couldn't hold the 1e30 of an empty box.
        const auto at = [this](double place) { return int(std::clamp(place / m_square, 0.0, m_side - 1.0)); };
        return {at(box.min.u - m_origin.u), at(box.max.u - m_origin.u), at(box.min.v - m_origin.v),
                at(box.max.v - m_origin.v)};
    }
    template <class Visit>
    void forEach(const Squares& squares, Visit visit) {
        for (int v = squares.low; v <= squares.high; ++v)
            for (int u = squares.left; u <= squares.right; ++u)
                visit(m_squares[size_t(v) * m_side + u]);
    }

    const std::vector<int>& m_byRank;
    std::vector<Box> m_boxes;
    UV m_origin{1e30, 1e30}, m_end{-1e30, -1e30};
    double m_square = 1.0;
    int m_side = 1;
    std::vector<std::vector<int>> m_squares;
    std::vector<int> m_large;  // shapes that would cover too many squares
};

}  // namespace

// Sorted by farthest point, except that each shape comes after overlapping ones that are partly farther away than its
// nearest point and behind it where they overlap.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes, std::vector<std::vector<int>>* rings) {
    if (rings)
        rings->clear();
    std::vector<int> byDistance(shapes.size()), order;
    std::iota(byDistance.begin(), byDistance.end(), 0);
    std::stable_sort(byDistance.begin(), byDistance.end(),
                     [&](int a, int b) { return shapes[a].farthest < shapes[b].farthest; });
    ShapesOnPaper onPaper(shapes, byDistance);
    // A shape waiting for those behind it, with the progress through its candidates. An explicit
    // stack replaces recursion, which could go deep in long chains.
    struct Step {
        int shape;
        std::vector<int> over;
        size_t next = 0;  // the next one to check
    };
    std::vector<Step> path;
    std::vector<bool> isStarted(shapes.size()), isDone(shapes.size());
    for (size_t first = 0; first < byDistance.size(); ++first) {
        const auto start = [&](int shape) {
            isStarted[shape] = true;
            // Shapes with ranks below first are done already, so the search leaves them out.
            path.push_back({shape, onPaper.findOver(shape, first)});
        };
        if (!isStarted[byDistance[first]])
            start(byDistance[first]);
        while (!path.empty()) {
            Step& step = path.back();
            const PaintedShape& shape = shapes[step.shape];
            int before = -1;
            while (before < 0 && step.next < step.over.size()) {
                const int other = byDistance[step.over[step.next++]];
                // Candidates are sorted by their farthest points, so the remaining ones are too
                // near as well.
                if (shapes[other].farthest > shape.nearest + kTolerance) {
                    step.next = step.over.size();
                } else if (!isDone[other] && (rings || !isStarted[other]) && isBehind(shapes[other], shape)) {
                    // An unstarted shape behind this one goes first; step.next has already moved
                    // on, so the scan resumes after it.
                    if (!isStarted[other]) {
                        before = other;
                        continue;
                    }
                    // A shape that is started but not done is on the path and waits for this one.
                    // With A, B, C on the path and A behind C, the ring is A, B, C. The order then
                    // ignores that A is behind C.
                    std::vector<int>& ring = rings->emplace_back();
                    for (const Step& inRing : path)
                        if (!ring.empty() || inRing.shape == other)
                            ring.push_back(inRing.shape);
                }
            }
            // start may reallocate path, so step mustn't be used after it.
            if (before >= 0) {
                start(before);
            } else {
                order.push_back(step.shape);
                isDone[step.shape] = true;
                path.pop_back();
            }
        }
    }
    return order;
}
