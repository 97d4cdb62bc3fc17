// The room up to which a concrete end reaches where it meets two others: how these lie to it, and how their rooms are
// put together.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <functional>

class Element;
class FamilyInstance;
class Geometry;
class VWall;

// One that the end meets.
struct MetNeighbour {
    const Element* element = nullptr;
    int end = 0;
    int index = -1;   // among those who meet
    XYZ direction{};  // into it; along it where the member ends at its side

    explicit operator bool() const { return element; }
    bool isSide() const { return ::isSide(end); }
    bool isStraight() const;
    const VWall* getWall() const;
    const FamilyInstance* getMember() const;
    bool findDirection(const FamilyInstance* member, int memberEnd);
};

// Two neighbours whose ends make a corner, and a member that comes to it.
struct JoinCorner {
    JoinCorner() = default;
    // Directions lead into all three. Upright ones make no corner in plan.
    JoinCorner(const XYZ& member, const MetNeighbour& first, const MetNeighbour& second, bool isAnyUpright = false);

    bool isOneLine = false;          // both lie in one line, one before and one behind the corner
    bool isMemberOutside = false;    // it does not lie between them
    bool isFirstStraightOn = false;  // the member runs into it almost straight, and past the other one
    bool isSecondStraightOn = false;
    bool isCommon = false;  // the member ends where both are behind it, and not where one is
};

// Adds the room behind one or two neighbours to the target; `build` makes that behind one. Tells how far the member has
// to be made longer.
using BuildRoom = std::function<Err(const MetNeighbour& neighbour, double setback, const JoinCorner& corner,
                                    bool isOnly, Geometry* target)>;
Err buildRoomBehind(const FamilyInstance* member, int end, MetNeighbour first, MetNeighbour second, JoinCorner corner,
                    Geometry* target, double* setback, const BuildRoom& build);

// Joins what `build` makes to the target. Err_NotApplicable of the building: there is nothing to add. What is needed
// and can't be joined makes the target useless; the rest may be missing.
Err combineWithTarget(Geometry* target, BooleanOperation::Enum operation, const std::function<Err(Geometry*)>& build,
                      bool isNeeded = false);
