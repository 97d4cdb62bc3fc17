// Warns if two walls overlap, because quantities count the shared volume twice. The warning appears when one of them is
// drawn or moved.
#include "Formex/CurveTools.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/OverlapWarning.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/VWall.h"
#include "Wallix/WallNeighbors.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kNear = 0.01;  // smaller overlaps count as touching
constexpr FailureDefinitionId kOverlap{"4F1C93D8-6B27-4E0A-95D3-A80E2C7B46F1"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kOverlap, FailureSeverity::Warning, {"String_Wallix_WallsOverlap", 60506});

struct Overlap {
    double along, aside;
};

// For two parallel curves: the length of their common section and their distance.
Overlap measure(const GCurve& a, const GCurve& b) {
    const XYZ middle = a.getPoint(0.5), otherMiddle = b.getPoint(0.5);
    const auto *arc = asKindOf<GArc>(&a), *otherArc = asKindOf<GArc>(&b);
    const double length = a.getEndParam(1) - a.getEndParam(0), other = b.getEndParam(1) - b.getEndParam(0);
    const auto getAlong = [&](double apart) { return std::min({length, other, 0.5 * (length + other) - apart}); };
    if (arc && otherArc) {
        const XYZ from = middle - arc->getCenter(), to = otherMiddle - otherArc->getCenter();
        const double turn = std::atan2(vecCross(from, to).z, from.x * to.x + from.y * to.y);
        return {arc->getRadius() * getAlong(std::fabs(turn)), std::fabs(arc->getRadius() - otherArc->getRadius())};
    }
    const XYZ direction = a.getTangent(0.5);
    return {getAlong(std::fabs(vecDot(otherMiddle - middle, direction))),
            std::fabs(vecCross(direction, otherMiddle - middle).z)};
}

double getOverlapInHeight(const VWall& a, const VWall& b) {
    double span[2], other[2];
    return a.getZSpan(span) || b.getZSpan(other) ? 0.0 : std::min(span[1], other[1]) - std::max(span[0], other[0]);
}

// A wall divided by a grid has no thickness of its own.
double getDepth(const VWall& wall) { return wall.hasCurtainWallType_() ? 2 * kNear : wall.getWidth(); }

// Whether the wall continues beyond the other one, seen from the intersection of their lines.
bool continuesBehind(const VWall& wall, const VWall& other, const XYZ& crossing) {
    const GCurve& curve = *wall.getCurve();
    double own = 0.0, theirs = 0.0;
    curve.projectPoint(crossing, nullptr, &own);
    other.getCurve()->projectPoint(crossing, nullptr, &theirs);
    XYZ direction, across;
    curve.evaluate(own, false, nullptr, &direction);
    other.getCurve()->evaluate(theirs, false, nullptr, &across);
    if (vecUnit(&direction) || vecUnit(&across))
        return false;
    const double sine = std::fabs(vecCross(direction, across).z), cosine = std::fabs(vecDot(direction, across));
    const double reach = 0.5 * (getDepth(other) + getDepth(wall) * cosine) / sine + kNear;
    return vecDist2d(crossing, curve.getEnd(0)) > reach && vecDist2d(crossing, curve.getEnd(1)) > reach;
}

// A wall joined to one of a later phase ends there, wherever its own curve ends. Even then, two collinear walls may
// overlap.
bool endsAt(const VWall& a, const VWall& b) {
    for (const int end : {0, 1}) {
        int otherEnd = 0;
        bool isAtSide = false;
        XYZ into, intoOther;
        if (a.getCurveDriver()->isAttachedAtEndTo(end, b.getId(), &otherEnd, &isAtSide))
            return isAtSide ? !areParallel(*a.getCurve(), *b.getCurve())
                            : a.getCurveDriver()->getTangAtControl(end, &into, true, false) ||
                                  b.getCurveDriver()->getTangAtControl(otherEnd, &intoOther, true, false) ||
                                  vecsAreParallel(into, intoOther) != 1;
    }
    return false;
}

// Whether each wall continues on the far side of the other. Such walls aren't joined, so neither follows the other.
bool cross(const VWall& a, const VWall& b) {
    Arr<XYZ> crossings;
    intersectCurves(*a.getCurve(), *copyCurveAtHeightOf(a, b), true, nullptr, nullptr, &crossings);
    return std::ranges::any_of(crossings, [&](const XYZ& crossing) {
        return continuesBehind(a, b, crossing) && continuesBehind(b, a, crossing);
    });
}

class WallsOverlapWarning : public OverlapWarning<WallsOverlapWarning, VWall> {
    A_CLASS(WallsOverlapWarning)
public:
    using OverlapWarning::OverlapWarning;
    static constexpr int kWarningType = PostedWarningType::WallsOverlap;
    static constexpr FailureDefinitionId kMessage = kOverlap;

    // In-place families have their own wall, which represents the real one.
    static bool overlap(const VWall& a, const VWall& b) {
        if (a.getFamilyId() != b.getFamilyId() || !a.getCurve() || !b.getCurve() || a.isHostPanel_() ||
            b.isHostPanel_() || !elemsCoexist(&a, &b) || getOverlapInHeight(a, b) <= kNear || endsAt(a, b) ||
            endsAt(b, a))
            return false;
        if (!areParallel(*a.getCurve(), *b.getCurve()))
            return cross(a, b);
        const Overlap found = measure(*a.getCurve(), *b.getCurve());
        return found.along > kNear && 0.5 * (getDepth(a) + getDepth(b)) - found.aside > kNear;
    }
};
A_CLASS_DEF(WallsOverlapWarning, PairWarning, A_CREATE)
A_FIELDS(WallsOverlapWarning, 1)

void checkOverlaps(ADocument* doc) {
    for (const VWall* wall : findChangedWalls(*doc))
        WallsOverlapWarning::updateAround(*wall, doc);
}
const RegisterSettledCheck kWarnWhenSettled(checkOverlaps, RegisterSettledCheck::Changes::Nothing);

}  // namespace
