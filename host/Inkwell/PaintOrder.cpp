/*
 * Finds an order for painting shapes so that nearer ones cover those behind them. Arrangement
 * first divides shapes that pierce others, then sorts them with getPaintOrder, a depth-first
 * search that puts a shape after those behind it. Shapes that cover one another in a ring have no
 * such order, so one of them is divided and the sorting repeated, for a limited number of rounds.
 * A part and its entry in m_places share an index, and once divided, the entry points to the
 * outlines in the part, so both must change together. ShapesOnPaper limits which pairs are
 * compared.
 */
#include "Inkwell/PaintOrder.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numeric>
#include <optional>

namespace {

constexpr double kTolerance = 1e-6;

struct Box {
    // Starts inside out, so a shape without points keeps a box that meets nothing.
    UV min{1e30, 1e30}, max{-1e30, -1e30};
    explicit Box(const OutlinesOnPaper& outlines) {
        for (const std::vector<UV>& outline : outlines)
            for (const UV& point : outline) {
                min = UV(std::min(min.u, point.u), std::min(min.v, point.v));
                max = UV(std::max(max.u, point.u), std::max(max.v, point.v));
            }
    }
    void widen() {
        // meets() takes off one tolerance, so two are added. A vertical line at u = 5 then meets a
        // face that starts at 5, although its own box has no width.
        min = min - 2 * UV(kTolerance, kTolerance);
        max = max + 2 * UV(kTolerance, kTolerance);
    }
    bool meets(const Box& other) const {
        return min.u < other.max.u - kTolerance && other.min.u < max.u - kTolerance &&
               min.v < other.max.v - kTolerance && other.min.v < max.v - kTolerance;
    }
};

bool isBehind(const PaintedShape& a, const PaintedShape& b) {
    constexpr double kLeastVolume = 1e-6;  // between faces that visibly overlap; parts of round ones touch inexactly
    // Positive leads mean that b is nearer.
    const Leads leads = getLeads(b, a);
    // If the shapes differ in distance, the sum over their overlap decides, so the one that is
    // mostly nearer wins. Lines have no area to speak of and are exempt from the least volume.
    if (std::max(leads.highest, -leads.lowest) > kTolerance &&
        (a.isLine || b.isLine || std::fabs(leads.sum) > kLeastVolume))
        return leads.sum > 0.0;
    // At the same distance, what is on top of something else is painted later. If both or neither
    // are, the order is free.
    return leads.doOverlap && b.isOnTop && !a.isOnTop;
}

// Finds shapes that may overlap another one, using a grid of squares.
class ShapesOnPaper {
public:
    // `byRank` determines the order in which they are found.
    ShapesOnPaper(const std::vector<PaintedShape>& shapes, const std::vector<int>& byRank) : m_byRank(byRank) {
        double sizes = 0.0;
        for (const PaintedShape& shape : shapes) {
            Box& box = m_boxes.emplace_back(*shape.outlines);
            if (shape.isLine)
                box.widen();  // it also meets the faces whose edge it runs along
            sizes += std::max(box.max.u - box.min.u, box.max.v - box.min.v);
            m_origin = UV(std::min(m_origin.u, box.min.u), std::min(m_origin.v, box.min.v));
            m_end = UV(std::max(m_end.u, box.max.u), std::max(m_end.v, box.max.v));
        }
        const double extent = std::max({m_end.u - m_origin.u, m_end.v - m_origin.v, 0.0});
        // A square is about as large as an average shape, so that most lookups touch few squares.
        // 99 shapes of size 2 on an extent of 100 give 1.98, thus 51 squares a side. The other
        // limits bound the memory and prevent a size of zero.
        m_square = std::max({sizes / double(shapes.size() + 1), extent / kMaxSide, kTolerance});
        m_side = int(extent / m_square) + 1;
        m_squares.resize(size_t(m_side) * m_side);
        // Ranks are added in rising order, so each list is sorted, as the binary search in
        // findOver() requires.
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
        // Puts the finds from different squares in order of rank, and removes shapes that share
        // several squares with this one. Callers rely on that order to stop early. The shape
        // itself may be included.
        std::sort(found.begin(), found.end());
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }

private:
    static constexpr int kMaxSide = 512;
    struct Squares {
        int left, right, low, high;
        // 8 by 8 squares still go into the grid. Larger shapes are kept in one list that each
        // search goes through.
        bool isLarge() const { return (right - left + 1) * (high - low + 1) > 64; }
    };

    Squares getSquares(const Box& box) const {
        // Rounding, or a widened box, can place a point just outside the grid, so the index is
        // limited to it.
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

    // Must outlive the grid, since ranks are translated through it in each search.
    const std::vector<int>& m_byRank;
    std::vector<Box> m_boxes;
    UV m_origin{1e30, 1e30}, m_end{-1e30, -1e30};
    double m_square = 1.0;
    int m_side = 1;
    std::vector<std::vector<int>> m_squares;
    std::vector<int> m_large;  // shapes that would cover too many squares
};

// Larger distances are nearer, so the farthest shapes come first. Those at the same distance keep
// their given order.
std::vector<int> sortByDistance(const std::vector<PaintedShape>& shapes) {
    std::vector<int> sorted(shapes.size());
    std::iota(sorted.begin(), sorted.end(), 0);
    std::ranges::stable_sort(sorted, {}, [&](int i) { return shapes[i].farthest; });
    return sorted;
}

}  // namespace

// Sorted by farthest point, except that each shape comes after overlapping ones that are partly farther away than its
// nearest point and behind it where they overlap.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes, std::vector<std::vector<int>>* rings) {
    if (rings)
        rings->clear();
    const std::vector<int> byDistance = sortByDistance(shapes);
    std::vector<int> order;
    ShapesOnPaper onPaper(shapes, byDistance);
    struct Step {
        int shape;
        std::vector<int> over;
        size_t next = 0;  // the next one to check
    };
    // The shapes being worked on, each waiting for the next one, which is behind it. An explicit
    // stack avoids deep recursion with many shapes.
    std::vector<Step> path;
    std::vector<bool> isStarted(shapes.size()), isDone(shapes.size());
    for (size_t first = 0; first < byDistance.size(); ++first) {
        const auto start = [&](int shape) {
            isStarted[shape] = true;
            // Shapes of lower rank than `first` are already done, so they needn't be looked up.
            path.push_back({shape, onPaper.findOver(shape, first)});
        };
        if (!isStarted[byDistance[first]])
            start(byDistance[first]);
        while (!path.empty()) {
            // This reference becomes invalid when start() extends the path, so it isn't used after
            // that.
            Step& step = path.back();
            const PaintedShape& shape = shapes[step.shape];
            int before = -1;
            while (before < 0 && step.next < step.over.size()) {
                const int other = byDistance[step.over[step.next++]];
                // The candidates are sorted by farthest point, so from here on they are entirely
                // nearer than this shape and can't be behind it.
                if (shapes[other].farthest > shape.nearest + kTolerance) {
                    step.next = step.over.size();
                } else if (!isDone[other] && (rings || !isStarted[other]) && isBehind(shapes[other], shape)) {
                    if (!isStarted[other]) {
                        before = other;
                        continue;
                    }
                    // Started but not done means that the other one is still on the path, so
                    // waiting for it would never end. The ring is the path from there on: each
                    // member has the next one behind it, and the last has the first.
                    std::vector<int>& ring = rings->emplace_back();
                    for (const Step& inRing : path)
                        if (!ring.empty() || inRing.shape == other)
                            ring.push_back(inRing.shape);
                }
            }
            if (before >= 0) {
                start(before);
            } else {
                // What was found behind it is in the order by now, except for members of a ring.
                // Example: A reaches from 0 to 5, and B starts at 1 but is behind A where they
                // overlap, so A waits and the order is B, A.
                order.push_back(step.shape);
                isDone[step.shape] = true;
                path.pop_back();
            }
        }
    }
    return order;
}

// ---- Shapes that pierce others -------------------------------------------------------------------------------------

namespace {

bool hasSurface(const PaintedShape& shape) { return shape.isPlane || shape.bulge != 0.0; }

// Checking the corners is enough, because the lead between two planes is linear. Corners that
// merely touch the plane count for neither side.
bool liesOnOneSide(const PaintedShape& face, const PaintedShape& plane) {
    bool isBefore = false, isBehind = false;
    for (const std::vector<UV>& outline : *face.outlines)
        for (const UV& point : outline) {
            const double lead = getDistance(face, point) - getDistance(plane, point);
            isBefore = isBefore || lead > kTolerance;
            isBehind = isBehind || lead < -kTolerance;
            if (isBefore && isBehind)
                return false;
        }
    return true;
}

// Such as the two halves of a cylinder, or walls in line.
bool haveSameSurface(const PaintedShape& a, const PaintedShape& b) {
    const auto areSame = [](const double(&some)[3], const double(&others)[3], double sign) {
        return std::ranges::equal(some, others,
                                  [&](double x, double y) { return std::fabs(x - sign * y) < kTolerance; });
    };
    // Reversing the direction across a cylinder leaves its surface the same, so both signs are
    // accepted. For flat shapes the direction doesn't matter.
    return areSame(a.at, b.at, 1.0) && std::fabs(a.bulge - b.bulge) < kTolerance &&
           (a.bulge == 0.0 || areSame(a.across, b.across, 1.0) || areSame(a.across, b.across, -1.0));
}

bool pierces(const PaintedShape& a, const PaintedShape& b) {
    // Faces of one solid meet at its edges but don't pierce each other; a negative number means no
    // solid. Shapes whose ranges of distance don't overlap can't meet either.
    if (!hasSurface(a) || !hasSurface(b) || (a.solid == b.solid && a.solid >= 0) || a.farthest > b.nearest ||
        b.farthest > a.nearest)
        return false;
    if (a.bulge == 0.0 && b.bulge == 0.0 && (liesOnOneSide(a, b) || liesOnOneSide(b, a)))
        return false;
    const Leads leads = getLeads(a, b);
    // A bulge of 0.5 against a flat face requires 6e-4 on both sides, two flat faces 1e-4.
    const double least = 1e-4 + 1e-3 * (std::fabs(a.bulge) + std::fabs(b.bulge));  // more than the chords are off
    return leads.lowest < -least && leads.highest > least;
}

// The corners of the smallest convex area around these points.
std::vector<UV> getHull(std::vector<UV> points) {
    std::ranges::sort(points, {}, [](const UV& point) { return std::pair(point.u, point.v); });
    std::vector<UV> hull;
    for (int side = 0; side < 2; ++side) {
        // The first pass builds the lower side from left to right, the second the upper side on
        // the way back. `first` protects the finished side from being taken apart.
        const size_t first = hull.size();
        for (const UV& point : points) {
            while (hull.size() > first + 1) {
                const UV a = hull[hull.size() - 2], b = hull.back() - a, c = point - a;
                // Keeps only left turns, so the hull runs counterclockwise, and points in line or
                // repeated in the same place are dropped.
                if (b.u * c.v - b.v * c.u > 0.0)
                    break;
                hull.pop_back();
            }
            hull.push_back(point);
        }
        // The end of one side is the start of the other.
        if (!hull.empty())
            hull.pop_back();
        std::ranges::reverse(points);
    }
    return hull;
}

// A line on paper across the way from one group of points to another, halfway between them. If the groups overlap, some
// points are on its wrong side.
CutOnPaper getCutHalfway(const std::vector<UV>& some, const std::vector<UV>& others) {
    // Both groups must have points. For points at u = 0 and 2 against 5 and 9, the middles are 1
    // and 7, and the cut is halfway between 2 and 5, at 3.5.
    UV middles[2];
    for (const int group : {0, 1})
        for (const std::vector<UV>& points = group ? others : some; const UV& point : points)
            middles[group] = middles[group] + 1.0 / double(points.size()) * point;
    const UV way = middles[1] - middles[0];
    const auto getPlace = [&](const UV& point) { return way.u * point.u + way.v * point.v; };
    const double last = getPlace(std::ranges::max(some, {}, getPlace)),
                 first = getPlace(std::ranges::min(others, {}, getPlace));
    return {{-(last + first) / 2, way.u, way.v}};
}

// A line on paper between two groups of points.
std::optional<CutOnPaper> findCutBetween(const std::vector<UV>& some, const std::vector<UV>& others) {
    const std::vector<UV> hulls[] = {getHull(some), getHull(others)};
    for (const int own : {0, 1})
        for (size_t i = 0; i < hulls[own].size(); ++i) {
            const UV from = hulls[own][i], way = hulls[own][(i + 1) % hulls[own].size()] - from;
            const double length = std::hypot(way.u, way.v);
            if (length < kTolerance)
                continue;
            // Gives the distance from this edge, positive towards the inside of its own hull. If
            // two convex areas can be separated, an edge of one of them does it, so trying both
            // hulls suffices.
            CutOnPaper cut{{(way.v * from.u - way.u * from.v) / length, -way.v / length, way.u / length}};
            double nearest = -1e30;
            for (const UV& point : hulls[1 - own])
                nearest = std::max(nearest, cut.getSide(point));
            // A point of the other hull is on the inner side, so this edge doesn't separate them.
            if (nearest >= kTolerance)
                continue;
            // `nearest` is usually negative here: at -4, the line moves 2 outwards, to the middle
            // of the gap.
            cut.sides[0] -= nearest / 2;  // halfway, because half the line of a hidden edge would show along the cut
            return cut;
        }
    return std::nullopt;
}

class Arrangement {
public:
    // m_places starts as a copy whose outlines are still those of the given shapes. These and the
    // function are kept by reference and must outlive this object.
    Arrangement(const std::vector<PaintedShape>& shapes, const std::function<OutlinesOnPaper(int)>& getEdges)
        : m_shapes(shapes), m_getEdges(getEdges), m_places(shapes) {
        for (size_t i = 0; i < shapes.size(); ++i)
            m_parts.push_back({int(i)});
    }

    std::vector<PaintedPart> run() {
        constexpr int kMostRounds = 20;
        dividePiercing();
        std::vector<std::vector<int>> rings;
        std::vector<int> order = getPaintOrder(m_places, &rings);
        // Opening one ring can leave or create others, so the order is determined anew. It stops
        // when nothing more can be divided or the rounds are used up; the last order is then used
        // as it is.
        for (int round = 0; round < kMostRounds && openRings(rings); ++round)
            order = getPaintOrder(m_places, &rings);
        std::vector<PaintedPart> sorted;
        // Moves the parts out, so run() can be called just once.
        for (const int i : order)
            sorted.push_back(std::move(m_parts[i]));
        return sorted;
    }

private:
    void dividePiercing() {
        const std::vector<int> byDistance = sortByDistance(m_shapes);
        ShapesOnPaper onPaper(m_shapes, byDistance);
        // Pointers into m_shapes stay valid while m_places grows, and each shape is divided by the
        // others as they were given, not by their parts.
        std::vector<std::vector<const PaintedShape*>> pierced(m_shapes.size());  // by the shape that will be divided
        for (size_t rank = 0; rank < byDistance.size(); ++rank) {
            const int shape = byDistance[rank];
            // Starting after the own rank visits each pair once.
            for (const int over : onPaper.findOver(shape, rank + 1)) {
                const int other = byDistance[over];
                if (m_shapes[other].farthest > m_shapes[shape].nearest)
                    break;
                if (m_shapes[shape].isLine != m_shapes[other].isLine) {
                    // The two indices add up to the same sum either way, so subtracting the line
                    // leaves the face.
                    const int line = m_shapes[shape].isLine ? shape : other, face = shape + other - line;
                    if (hasSurface(m_shapes[face]))
                        pierced[line].push_back(&m_shapes[face]);
                } else if (!m_shapes[shape].isLine && pierces(m_shapes[shape], m_shapes[other])) {
                    const bool isFirst = isDividedFirst(m_shapes[shape], m_shapes[other]);
                    pierced[isFirst ? shape : other].push_back(&m_shapes[isFirst ? other : shape]);
                }
            }
        }
        for (size_t i = 0; i < pierced.size(); ++i)
            if (m_shapes[i].isLine && !pierced[i].empty())
                replaceLine(int(i), divideLine(m_shapes[i], pierced[i]));
            else
                divide(int(i), pierced[i]);
    }
    // Components come out of their host, and small things out of large ones.
    static bool isDividedFirst(const PaintedShape& a, const PaintedShape& b) {
        return a.isOnTop != b.isOnTop ? a.isOnTop : getArea(*a.outlines) < getArea(*b.outlines);
    }
    void divide(int face, const std::vector<const PaintedShape*>& others) {
        std::vector<int> parts{face};
        for (const PaintedShape* other : others)
            for (size_t i = parts.size(); i-- > 0;)
                if (const int part = parts[i]; pierces(m_places[part], *other)) {
                    // Must come first, because divideFace measures against the first one. The
                    // others in its surface are included so that the emerging edge is drawn across
                    // them too.
                    std::vector<const PaintedShape*> inSurface{other};
                    std::ranges::copy_if(others, std::back_inserter(inSurface), [&](const PaintedShape* another) {
                        return another != other && haveSameSurface(*another, *other);
                    });
                    PartOfShape sides[2];
                    divideFace(m_places[part], findEdges(part), inSurface, sides);
                    // The front part was appended, and the one behind kept the old index.
                    if (replace(part, sides))
                        parts.push_back(int(m_places.size()) - 1);
                }
    }
    OutlinesOnPaper findEdges(int part) const {
        return m_parts[part].isWhole ? m_getEdges(m_parts[part].shape) : m_parts[part].part.edges;
    }

    // Each shape of a ring covers one and is covered by another. Dividing it between them opens the ring.
    bool openRings(const std::vector<std::vector<int>>& rings) {
        std::vector<bool> isDivided(m_places.size());
        bool isAny = false;
        // Once a shape has been divided, the other rings through it are out of date. They are
        // found again in the next round if they still exist.
        for (const std::vector<int>& ring : rings)
            if (std::ranges::none_of(ring, [&](int i) { return isDivided[i]; }))
                if (const int part = openRing(ring); part >= 0)
                    isDivided[part] = isAny = true;
        return isAny;
    }
    int openRing(const std::vector<int>& ring) {  // returns the part that was divided, or -1
        std::vector<std::pair<int, CutOnPaper>> others;
        // Tries lines first. For them the halfway cut is enough, while a face needs one that
        // clearly separates the two overlaps.
        for (const bool isLine : {true, false})
            for (size_t i = 0; i < ring.size(); ++i) {
                // As recorded by getPaintOrder, the next member is behind this one and the
                // previous one in front of it.
                const int part = ring[i], behind = ring[(i + 1) % ring.size()],
                          before = ring[(i + ring.size() - 1) % ring.size()];
                if (m_places[part].isLine != isLine)
                    continue;
                const std::vector<UV> overBehind = getCommonCorners(m_places[part], m_places[behind]),
                                      underBefore = getCommonCorners(m_places[part], m_places[before]);
                if (overBehind.empty() || underBefore.empty())
                    continue;
                const CutOnPaper halfway = getCutHalfway(overBehind, underBefore);
                const auto cut = isLine ? halfway : findCutBetween(overBehind, underBefore);
                if (cut && divideOnPaper(part, *cut))
                    return part;
                // Kept as a last resort for overlaps that no straight line separates. Part of an
                // overlap then ends up on the wrong side and can form a smaller ring.
                others.emplace_back(part, halfway);
            }
        for (const auto& [part, cut] : others)  // opens it in several rounds
            if (divideOnPaper(part, cut))
                return part;
        return -1;
    }
    bool divideOnPaper(int part, const CutOnPaper& cut) {
        if (m_places[part].isLine)
            return replaceLine(part, divideLine(m_places[part], cut));
        PartOfShape sides[2];
        divideFace(m_places[part], findEdges(part), cut, sides);
        return replace(part, sides);
    }

    // False if one side is empty, or too small to be seen.
    bool replace(int part, PartOfShape (&sides)[2]) {
        constexpr double kLeastArea = 1e-4;
        // Nothing has been changed yet, so the part remains usable as it was.
        if (std::min(getArea(sides[0].outlines), getArea(sides[1].outlines)) < kLeastArea)
            return false;
        // The front side gets a new index at the end and the one behind keeps its own, so other
        // indices stay valid.
        m_parts.push_back({m_parts[part].shape, false, std::move(sides[1])});
        m_places.push_back(PaintedShape(m_places[part]));
        m_parts[part] = {m_parts[part].shape, false, std::move(sides[0])};
        for (const int changed : {part, int(m_places.size()) - 1})
            settle(changed);
        return true;
    }
    bool replaceLine(int line, std::vector<PartOfShape> pieces) {
        for (size_t i = 0; i < pieces.size() && pieces.size() > 1; ++i) {
            const int at = i ? int(m_places.size()) : line;
            // The first piece takes the place of the line and the others are appended. Their
            // copied distances are replaced by settle().
            if (i) {
                m_parts.push_back({m_parts[line].shape});
                m_places.push_back(PaintedShape(m_places[line]));
            }
            m_parts[at] = {m_parts[line].shape, false, std::move(pieces[i])};
            settle(at);
        }
        return pieces.size() > 1;
    }
    void settle(int index) {
        PaintedShape& place = m_places[index];
        place.outlines = &m_parts[index].part.outlines;
        place.alongLine = m_parts[index].part.alongLine;
        // It keeps the range of the undivided face, which is wider than needed but still contains
        // the part.
        if (!place.isPlane && !place.isLine)  // the nearest point of a round face needn't be on its outline
            return;
        std::vector<double> distances = place.alongLine;
        for (size_t i = 0; i < place.outlines->size() && !place.isLine; ++i)
            for (const UV& point : (*place.outlines)[i])
                distances.push_back(getDistance(place, point));
        // The smallest value is the farthest: 3, 7 and 5 give 3 and 7.
        const auto [farthest, nearest] = std::ranges::minmax(distances);
        place.farthest = farthest;
        place.nearest = nearest;
    }

    const std::vector<PaintedShape>& m_shapes;
    const std::function<OutlinesOnPaper(int)>& m_getEdges;
    std::vector<PaintedShape> m_places;
    // A deque doesn't move its elements when it grows at the end, so the pointers in m_places stay
    // valid. A vector would break them.
    std::deque<PaintedPart> m_parts;  // for each of m_places, which point to their outlines
};

}  // namespace

std::vector<PaintedPart> arrange(const std::vector<PaintedShape>& shapes,
                                 const std::function<OutlinesOnPaper(int)>& getEdges) {
    return Arrangement(shapes, getEdges).run();
}
