// Builds the target that a member's end must stop at when it meets one or two walls.
// buildWallExtensionSolids finds the directions, drops walls that give no bound, settles one
// setback for those that remain, and sweeps a solid behind each. The second solid is combined with
// the first, so the first must be in the target by then. A member that runs along its walls, or
// stands upright, gets a flat face instead.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Joins/WallExtensionSolids.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Joins/JoinSetback.h"
#include "Joins/JoinSolidParams.h"
#include "Joins/JoinSolids.h"
#include "Joins/StructJoinCleanup.h"
#include "Joins/TaggedSweep.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>

Err addEndFace(const FamilyInstance* member, int end, const XYZ& direction, Geometry* target) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    if (!driver || !target || end > 1)
        return Err_InvalidInput;
    // The normal is the reverse of the given direction, so it points out of the member.
    target->acquireFace(Owner<Face>(new Face(Owner<Surface>(new Plane(-direction, driver->getGeomCurve()->getEnd(end))))));
    return Err_Success;
}

// Behind the far face of the wall, at the height of the member.
Err sweepWallExtensionSolid(const FamilyInstance* member, int end, const VWall* wall, int wallEnd, double setback,
                            Geometry* target, int* tagCounter, bool hasOtherPart) {
    if (!A_ASSERT(member && target && wall))
        return Err_Failure;
    const JoinSolidParams params(member, end, wall, wallEnd, setback);
    // When this is returned for a second wall, combineWithTarget takes it as nothing to add; for
    // the first wall it goes back to the caller.
    if (params.getStartBeyondEnd() != -1)
        return Err_NotApplicable;
    const int side = whichSideIsJoinOn(member, end, wall);
    CurveLoop path = params.makePath(*wall->getCurve_(), !hasOtherPart || wallEnd == 2 || wallEnd == 3);
    const double height = GeomPosUtil::getInsertionCurve(member->getCurveDriver())->getEnd(end).z;
    // The path is moved in height to the member's end, since the wall's own curve may lie at
    // another level.
    path.transform(Trf::translation({0, 0, height - path.getCurve(0)->getEnd(0).z}));

    // For a path along x, side 0 gives minus y and the other side plus y.
    const XYZ up(0, 0, 1), along = path.getCurve(0)->getTangent(0), away = side == 0 ? vecCross(along, up) : vecCross(up, along);
    const XYZ face = path.getCurve(0)->getEnd(0) + wall->getWidth() / 2 * away;
    // The section goes the whole member span both up and down from the path, so it is twice that
    // high, and it starts at the wall's face, not at its middle.
    const XYZ reach = params.getExtension() * away, half = params.getMemberSpan() * up;
    OwnerArr<CurveLoop> section;
    section.append(makePolygon({face - half, face + half, face + half + reach, face - half + reach}));
    return createSweptSolidWithTaggedCurves(target, &path, 0, path.getCurve(0)->getEndParam(0), &section, tagCounter);
}

namespace {

struct WallNeighbour {
    const VWall* wall;
    int end;
    XYZ direction;
    bool isSide() const { return end == 2 || end == 3; }
};

}  // namespace

Err buildWallExtensionSolids(const FamilyInstance* member, int end, const VWall* firstWall, int firstEnd,
                             const VWall* secondWall, int secondEnd, Geometry* target, double* setback, int* tagCounter) {
    WallNeighbour first{firstWall, firstEnd, {}}, second{secondWall, secondEnd, {}};
    XYZ direction;
    // A wall met along its side has no end here, so its direction is taken where the member's end
    // meets it.
    const auto findDirection = [&](WallNeighbour* wall) {
        return wall->isSide() ? getJoinedDirectionAtEnd(wall->wall, member, end, &wall->direction)
                              : getCurveDirectionAtEnd(wall->wall, wall->end, &wall->direction, true);
    };
    if (!getCurveDirectionAtEnd(member, end, &direction, true) || !findDirection(&first) ||
        (secondWall && !findDirection(&second)))
        return Err_Failure;
    const bool runsAlongFirst = vecsAreParallel(direction, first.direction);
    const bool runsAlongSecond = secondWall && vecsAreParallel(direction, second.direction);
    if ((runsAlongFirst && (!secondWall || runsAlongSecond)) || vecsAreParallel(direction, {0, 0, 1}))
        return addEndFace(member, end, direction, target);
    // One wall crosses and the other runs along the member; the latter can't stop it and is left
    // out. Both can't be dropped, as that case has returned above.
    if (runsAlongFirst)
        first.wall = nullptr;
    else if (runsAlongSecond)
        second.wall = nullptr;

    // Walls that make a corner: who comes from outside ends on both, who comes from within on the first that he meets.
    bool isOutside = false, isCommon = false, isOneWall = false;
    if (first.wall && second.wall && !first.isSide() && !second.isSide()) {
        // Parallel ends that point opposite ways are one wall in two parts, and both sweeps are
        // told so; with the same sense they count as two walls.
        if (const int sense = vecsAreParallel(first.direction, second.direction)) {
            isOneWall = sense == -1;
        } else {
            const NeighbourAngles angles(direction, first.direction, second.direction);
            constexpr double almostStraightOn = 160 * std::numbers::pi / 180;
            isOutside = angles.isMemberOutside;
            if (isOutside && angles.areOnBothSides) {
                // A wall that goes on almost straight beyond the member does not bound it. At 100
                // and 170 degrees the second is dropped, and the first alone gives the solid.
                if (angles.second > almostStraightOn)
                    second.wall = nullptr;
                else if (angles.first > almostStraightOn)
                    first.wall = nullptr;
                else
                    isCommon = true;
            }
        }
    }
    // From here on first is set, and a null second means that there is one wall.
    if (!first.wall)
        std::swap(first, second);
    if (computeJoinSetback(member, end, first.wall, first.end, setback))
        return Err_Failure;
    double margin = 0.0;
    if (second.wall) {
        double secondSetback = 0.0;
        if (computeJoinSetback(member, end, second.wall, second.end, &secondSetback))
            return Err_Failure;
        // One setback serves both walls: the greater if the member comes from outside the corner,
        // otherwise the smaller. The gap is judged by the two separate setbacks, before they are
        // replaced.
        const NeighbourGap gap(first.direction, second.direction, *setback, secondSetback);
        *setback = isOutside ? std::max(*setback, secondSetback) : std::min(*setback, secondSetback);
        margin = gap.margin;
        if (gap.isNone) {
            // Of two walls that count as one, a straight first wall is kept; if it is curved, the
            // second takes its place.
            if (!asKindOf<const GLine>(first.wall->getCurve_()))
                first = second;
            second.wall = nullptr;
        }
    }
    const Err err = sweepWallExtensionSolid(member, end, first.wall, first.end, *setback, target, tagCounter, isOneWall);
    if (err || !second.wall)
        return err;
    // The intersection keeps the space that lies behind both walls, for a member outside the
    // corner with a wall on either side; otherwise the space behind either one counts.
    return combineWithTarget(target, isCommon ? BooleanOperation::Intersection : BooleanOperation::Union, [&](Geometry* solid) {
        return sweepWallExtensionSolid(member, end, second.wall, second.end, *setback + margin, solid, tagCounter, isOneWall);
    });
}
