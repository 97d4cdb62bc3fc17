/*
 * Works out where a line of sight runs inside a body, and how far that body extends, by plain
 * geometry. A span starts out huge and each face of a prism clips it, so what remains is the
 * stretch within them all. The body then takes the spans of its holes out of the spans of its
 * solids. Distances grow towards the eye, so ascending order means farthest first.
 */
#include "PicturesBody.h"

#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>

namespace {

// Leaves the part of the span where `depth`, which changes evenly, is negative.
void clip(double depth, double change, Span* span) {
    // A line parallel to the face has no crossing to divide by. It keeps its whole span if it is
    // inside and loses it if it is on the face or outside. Otherwise depth 3 and change -1 move
    // the start to 3.
    if (std::fabs(change) > 1e-12)
        (change < 0 ? span->first : span->second) =
            change < 0 ? std::max(span->first, -depth / change) : std::min(span->second, -depth / change);
    else if (depth >= 0)
        span->second = span->first;
}

// Drops the part along the axis from both vectors, then solves a*t*t + 2*b*t + c < 0. With radius
// 1, a line starting 5 before the axis and crossing it has a = 1, b = -5, c = 24 and root = 1, so
// it is inside from 4 to 6.
void clipToCircle(const Prism& cylinder, const LineOfSight& line, Span* span) {
    const XYZ axis = cylinder.way.unit();
    const auto flatten = [&](const XYZ& way) { return way - vecDot(way, axis) * axis; };
    const XYZ from = flatten(line.at - cylinder.outline[0]), way = flatten(line.towardsEye);
    const double a = vecDot(way, way), b = vecDot(from, way),
                 c = vecDot(from, from) - cylinder.radius * cylinder.radius, root = b * b - a * c;
    // The line runs along the axis, so c alone tells whether it is inside the circle.
    if (a < 1e-12)
        return clip(c, 0, span);
    if (root <= 0)
        span->second = span->first;
    else
        *span = {std::max(span->first, (-b - std::sqrt(root)) / a), std::min(span->second, (-b + std::sqrt(root)) / a)};
}

}  // namespace

bool Prism::findSpan(const LineOfSight& line, Span* span) const {
    *span = {-1e6, 1e6};
    const auto clipAt = [&](const XYZ& point, const XYZ& outwards) {
        clip(vecDot(line.at - point, outwards), vecDot(line.towardsEye, outwards), span);
    };
    clipAt(outline[0], -way.unit());
    clipAt(outline[0] + way, way.unit());
    if (isRound())
        clipToCircle(*this, line, span);
    for (size_t i = 0; i < outline.size() && !isRound(); ++i) {
        const XYZ along = outline[(i + 1) % outline.size()] - outline[i],
                  inside = outline[(i + 2) % outline.size()] - outline[i];
        // The corner after the edge shows which side is inside, so the outline may run either way
        // round, but three corners in a row must not lie on one line.
        const XYZ across = vecCross(along, way).unit();
        clipAt(outline[i], vecDot(across, inside) > 0 ? -across : across);
    }
    // A line that merely touches an edge or a face does not count as a hit.
    return span->second - span->first > 1e-9;
}

std::vector<Span> Body::findSpans(const LineOfSight& line) const {
    std::vector<Span> spans, removed;
    Span span;
    for (const Prism& hole : holes)
        if (hole.findSpan(line, &span))
            removed.push_back(span);
    // The loop below walks through the gaps once, moving the start of the span forward, which
    // works only if they come in ascending order. A solid from 0 to 10 with gaps 2 to 3 and 5 to 6
    // leaves 0 to 2, 3 to 5 and 6 to 10.
    std::ranges::sort(removed);
    for (const Prism& solid : solids) {
        if (!solid.findSpan(line, &span))
            continue;
        for (const Span& gap : removed) {
            if (gap.first >= span.second)
                break;
            if (gap.first > span.first)
                spans.emplace_back(span.first, gap.first);
            span.first = std::max(span.first, gap.second);
        }
        if (span.second > span.first)
            spans.push_back(span);
    }
    // Spans of solids that cross each other are not merged, so they can overlap.
    std::ranges::sort(spans);
    return spans;
}

std::vector<XYZ> Body::getCorners() const {
    std::vector<XYZ> corners;
    for (const Prism& solid : solids) {
        std::vector<XYZ> outline = solid.outline;
        if (solid.isRound()) {
            const XYZ x = solid.radius * getOrientedOrthoVecFrom(solid.way), y = vecCross(solid.way.unit(), x);
            outline = {outline[0] + x + y, outline[0] - x + y, outline[0] - x - y, outline[0] + x - y};
        }
        for (const XYZ& point : outline)
            corners.insert(corners.end(), {point, point + solid.way});
    }
    return corners;
}

// Expects a direction of length 1. The cross product is then the sine of its angle to the axis: an
// upright cylinder adds its radius sideways and nothing upwards. A body without solids yields
// -1e6.
double Body::getReach(const XYZ& direction) const {
    double reach = -1e6;
    for (const Prism& solid : solids)
        for (const XYZ& point : solid.outline)
            for (const XYZ& end : {point, point + solid.way})
                reach = std::max(
                    reach, vecDot(end, direction) + solid.radius * vecLength(vecCross(solid.way.unit(), direction)));
    return reach;
}
