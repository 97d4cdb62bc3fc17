// The space that a concrete end extends to where it meets two neighbours: how the neighbours are arranged, and how the
// spaces behind them are combined.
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

// An element that the end meets.
struct MetNeighbour {
    const Element* element = nullptr;
    int end = 0;
    int index = -1;   // in the joint
    XYZ direction{};  // into the element, or along it if the member ends at its side

    explicit operator bool() const { return element; }
    bool isSide() const { return ::isSide(end); }
    bool isStraight() const;
    const VWall* getWall() const;
    const FamilyInstance* getMember() const;
    bool findDirection(const FamilyInstance* member, int memberEnd);
};

// The corner formed by the ends of two neighbours, and how a third member meets it.
struct JoinCorner {
    JoinCorner() = default;
    // The directions point into the three members. Vertical members form no corner in plan.
    JoinCorner(const XYZ& member, const MetNeighbour& first, const MetNeighbour& second, bool isAnyUpright = false);

    bool isOneLine = false;          // the neighbours are collinear and continue each other
    bool isMemberOutside = false;    // the member isn't between them
    bool isFirstStraightOn = false;  // the member continues it almost straight, past the other one
    bool isSecondStraightOn = false;
    bool isCommon = false;  // the member ends only where it is behind both neighbours
};

// Adds the space behind one or two neighbours to the target; `build` creates the space behind one of them. `setback` is
// how far the member must be extended.
using BuildRoom = std::function<Err(const MetNeighbour& neighbour, double setback, const JoinCorner& corner,
                                    bool isOnly, Geometry* target)>;
Err buildRoomBehind(const FamilyInstance* member, int end, MetNeighbour first, MetNeighbour second, JoinCorner corner,
                    Geometry* target, double* setback, const BuildRoom& build);

// Combines the result of `build` with the target. Err_NotApplicable from `build` means that there is nothing to add. If
// the solids can't be combined, this only counts as a failure if `isNeeded`.
Err combineWithTarget(Geometry* target, BooleanOperation::Enum operation, const std::function<Err(Geometry*)>& build,
                      bool isNeeded = false);
