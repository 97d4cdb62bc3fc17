/*
 * Measures how far one shape on paper is in front of another. For two faces, both outlines are cut
 * into level strips with straight sides, and the lead is sampled along rows of their common parts,
 * with more samples where a round surface bends away. For a line and a face, the line is clipped
 * to the outlines and sampled on the stretches that remain. Distances grow towards the viewer, so
 * a positive lead means that the first shape is in front. `Strips` remembers its position between
 * calls, so strips must be requested from the lowest upwards.
 */
#include "Inkwell/PaintedShape.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kTolerance = 1e-6;
constexpr double kNarrow = 1e-4;  // the common area of neighbouring faces

// Counts the sides to the right of the point; an odd number means inside, so holes work in either
// direction. Level sides fail the first test, which also prevents a division by zero, and a corner
// at the height of the point isn't counted twice where the outline passes through it.
bool isInside(const OutlinesOnPaper& outlines, const UV& point) {
    bool inside = false;
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            if ((a.v > point.v) != (b.v > point.v) && point.u < a.u + (b.u - a.u) * (point.v - a.v) / (b.v - a.v))
                inside = !inside;
        }
    return inside;
}

}  // namespace

// From -1 to 1 between the sides of a cylinder.
static double getAcross(const PaintedShape& face, const UV& point) {
    return face.across[0] + face.across[1] * point.u + face.across[2] * point.v;
}

static bool isBent(const PaintedShape& face) { return face.bend[0] != 0.0 || face.bend[2] != 0.0; }

// Beyond the sides of a cylinder the root is held at 0, so the surface goes on as the plane
// through the axis instead of giving NaN. With a bulge of 2, a point at 0.6 across is 2 * 0.8 =
// 1.6 in front of that plane.
double getDistance(const PaintedShape& face, const UV& point) {
    const double across = getAcross(face, point);
    const UV aside = point - face.middle;
    return face.at[0] + face.at[1] * point.u + face.at[2] * point.v + face.bend[0] * aside.u * aside.u +
           face.bend[1] * aside.u * aside.v + face.bend[2] * aside.v * aside.v +
           face.bulge * std::sqrt(std::max(0.0, 1.0 - across * across));
}

static double getSlope(const PaintedShape& face, const UV& way) { return face.at[1] * way.u + face.at[2] * way.v; }

void addBends(const PaintedShape& face, const UV& start, const UV& way, double slope, std::vector<double>* places) {
    const double before = getAcross(face, start), change = getAcross(face, start + way) - before;
    if (face.bulge == 0.0 || std::fabs(change) < 1e-12)
        return;
    // With x as the position across, the distance changes by the slope of the plane minus bulge *
    // change * x / sqrt(1 - x * x). Setting this equal to `slope` gives x / sqrt(1 - x * x) =
    // steepness, hence x = steepness / hypot(1, steepness). A steepness of 0.75 gives 0.6; equal
    // slopes give 0, the crest.
    const double steepness = (getSlope(face, way) - slope) / (face.bulge * change);
    for (const double across : {-1.0, steepness / std::hypot(1.0, steepness), 1.0})
        if (const double place = (across - before) / change; place > 0.0 && place < 1.0)
            places->push_back(place);
}

void addBends(const PaintedShape& face, const PaintedShape& other, const UV& start, const UV& way,
              std::vector<double>* places) {
    addBends(face, start, way, getSlope(other, way), places);
    addBends(other, start, way, getSlope(face, way), places);
    if (isBent(face) || isBent(other))
        places->insert(places->end(), {0.2, 0.4, 0.6, 0.8});
    if (face.bulge == 0.0 || other.bulge == 0.0)
        return;
    // Between these, one round face can come out of the other and go back in.
    for (const PaintedShape* round : {&face, &other}) {
        const double before = getAcross(*round, start), change = getAcross(*round, start + way) - before;
        // Close to the sines of 15, 30, 45, 60 and 75 degrees, so the samples are evenly spaced
        // around the circle and closest together near the sides, where the surface falls off
        // fastest.
        for (const double across : {0.26, 0.5, 0.71, 0.87, 0.97})
            for (const double side : {-across, across})
                if (const double place = (side - before) / change; place > 0.0 && place < 1.0)
                    places->push_back(place);
    }
}

// The sign is dropped after the sum, so a hole is subtracted whichever way the outer outline runs:
// a square of 2 by 2 with a hole of 1 by 1 gives |8 - 2| / 2 = 3.
double getArea(const OutlinesOnPaper& outlines) {
    double twice = 0.0;
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            twice += a.u * b.v - a.v * b.u;
        }
    return std::fabs(twice / 2);
}

// Cuts the line wherever it meets a side or its extension, then keeps the pieces whose middle is
// inside. Meeting an extension merely splits a stretch in two, so stretches may touch. A line
// without length yields 0 to 1 if its point is inside.
std::vector<std::pair<double, double>> getStretches(const UV& start, const UV& way, const OutlinesOnPaper& outlines) {
    std::vector<double> places{0.0, 1.0};
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV corner = outline[i], side = outline[(i + 1) % outline.size()] - corner, to = corner - start;
            const double turn = way.u * side.v - way.v * side.u;
            const double place = turn == 0.0 ? -1.0 : (to.u * side.v - to.v * side.u) / turn;
            if (place > 0.0 && place < 1.0)
                places.push_back(place);
        }
    std::sort(places.begin(), places.end());
    std::vector<std::pair<double, double>> stretches;
    for (size_t i = 1; i < places.size(); ++i)
        if (isInside(outlines, start + (places[i - 1] + places[i]) / 2 * way))
            stretches.emplace_back(places[i - 1], places[i]);
    return stretches;
}

// ---- Strips --------------------------------------------------------------------------------------------------------

Strips::Strips(const OutlinesOnPaper& outlines) {
    for (const std::vector<UV>& outline : outlines)
        for (size_t i = 0; i < outline.size(); ++i) {
            const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
            // Level sides bound a strip but don't cross it, and `Side::at` would divide by zero.
            if (std::fabs(b.v - a.v) > 1e-12)
                m_sides.push_back(a.v < b.v ? Side{a, b} : Side{b, a});
        }
    std::ranges::sort(m_sides, {}, [](const Side& side) { return side.low.v; });
}

// Requires ascending strips without corners between `low` and `high`, because sides that end below
// `high` are dropped for good. The result is overwritten by the next call.
const std::vector<Crossing>& Strips::cross(double low, double high) {
    for (; m_next < m_sides.size() && m_sides[m_next].low.v <= low + 1e-12; ++m_next)
        m_met.push_back(&m_sides[m_next]);
    std::erase_if(m_met, [&](const Side* side) { return side->high.v < high - 1e-12; });
    m_crossings.clear();
    for (const Side* side : m_met)
        m_crossings.push_back({side->at(low), side->at(high)});
    // Sorted by the middle of the strip, since sides that meet in a corner at its lower or upper
    // end are equal there. Sides from 1 to 0 and from 1 to 3 have sums of 1 and 4.
    std::ranges::sort(m_crossings, {}, [](const Crossing& crossing) { return crossing.low + crossing.high; });
    return m_crossings;
}

// ---- Two shapes ----------------------------------------------------------------------------------------------------

namespace {

// A part of the common area of two faces, between two heights. It is bounded by one side of each face at either end.
struct CommonPart {
    double low, high;
    bool isFlat;  // compared to the whole area
    Crossing left[2], right[2];

    // Index 0 is a side of the first face, 1 of the second. The common area starts at whichever
    // left side is further right.
    double getLeft(double place) const { return std::max(left[0].at(place), left[1].at(place)); }
    double getRight(double place) const { return std::min(right[0].at(place), right[1].at(place)); }
    UV getPoint(double place, double across) const {
        const double from = getLeft(place);
        return {from + across * (getRight(place) - from), low + place * (high - low)};
    }
    // Where its outline has corners, from 0 (low) to 1 (high).
    std::vector<double> getPlaces() const {
        std::vector<double> places{0.0, 1.0};
        const auto add = [&](const Crossing& a, const Crossing& b) {
            // Sides cross if the gap between them changes its sign. A gap of 1 below and -3 above
            // closes at 1 / (1 + 3) = 0.25.
            const double below = a.low - b.low, above = a.high - b.high;
            if (below * above < 0.0)
                places.push_back(below / (below - above));
        };
        add(left[0], left[1]);
        add(right[0], right[1]);
        for (const Crossing& side : left)
            for (const Crossing& other : right)
                add(side, other);
        std::erase_if(places, [&](double place) { return getRight(place) < getLeft(place) - kTolerance; });
        return places;
    }
    // Also true if there are no places, so visitors get at least one.
    bool isNarrow(const std::vector<double>& places) const {
        return std::ranges::all_of(places, [&](double place) { return getRight(place) - getLeft(place) < kNarrow; });
    }
};

// Calls `visit` for the pieces of the common area, from the lowest strip up. Strips end at the
// corners of either face, so all sides are straight within them. The places are not sorted.
template <class Visit>
void forEachCommonPart(const OutlinesOnPaper& a, const OutlinesOnPaper& b, Visit visit) {
    std::vector<double> heights;
    double least = -1e30, most = 1e30;
    for (const OutlinesOnPaper* outlines : {&a, &b}) {
        double low = 1e30, high = -1e30;
        for (const std::vector<UV>& outline : *outlines)
            for (const UV& corner : outline) {
                heights.push_back(corner.v);
                low = std::min(low, corner.v);
                high = std::max(high, corner.v);
            }
        least = std::max(least, low);
        most = std::min(most, high);
    }
    // Removes everything if the faces share no height, since `least` then exceeds `most`, and the
    // loop below doesn't run.
    std::erase_if(heights, [&](double height) { return height < least || height > most; });
    std::sort(heights.begin(), heights.end());
    Strips stripsOfA(a), stripsOfB(b);
    for (size_t i = 1; i < heights.size(); ++i) {
        const double low = heights[i - 1], high = heights[i];
        if (high - low < kTolerance)
            continue;
        const std::vector<Crossing>&ofA = stripsOfA.cross(low, high), &ofB = stripsOfB.cross(low, high);
        for (size_t j = 1; j < ofA.size(); j += 2)
            for (size_t k = 1; k < ofB.size(); k += 2) {
                const CommonPart part{
                    low, high, high - low < (most - least) / 20, {ofA[j - 1], ofB[k - 1]}, {ofA[j], ofB[k]}};
                const std::vector<double> places = part.getPlaces();
                if (!part.isNarrow(places))
                    visit(part, places);
            }
    }
}

void addBetween(std::vector<double>* places) {
    const auto [low, high] = std::ranges::minmax(*places);
    for (const double part : {0.05, 0.15, 0.3, 0.5, 0.7, 0.85, 0.95})
        places->push_back(low + part * (high - low));
}

// A level line through a common part, with the mean lead along it.
struct Row {
    double height = 0.0, width = 0.0, lead = 0.0;
};
// The volume between two faces, from one row to the next. At the tip of a triangle, a face can be far in front and
// still have no width.
double sumUp(const Row& a, const Row& b) {
    // The exact integral if lead and width both change evenly. From a tip with a lead of 6 to a
    // width of 2 with a lead of 0, over a height of 1, it gives 6 * 2 / 6 = 2, while the product
    // of the means would be 3.
    return (b.height - a.height) * (a.lead * (2 * a.width + b.width) + b.lead * (a.width + 2 * b.width)) / 6;
}

// The extremes come from the samples, the sum from the volume between rows. Between flat faces the
// lead is linear, so the corners suffice; round ones can bulge out between them and need more
// rows.
Leads getLeadsOfFace(const PaintedShape& face, const PaintedShape& other) {
    const bool isRound = face.bulge != 0.0 || other.bulge != 0.0 || isBent(face) || isBent(other);
    Leads leads;
    std::vector<double> across;
    forEachCommonPart(*face.outlines, *other.outlines, [&](const CommonPart& part, std::vector<double> places) {
        if (isRound && !part.isFlat)
            addBetween(&places);
        std::ranges::sort(places);
        Row before;
        for (const double place : places) {
            const UV start = part.getPoint(place, 0.0), way = part.getPoint(place, 1.0) - start;
            across = {0.0, 1.0};
            addBends(face, other, start, way, &across);
            if (isRound)
                std::ranges::sort(across);
            Row row{part.low + place * (part.high - part.low), way.u};
            double lastAt = 0.0, lastLead = 0.0;
            for (const double at : across) {
                const double lead = getDistance(face, start + at * way) - getDistance(other, start + at * way);
                // Without a size this updates the extremes but not the sum, which `sumUp`
                // provides.
                leads.add(lead, 0.0);
                row.lead += (at - lastAt) * (lastLead + lead) / 2;
                lastAt = at;
                lastLead = lead;
            }
            if (place != places.front())
                leads.sum += sumUp(before, row);
            before = row;
        }
    });
    return leads;
}

// Lines along an edge of the face count as within it.
std::vector<std::pair<double, double>> getStretchesOn(const OutlinesOnPaper& face, const UV& start, const UV& way,
                                                      double length) {
    const UV across = 2 * kTolerance / length * UV(-way.v, way.u);
    // The line itself takes precedence. Its neighbours on both sides are tried in case it runs
    // along an edge, where `isInside` could go either way.
    for (const double side : {0.0, 1.0, -1.0})
        if (auto stretches = getStretches(start + side * across, way, face); !stretches.empty())
            return stretches;
    return {};
}

Leads getLeadsOfLine(const PaintedShape& line, const PaintedShape& face) {
    const std::vector<UV>& points = (*line.outlines)[0];
    Leads leads;
    for (size_t i = 1; i < points.size(); ++i) {
        const UV start = points[i - 1], way = points[i] - start;
        // Two tolerances, because stretches of up to one are skipped below.
        const double length =
            std::max(std::hypot(way.u, way.v), 2 * kTolerance);  // a line seen from its end has a place
        for (const auto& [from, to] : getStretchesOn(*face.outlines, start, way, length))
            for (const double part : {0.05, 0.5, 0.95}) {
                const double place = from + part * (to - from);
                const double lead = line.alongLine[i - 1] + place * (line.alongLine[i] - line.alongLine[i - 1]) -
                                    getDistance(face, start + place * way);
                if ((to - from) * length <= kTolerance)
                    continue;
                leads.add(lead, (to - from) * length);
            }
    }
    return leads;
}

}  // namespace

void Leads::add(double lead, double size) {
    doOverlap = true;
    sum += size * lead;
    lowest = std::min(lowest, lead);
    highest = std::max(highest, lead);
}

Leads getLeads(const PaintedShape& shape, const PaintedShape& other) {
    if (shape.isLine)
        return other.isLine ? Leads() : getLeadsOfLine(shape, other);
    if (!other.isLine)
        return getLeadsOfFace(shape, other);
    // Compared the other way round, so the signs change and the extremes swap: -1 and 3 for the
    // line become -3 and 1 for the face.
    const Leads ofLine = getLeadsOfLine(other, shape);
    return {ofLine.doOverlap, -ofLine.highest, -ofLine.lowest, -ofLine.sum};
}

// Points may repeat, for instance at a tip where both ends of a row coincide, and they aren't in
// order around the area.
std::vector<UV> getCommonCorners(const PaintedShape& a, const PaintedShape& b) {
    std::vector<UV> corners;
    if (a.isLine || b.isLine) {
        const std::vector<UV>& points = (*(a.isLine ? a : b).outlines)[0];
        for (size_t i = 1; i < points.size(); ++i)
            for (const auto& [from, to] :
                 getStretches(points[i - 1], points[i] - points[i - 1], *(a.isLine ? b : a).outlines))
                for (const double place : {from, to})
                    corners.push_back(points[i - 1] + place * (points[i] - points[i - 1]));
        return corners;
    }
    forEachCommonPart(*a.outlines, *b.outlines, [&](const CommonPart& part, const std::vector<double>& places) {
        for (const double place : places)
            for (const double across : {0.0, 1.0})
                corners.push_back(part.getPoint(place, across));
    });
    return corners;
}
