// Removes the parts of a profile loop where its height y goes back on itself, by bridging them
// with lines of constant y. The loop is first turned into a list of places, in which ShadowCut
// looks for two successive reversals of direction. Depending on which way the loop turns at the
// first one, it cuts off an overhang or closes a pocket. A cut makes the places stale, so
// cutProfileShadows builds a new ShadowCut for each pass until a pass finds nothing to cut.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/ProfileShadows.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"

#include <optional>
#include <vector>

namespace {

struct Place {
    int curve;
    double param;
    XYZ point;
};

// Points along the loop that are connected by straight or nearly straight parts.
std::vector<Place> walk(const CurveLoop& loop) {
    std::vector<Place> places;
    for (int i = 0; i < loop.getNumCurves(); ++i) {
        Arr<XYZ> points;
        Arr<double> params;
        if (tessellateCurve(*loop.getCurve(i), TessellationTols(), &points, &params))
            continue;
        // The first point of a later curve repeats the last point of the one before, so it is
        // skipped. A joint therefore belongs to the earlier curve.
        for (int k = places.empty() ? 0 : 1; k < points.size(); ++k)
            places.push_back({i, params[k], points[k]});
    }
    return places;
}

// The point between two consecutive places where the loop reaches height `y`.
std::optional<Place> findLevel(const CurveLoop& loop, const Place& from, const Place& to, double y) {
    // The two places must lie on either side of `y` or touch it. Returning a place that is already
    // at that height also keeps the division below away from zero.
    for (const Place& place : {from, to})
        if (almostEqual(place.point.y, y))
            return place;
    Place found = to;  // the curve of the later place contains both
    const XYZ near(to.point.x, y, to.point.z);
    const GLine level = GLine::unbounded(near, {1, 0, 0});
    // Linear interpolation gives the start point for the exact intersection: from height 2 to 6,
    // level 3 gives a share of 0.25.
    const double share = (y - from.point.y) / (to.point.y - from.point.y);
    if (!intersectCurvesNearPnt(*loop.getCurve(to.curve), level, from.point + share * (to.point - from.point), false,
                                false, &found.point, &found.param))
        return std::nullopt;
    return found;
}

// Replaces the part between two places by a line.
void replaceBetween(CurveLoop* loop, const Place& from, const Place& to) {
    // Built separately because the parts are still read from the old loop. `from` must come before
    // `to` along the loop; both may lie on the same curve, which then supplies a part on either
    // side of the line.
    CurveLoop cut;
    const auto appendPart = [&](int index, double start, double end) {
        Owner<GCurve> part = loop->getCurve(index)->copy();
        if (end > start + kVecTolerance && !part->boundCurve(start, end))
            cut.append(std::move(part));
    };
    for (int i = 0; i < from.curve; ++i)
        cut.append(loop->getCurve(i)->copy());
    appendPart(from.curve, loop->getCurve(from.curve)->getEndParam(0), from.param);
    if (!vecAlmostEqual(from.point, to.point))
        cut.append(Owner<GCurve>(new GLine(from.point, to.point)));
    appendPart(to.curve, to.param, loop->getCurve(to.curve)->getEndParam(1));
    for (int i = to.curve + 1; i < loop->getNumCurves(); ++i)
        cut.append(loop->getCurve(i)->copy());
    *loop = cut;
}

class ShadowCut {
public:
    // The places describe the loop as it is now, so one object can make only one cut.
    explicit ShadowCut(CurveLoop* loop) : m_loop(loop), m_places(walk(*loop)) {}

    // Closes the first pocket. `isDone`: there are none left.
    Err closeFirst(bool* isDone) {
        *isDone = false;
        int turns[2];
        // If a pocket never closes, the search goes on from its second turn.
        for (int from = 0; findTurns(from, turns); from = turns[1]) {
            const XYZ &before = m_places[turns[0] - 1].point, &at = m_places[turns[0]].point,
                      &next = m_places[turns[0] + 1].point;
            m_isDown = next.y < at.y;  // from the first turn to the second
            // Left at the top of a descent, or right at the bottom of an ascent, means a pocket;
            // the other two combinations mean an overhang.
            const bool isLeft = vecCross(at - before, next - at).z > kVecTolerance;
            if (m_isDown != isLeft)
                return cutLip(turns[0], turns[1]);
            if (bool isClosed = false; closePocket(turns[0], turns[1], &isClosed) || isClosed)
                return isClosed ? Err_Success : Err_Failure;
        }
        *isDone = true;
        return Err_Success;
    }

private:
    // The next two places where the loop reverses its direction in y.
    bool findTurns(int from, int (&turns)[2]) const {
        int numTurns = 0, direction = 0;
        // Level steps keep the last direction, so a turn is the last place of a plateau. Heights
        // 0, 5, 5, 2, 7 give turns at indices 2 and 3.
        for (int i = from; i + 1 < static_cast<int>(m_places.size()); ++i) {
            const double step = m_places[i + 1].point.y - m_places[i].point.y;
            if (almostEqual(step, 0))
                continue;
            if (direction * step < 0)
                turns[numTurns++] = i;
            if (numTurns == 2)
                return true;
            direction = step > 0 ? 1 : -1;
        }
        return false;
    }
    bool isBehind(const XYZ& point, double y) const {
        return m_isDown ? point.y < y - kVecTolerance : point.y > y + kVecTolerance;
    }

    // Removes an overhang, up to where the loop comes back.
    Err cutLip(int first, int second) {
        // Goes back from the first turn to the last place beyond the second turn's height. With
        // heights 0, 5, 3, 8 the level is 3, and the cut starts between 0 and 5.
        const double y = m_places[second].point.y;
        int i = first;
        while (i >= 0 && !isBehind(m_places[i].point, y))
            --i;
        const std::optional<Place> start = i < 0 && almostEqual(m_places[0].point.y, y) ? m_places[0]
                                           : i < 0                                      ? std::nullopt
                                                   : findLevel(*m_loop, m_places[i], m_places[i + 1], y);
        if (!start)
            return A_WARNED(Err_Failure, "Profile not cut at minimum or maximum point");
        replaceBetween(m_loop, *start, m_places[second]);
        return Err_Success;
    }

    // Draws a line from the edge of the pocket to where the loop reaches the same height again, if it does.
    Err closePocket(int first, int second, bool* isClosed) {
        const double y = m_places[first].point.y;
        // Moves back over a plateau so that the line replaces it too. With heights 0, 5, 5, 2, 7
        // the edge is index 1, and the line ends between 2 and 7, at height 5.
        int edge = first;
        while (edge > 0 && almostEqual(m_places[edge - 1].point.y, y))
            --edge;
        for (int i = second; i + 1 < static_cast<int>(m_places.size()); ++i) {
            const XYZ& next = m_places[i + 1].point;
            if (!almostEqual(next.y, y) && (next.y < y) == m_isDown)
                continue;
            const std::optional<Place> end = findLevel(*m_loop, m_places[i], m_places[i + 1], y);
            if (!end)
                return A_WARNED(Err_Failure, "Cannot find intersection where there should logically be one");
            replaceBetween(m_loop, m_places[edge], *end);
            *isClosed = true;
            return Err_Success;
        }
        return Err_Success;
    }

    CurveLoop* m_loop;
    std::vector<Place> m_places;
    bool m_isDown = false;
};

}  // namespace

Err cutProfileShadows(CurveLoop* loop) {
    // Works on a copy, so the caller's loop is unchanged if a pass fails. A loop of fewer than two
    // curves is left as it is.
    CurveLoop cut(*loop);
    for (bool isDone = cut.getNumCurves() < 2; !isDone;)
        if (const Err err = ShadowCut(&cut).closeFirst(&isDone))
            return err;
    *loop = cut;
    return Err_Success;
}
