// Builds the solids behind the one or two walls that the end of a member meets. Walls that run
// along the member are left out first; if two remain, their corner decides whether one of them is
// enough. If there is no wall to lie behind, or the member is vertical, a plane across its end is
// added instead. Otherwise buildRoomBehind calls back for the solids, which are rectangles swept
// along the curve of a wall.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/WallExtensionSolids.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/JoinSolids.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "JoinCleanup/TaggedSweep.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Positioning/GeomPosUtil.h"
#include "Wallix/VWall.h"

Err addEndFace(const FamilyInstance* member, int end, const XYZ& direction, Geometry* target) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    if (!driver || !target || end > 1)
        return Err_InvalidInput;
    // buildWallExtensionSolids passes the direction into the member, so the normal of the plane
    // points out of it.
    target->acquireFace(
        Owner<Face>(new Face(Owner<Surface>(new Plane(-direction, driver->getGeomCurve()->getEnd(end))))));
    return Err_Success;
}

// The solid behind the far face of the wall, at the height of the member.
Err sweepWallExtensionSolid(const FamilyInstance* member, int end, const VWall* wall, int wallEnd, double setback,
                            Geometry* target, int* tagCounter, bool hasOtherPart) {
    if (!A_ASSERT(member && target && wall))
        return Err_Failure;
    const JoinSolidParams params(member, end, wall, wallEnd, setback);
    if (params.getStartBeyondEnd() != -1)
        return Err_NotApplicable;
    int side = whichSideIsJoinOn(member, end, wall);
    if (side == -1 && wallEnd >= LeftSide)
        side = wallEnd - LeftSide;  // its line is above or below the wall
    CurveLoop path = params.makePath(*wall->getCurve_(), !hasOtherPart || isSide(wallEnd));
    // The section is centred on the height of the path, so the path is first moved to that of the
    // member: from z = 3 to z = 12 by a translation of 9.
    const double height = GeomPosUtil::getInsertionCurve(member->getCurveDriver())->getEnd(end).z;
    path.transform(Trf::translation({0, 0, height - path.getCurve(0)->getEnd(0).z}));

    // `away` points to the side opposite the join. For a wall along (1, 0, 0) with the join on
    // side 0, the left, it is (0, -1, 0), to the right.
    const XYZ up(0, 0, 1), along = path.getCurve(0)->getTangent(0),
                           away = side == 0 ? vecCross(along, up) : vecCross(up, along);
    const XYZ face = path.getCurve(0)->getEnd(0) + wall->getWidth() / 2 * away;
    const XYZ reach = params.getExtension() * away, half = params.getMemberSpan() * up;
    OwnerArr<CurveLoop> section;
    // A member span of 2 and an extension of 3 give a rectangle 4 high and 3 deep, which starts at
    // the far face.
    section.append(makePolygon({face - half, face + half, face + half + reach, face - half + reach}));
    return createSweptSolidWithTaggedCurves(target, &path, 0, path.getCurve(0)->getEndParam(0), &section, tagCounter);
}

Err buildWallExtensionSolids(const FamilyInstance* member, int end, const VWall* firstWall, int firstEnd,
                             const VWall* secondWall, int secondEnd, Geometry* target, double* setback,
                             int* tagCounter) {
    MetNeighbour first{firstWall, firstEnd}, second{secondWall, secondEnd};
    XYZ direction;
    if (!getCurveDirectionAtEnd(member, end, &direction, true) || !first.findDirection(member, end) ||
        (second && !second.findDirection(member, end)))
        return Err_Failure;
    const bool runsAlongFirst = vecsAreParallel(direction, first.direction);
    const bool runsAlongSecond = second && vecsAreParallel(direction, second.direction);
    if ((runsAlongFirst && (!second || runsAlongSecond)) || vecsAreParallel(direction, {0, 0, 1}))
        return addEndFace(member, end, direction, target);
    if (runsAlongFirst)
        first = MetNeighbour();
    else if (runsAlongSecond)
        second = MetNeighbour();
    JoinCorner corner;
    if (first && second)
        corner = JoinCorner(direction, first, second);
    // At most one of the two is dropped, so that a wall remains to build behind.
    if (corner.isSecondStraightOn)
        second = MetNeighbour();
    else if (corner.isFirstStraightOn)
        first = MetNeighbour();
    return buildRoomBehind(
        member, end, first, second, corner, target, setback,
        [&](const MetNeighbour& wall, double wallSetback, const JoinCorner& role, bool, Geometry* solid) {
            // The same counter goes into each sweep: starting from 0, the first numbers its path
            // from 0 and the next from 3.
            return sweepWallExtensionSolid(member, end, wall.getWall(), wall.end, wallSetback, solid, tagCounter,
                                           role.isOneLine);
        });
}
