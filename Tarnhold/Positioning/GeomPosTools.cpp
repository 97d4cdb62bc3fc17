// Moves, extends and rebounds the curves of members by their ends, and rounds lengths to steps.
// `extendCurve` works on parameters and passes its new bounds through `normalizeCurveBoundParams`,
// while `raiseEnds` works on points and applies them with `moveCurveByEnds`. `moveEndsAside`
// changes only the points it is given, so its caller must still apply them to the curve. Failures
// are passed on as error codes.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningUtil"
#include "Positioning/GeomPosTools.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"

#include <algorithm>
#include <numbers>

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\GeomPositioningUtil.gen", signature }

// Returns the error it was given, so that callers can warn and leave in one statement.
Err GeomPosTools::warn(int line, const char* text, Err err, const char* path) {
    dbgWarn(line, A_SOURCE, text, "", "", 8, getDbgWarnDontSuppress(), 0, false, AString(), path);
    return err;
}

GeomPositioningCell* GeomPosTools::getCellForWrite(FamilyInstance* member) {
    return GeomPosUtil::hasGeomPositioningCell(member)
               ? member->getCellsForWrite().getUniqueCellFW<GeomPositioningCell>()
               : nullptr;
}

// ---- The ends of a curve -------------------------------------------------------------------------------------------

double GeomPosTools::getLengthBetween(const GCurve& curve, double from, double to) {
    // Bounds a copy, so the curve keeps its own ends. The order of `from` and `to` doesn't matter.
    const Owner<GCurve> part = curve.copy();
    return part->boundCurve(std::min(from, to), std::max(from, to)) ? 0.0 : part->exactLengthSlowlyComputed();
}

Err GeomPosTools::extendCurve(GCurve* curve, double atStart, double atEnd, bool* isReversed) {
    const double length = curve->exactLengthSlowlyComputed();
    if ((isNull(atStart) && isNull(atEnd)) || length <= kVecTolerance)
        return Err_Success;
    // `step` is the parameter change per unit of length. For an arc of radius 10 from 0 to 1 it is
    // 0.1, so extending the end by 2 gives 1.2. Negative values shorten.
    const double first = curve->getEndParam(0), last = curve->getEndParam(1), step = (last - first) / length;
    double start = first - step * atStart, end = last + step * atEnd;
    // Shortening can carry the ends past each other: a line from 0 to 10 cut by 7 and 6 gets 7 and
    // 4. This must be noted before the next call sorts them; the curve is then bounded to 4 and 7
    // and flipped.
    const bool changePlaces = start > end;
    GeomPosUtil::normalizeCurveBoundParams(curve, start, end);
    if (const Err err = curve->boundCurve(start, end))
        return err;
    if (changePlaces)
        curve->flip();
    // The early return for nothing to extend leaves `isReversed` unwritten, so the caller must
    // initialise it.
    if (isReversed)
        *isReversed = changePlaces;
    return Err_Success;
}

Err GeomPosTools::raiseEnds(GCurve* curve, const XYZ& normal, const double (&upwards)[2], XYZ (&ends)[2], XYZ* up) {
    curve->getEnds(ends);
    *up = normal;
    if (isNull(upwards[0]) && isNull(upwards[1]))
        return Err_Success;
    for (int end = 0; end < 2; ++end)
        ends[end] += upwards[end] * normal;
    if (const Err err = GeomPosUtil::moveCurveByEnds(curve, ends))
        return err;
    // The part of the normal that is square to the new chord. If one end rises by 10 over a length
    // of 10, a normal of (0, 0, 1) becomes about (-0.71, 0, 0.71).
    const XYZ chord = ends[1] - ends[0];
    *up = vecCross(chord, vecCross(normal, chord)).unit();
    return Err_Success;
}

Err GeomPosTools::moveEndsAside(const GCurve& curve, const XYZ& up, const double (&toRight)[2], XYZ (&ends)[2]) {
    for (int end = 0; end < 2; ++end) {
        XYZ side;
        // An end that stays needs no side direction, so a tangent parallel to `up` is an error
        // only where there is an offset.
        if (isNull(toRight[end]))
            continue;
        if (const Err err = vecCrossUnit(curve.getTangent(end), up, &side))
            return err;
        ends[end] += toRight[end] * side;
    }
    return Err_Success;
}

Err GeomPosUtil::moveCurveByEnds(GCurve* curve, const XYZ newEnds[]) {
    A_ENTRY("enum Err __cdecl GeomPosUtil::moveCurveByEnds(class GCurve *,class XYZ [])");
    ep.notNull(__LINE__, curve, "curve");
    ep.notNull(__LINE__, newEnds, "newEnds");
    if (auto* line = asKindOf<GLine>(curve)) {
        line->setEnds(newEnds[0], newEnds[1]);
        return Err_Success;
    }
    XYZ ends[2];
    curve->getEnds(ends);
    const XYZ before = ends[1] - ends[0], after = newEnds[1] - newEnds[0];
    Trf move;
    if (move.setToMinimalTransform(before, after, XYZ(), XYZ()))  // a closed curve keeps its rotation and size
        return curve->transform(Trf::translation(newEnds[0] - ends[0]));
    // A chord growing from 10 to 12 scales the whole curve by 1.2. The origin comes last, because
    // `mapVector` must already include the scale for the old start to land on the new one.
    move.scaleRight(vecLength(after) / vecLength(before));
    move.setOrigin(newEnds[0] - move.mapVector(ends[0]));
    return curve->transform(move);
}

void GeomPosUtil::normalizeCurveBoundParams(const GCurve* curve, double& start, double& end) {
    if (start > end)
        std::swap(start, end);
    if (curve->curveType() != CurveType::Arc)
        return;
    constexpr double half = std::numbers::pi, turn = 2 * half;
    // Brings the start between minus half a turn and half a turn, then the end to less than a turn
    // after it. From 3.5 and 7 come about -2.78 and 0.72, still 3.5 apart.
    start -= std::floor(start / turn) * turn;
    if (start > half)
        start -= turn;
    end -= std::floor(end / turn) * turn;
    if (start > end)
        end += turn;
    else if (end > start + turn - kVecTolerance)
        end = std::max(end - turn, start);
}

// ---- Rounding lengths to whole steps -------------------------------------------------------------------------------

namespace {

// A length in steps of a given size. A count that is almost a whole number is made exactly whole.
struct Steps {
    double count, rest, step;

    // Without this snapping, a length of 2.9999999999 in steps of 1 would be rounded down to 2
    // instead of 3.
    Steps(double length, double size) : count(length / size), rest(0.0), step(size) {
        const double whole = count < 0 ? std::ceil(count - 0.5) : std::floor(count + 0.5);
        if (almostEqual(length, whole * size))
            count = whole;
        else
            rest = std::fmod(length, size);
    }
    double round(bool up) const { return (up ? std::ceil(count) : std::floor(count)) * step; }
};

}  // namespace

// The rounded length takes precedence: the set-back is rounded to match the length that remains between the ends.
void GeomPosUtil::roundLengthAndSetback_(double& length, double& setback, double otherSetback, double roundOff) {
    if (!(roundOff > kVecTolerance)) {
        A_WARN("Invalid argument");
        return;
    }
    const Steps all(length, roundOff), here(setback, roundOff), there(otherSetback, roundOff);
    const double half = 0.5 * all.rest;
    // The length goes up only if neither set-back is already whole and the larger remainder is far
    // enough from the next step. In steps of 1 with remainders of 0.3 and 0.6, a length of 10.4
    // becomes 11 and a set-back of 2.3 becomes 3.
    const bool bothUp = half <= std::max(here.rest, there.rest) + kVecTolerance &&
                        std::min(here.rest, there.rest) > kVecTolerance &&
                        roundOff - std::max(here.rest, there.rest) - kVecTolerance > 0.5 * (roundOff - all.rest);
    length = all.round(bothUp);
    // Even if the length goes down, the set-back goes up when it covers half the length's
    // remainder: 10.4 and 2.3 beside a whole set-back give 10 and 3.
    setback = here.round(bothUp || half <= here.rest + kVecTolerance);
}
