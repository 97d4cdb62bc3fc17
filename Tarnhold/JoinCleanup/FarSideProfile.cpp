// Turns a member's closed profile into the closed outline of the space behind its far side, the
// side turned away from the other member. View sets up coordinates in which the other member comes
// from the right, and Room uses them to find the upper and lower corner of the far side and to lay
// an outline around the space behind it. takePart then cuts the far side out of the profile,
// closePockets removes its shadowed regions, and the corners of the room close the loop. View
// works in its own coordinates, but the corners of Room are already converted back to those of the
// profile.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/FarSideProfile.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "JoinCleanup/ProfileShadows.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/GPolyCurve.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

namespace {

constexpr double kDegree = std::numbers::pi / 180;
constexpr double kQuarterTurn = std::numbers::pi / 2;

// Brings an angle into a single turn. fmod keeps the sign of its argument, so -90° has to be
// raised to 270°.
double putInTurn(double angle) {
    const double rest = std::fmod(angle, 4 * kQuarterTurn);
    return rest < 0 ? rest + 4 * kQuarterTurn : rest;
}
XYZ unit2d(double x, double y) {
    XYZ v(x, y, 0);
    vecUnit(&v);
    return v;
}

// ---- The profile as seen by the other member, which comes from the right; the far side is on the left --------------

class View {
public:
    explicit View(const FarSideInput& input) {
        const XYZ back = -input.along, side = vecCross({0, 0, 1}, back), up = vecCross(back, side);
        const double sideways = vecDot(input.direction, side), upwards = vecDot(input.direction, up);
        // Nonzero only if the other member runs practically straight up (1) or down (-1) in the
        // section. Left and right are then undefined, so the view is turned by a quarter instead
        // of being mirrored.
        const int fromBelow = std::fabs(sideways) > std::sin(1e-6) * std::hypot(sideways, upwards) ? 0
                              : upwards > 0                                                        ? 1
                                                                                                   : -1;
        m_turn = putInTurn(vecAngle(up, input.upwards, back) + fromBelow * kQuarterTurn);
        // The nearest quarter turn: 100° gives 145 / 90, so 1, and 350° wraps to 35 / 90, so 0.
        // Whole sines and cosines make the conversion a mere swap of axes, without rounding
        // errors; what is left of the angle is the tilt.
        const int quarter = static_cast<int>(putInTurn(m_turn + kQuarterTurn / 2) / kQuarterTurn) % 4;
        constexpr int sines[] = {0, -1, 0, 1}, cosines[] = {-1, 0, 1, 0};
        m_sine = sines[quarter];
        m_cosine = cosines[quarter];
        m_isMirrored = fromBelow == 0 && sideways > 0;
        // The slope of the other member, in degrees.
        const XYZ axes[] = {input.upwards, input.across, -input.upwards, -input.across};
        // 0 if the other member is perpendicular to the chosen axis; at 60° to the axis it is -30,
        // at 120° it is 30.
        m_slope = (vecAngle(axes[quarter], input.direction) - kQuarterTurn) / kDegree;
    }

    bool isMirrored() const { return m_isMirrored; }
    double getSlope() const { return m_slope; }
    bool isUpright() const { return m_turn < 0.1 * kDegree || m_turn > 359.9 * kDegree; }
    // The signed rest to the nearest quarter turn, from -45° to 45°: 100° gives 10°, 350° gives
    // -10°.
    double getTilt() const { return std::fmod(m_turn + kQuarterTurn / 2, kQuarterTurn) - kQuarterTurn / 2; }

    XYZ toView(const XYZ& p) const {
        const double x = m_cosine * p.x + m_sine * p.y;
        return {m_isMirrored ? -x : x, m_cosine * p.y - m_sine * p.x, 0};
    }
    // The inverse of toView. That one mirrors last, so the mirroring is undone first.
    XYZ toProfile(const XYZ& p) const {
        const double x = m_isMirrored ? -p.x : p.x;
        return {m_cosine * x - m_sine * p.y, m_sine * x + m_cosine * p.y, 0};
    }

private:
    double m_turn, m_slope;
    int m_sine, m_cosine;
    bool m_isMirrored;
};

// The outline of the space behind the far side, from its upper to its lower corner.
struct Room {
    Arr<XYZ> corners;
    bool isFlat = false;

    Room(const FarSideInput& input, const View& view, const std::vector<XYZ>& points) {
        const double eps = TessEpsCntrl().getVertexEps(), span = input.span;
        double top = -1e30, bottom = 1e30;
        for (const XYZ& point : points) {
            top = std::max(top, point.y);
            bottom = std::min(bottom, point.y);
        }
        XYZ upper(1e30, top, 0), lower(1e30, bottom, 0);
        for (const XYZ& point : points) {
            // Several points can share the top or bottom height, as on a flat flange; the leftmost
            // one belongs to the far side.
            if (point.y >= top - eps)
                upper.x = std::min(upper.x, point.x);
            if (point.y <= bottom + eps)
                lower.x = std::min(lower.x, point.x);
        }
        const double slope = view.getSlope(), tilt = std::tan(view.getTilt());
        // Slopes beyond 45° are measured from the vertical instead, keeping their sign: 60 becomes
        // 30 and -60 becomes -30.
        const double climb = slope < -45 ? -90 - slope : slope > 45 ? 90 - slope : slope;
        const XYZ up = unit2d(-tilt, 1), away = unit2d(-1, -tilt), aside(span, 0, 0);
        const double alongUp = std::fabs(vecDot(aside, up));

        XYZ from = upper;
        double above = span, behind = 0;
        corners.push_back(upper);
        const bool isSteepUp = climb > 15.1 || (view.isUpright() && slope > 15.0), isSteepDown = climb < -0.1;
        // For a steep climb the room also covers a strip of one span over the top. The outline
        // then starts further right, and `behind` makes up for that, so that the back stays where
        // it was.
        if (isSteepUp) {
            from = upper + aside;
            above += alongUp;
            behind = std::fabs(vecDot(aside, away));
            corners.push_back(from);
        }
        const XYZ second = from + above * up;
        // Positive if the lower corner lies further back than the upper one. The back has to clear
        // both, so only a positive value is added.
        const double set = vecDot(lower - upper, away);
        const XYZ third = second + (behind + input.extension + (set < kVecTolerance ? 0.0 : set)) * away;
        const XYZ sixth = lower + aside;
        const XYZ fifth = isSteepDown ? sixth - (span + alongUp) * up : lower - span * up;
        // Untilted and without steep slopes, with corners (0, 10) and (0, 0), span 2 and extension
        // 1, the outline is (0, 10), (0, 12), (-1, 12), (-1, -2), (0, -2), (0, 0). The fourth
        // corner is the third one dropped to the level of the fifth.
        corners.append({second, third, third - vecDot(third - fifth, up) * up, fifth});
        if (isSteepDown)
            corners.push_back(sixth);
        corners.push_back(lower);
        isFlat = !isSteepUp && !isSteepDown && almostEqual(upper.x, lower.x) && almostEqual(tilt, 0);
        for (XYZ& corner : corners)
            corner = view.toProfile(corner);
    }
};

// ---- Loops ---------------------------------------------------------------------------------------------------------

// The part of a closed loop between two of its points.
std::optional<CurveLoop> takePart(const CurveLoop& loop, const XYZ& from, const XYZ& to) {
    const double eps = TessEpsCntrl().getVertexEps();
    const auto findOn = [&](const GCurve& curve, const XYZ& point, double* param) {
        double distance = 0;
        return !curve.closestPoint(point, nullptr, param, false, &distance) && distance < eps;
    };
    const int count = loop.getNumCurves();
    int first = 0;
    double start = 0, end = 0;
    // A vertex lies on two curves. The one that ends there is skipped, so that the part doesn't
    // begin with an empty piece.
    while (first < count &&
           (!findOn(*loop.getCurve(first), from, &start) || vecDist(loop.getCurve(first)->getEnd(1), from) < eps))
        ++first;
    if (first == count)
        return std::nullopt;
    CurveLoop part;
    // Goes one past a full round, because `to` may lie before `from` on the same curve; the second
    // visit then takes that curve from its beginning.
    for (int i = first; i <= first + count; ++i) {
        Owner<GCurve> curve = loop.getCurve(i % count)->copy();
        if (i == first)
            curve->setEndParam(0, start);
        const bool isLast = findOn(*curve, to, &end) && vecDist(curve->getEnd(0), to) >= eps;
        if (isLast)
            curve->setEndParam(1, end);
        part.append(std::move(curve));
        if (isLast)
            return part;
    }
    return std::nullopt;
}

// Merges collinear lines, so that the solid gets a single side for them.
CurveLoop mergeLines(const CurveLoop& loop) {
    std::vector<Owner<GCurve>> merged;
    const auto isContinued = [](const GCurve& before, const GCurve& next) {
        return asKindOf<const GLine>(&before) && asKindOf<const GLine>(&next) &&
               vecAlmostEqual(before.getEnd(1), next.getEnd(0)) &&
               vecsAreParallel(before.getTangent(0), next.getTangent(0)) == 1;
    };
    for (const GCurve* curve : loop)
        if (curve->approxLength() <= kVecTolerance)
            continue;
        else if (!merged.empty() && isContinued(*merged.back(), *curve))
            merged.back().reset(new GLine(merged.back()->getEnd(0), curve->getEnd(1)));
        else
            merged.push_back(curve->copy());
    // In a closed loop, the last line may continue into the first one. In an open part their ends
    // don't meet, so nothing is merged.
    if (merged.size() > 1 && isContinued(*merged.back(), *merged.front())) {
        merged.front().reset(new GLine(merged.back()->getEnd(0), merged.front()->getEnd(1)));
        merged.pop_back();
    }
    CurveLoop result;
    for (Owner<GCurve>& curve : merged)
        result.append(std::move(curve));
    return result;
}

// Rotates the loop first, so that the other member comes along the x axis.
Err closePockets(CurveLoop* farSide, const FarSideInput& input) {
    const XYZ direction = unit2d(vecDot(input.direction, input.across), vecDot(input.direction, input.upwards));
    Trf toView;
    if (Trf::findPlaneMappingTrf({}, direction, vecCross(direction, {0, 0, -1}), {}, {-1, 0, 0}, {0, 1, 0}, &toView))
        return A_WARNED(Err_Failure, "Can't find trf to remove shadow regions");
    if (const Err err = farSide->transform(toView))
        return err;
    // On failure the loop stays in the rotated coordinates, so the caller must not go on with it.
    if (const Err err = cutProfileShadows(farSide))
        return A_WARNED(err, "Can't remove shadow regions");
    return farSide->transform(toView.invert());
}

}  // namespace

Err removeProfileShadows(const FarSideInput& input, Owner<CurveLoop>* result, bool* isFlat) {
    OwnerArr<CurveLoop> loops;
    // The profile has to form exactly one closed loop; with holes or separate pieces there is no
    // single far side to follow.
    if (makeCurveLoopsFromCurves(input.profile->getParts(), &loops) != 1 || !loops[0]->flipCurvesToMakeContinuous())
        return Err_Failure;
    CurveLoop& loop = *loops[0];
    loop.updateOpenStatus();
    const View view(input);
    if (loop.isOpen())
        return Err_Failure;
    // Seen in the view, the loop has to be clockwise, which makes it run up the left side.
    // Mirroring reverses the sense, so a mirrored view needs a counterclockwise loop in the
    // profile.
    if (loop.isCCW({0, 0, 1}) != view.isMirrored())
        loop.flip();  // so that it leads directly from the upper corner of the far side to the lower one
    std::vector<XYZ> points;
    // Tessellated, since the highest or lowest point of an arc may lie between its ends.
    for (const GCurve* curve : loop) {
        Arr<XYZ> onCurve;
        if (const Err err = tessellateCurve(*curve, TessellationTols(), &onCurve))
            return err;
        for (const XYZ& point : onCurve)
            points.push_back(view.toView(point));
    }
    const Room room(input, view, points);
    // Runs from the lower corner to the upper one, where the outline of the room begins. Taken the
    // other way round, it would be the near side.
    std::optional<CurveLoop> farSide = takePart(loop, room.corners.back(), room.corners.front());
    if (!farSide)
        return Err_Failure;
    if (const Err err = closePockets(&*farSide, input))
        return err;
    *farSide = mergeLines(*farSide);
    *isFlat = room.isFlat && farSide->getNumCurves() == 1 && asKindOf<const GLine>(farSide->getCurve(0));
    // Leads from the upper corner around the room and back to the lower one, where the far side
    // began, so the loop is closed. `isFlat` has to be set before, while the loop holds the far
    // side alone.
    for (int i = 1; i < room.corners.size(); ++i)
        farSide->append(Owner<GCurve>(new GLine(room.corners[i - 1], room.corners[i])));
    // Merges again, since the room may prolong the far side: in the flat example above, three
    // lines become one from (0, -2) to (0, 12), and the six lines become four.
    result->reset(new CurveLoop(mergeLines(*farSide)));
    return Err_Success;
}
