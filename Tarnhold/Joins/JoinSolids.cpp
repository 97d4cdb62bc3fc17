// Adds one built solid after another to a target, and classifies how two neighbours lie to a
// member and to each other. The callers use the angles to choose the boolean operation, and the
// gap to drop a neighbour or push its solid a little further out.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "Joins/JoinSolids.h"

#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Formex/Solids.h"
#include "Joins/JoinSolidParams.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Builds into a geometry of its own that shares the target's generator, then gives it away to the
// boolean. Err_HelperFailed from the boolean reaches the caller; other boolean errors are just
// warned of.
Err combineWithTarget(Geometry* target, BooleanOperation::Enum operation, const std::function<Err(Geometry*)>& build) {
    GeometryOwner solid(Owner<Geometry>(new Geometry), target->getGenerator());
    if (const Err err = build(solid.get()))
        return err == Err_NotApplicable ? Err_Success : err;
    const Err err = booleanSolidsAbsorbSecondOperand(target, solid.release(), operation);
    if (err && err != Err_HelperFailed)
        A_WARN_SEVERITY(5, "Boolean failure in Union of beam extension join solids");
    return err == Err_HelperFailed ? err : Err_Success;
}

NeighbourAngles::NeighbourAngles(const XYZ& member, const XYZ& firstDirection, const XYZ& secondDirection) {
    // Folds a full turn into half a turn: 270 degrees becomes 90.
    const auto fold = [](double angle) { return std::numbers::pi - std::fabs(angle - std::numbers::pi); };
    const double toFirst = vecAngle2d(member, firstDirection), toSecond = vecAngle2d(member, secondDirection);
    const auto isLeft = [](double angle) { return angle < std::numbers::pi - c_vecTolerance; };
    const auto isRight = [](double angle) { return angle > std::numbers::pi + c_vecTolerance; };
    first = fold(toFirst);
    second = fold(toSecond);
    areOnBothSides = (isLeft(toFirst) && isRight(toSecond)) || (isRight(toFirst) && isLeft(toSecond));
    // Neighbours 60 degrees to either side are 120 apart, which is the sum, so the member is
    // inside. At 120 to either side the sum is 240, but they are 120 apart: outside.
    isMemberOutside = !almostEqual(vecAngle(firstDirection, secondDirection), first + second);
}

NeighbourGap::NeighbourGap(const XYZ& first, const XYZ& second, double firstSetback, double secondSetback) {
    // Direction does not matter here: 179 degrees counts as 1.
    double angle = std::fmod(vecAngle2d(first, second), std::numbers::pi);
    angle = std::min(angle, std::numbers::pi - angle);
    const double eps = TessEpsCntrl().getVertexEps(), difference = std::fabs(firstSetback - secondSetback);
    if (angle < c_parallelLines && difference < eps)
        isNone = true;
    else if (angle < 50 * c_parallelLines && difference < 200 * eps)
        margin = 250 * eps;
}
