// Walls that are moved, turned or mirrored without their neighbours.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"

#include <functional>

class Element;
class MovePickPredicate;
class Trf;
class VWall;

// Whether the side of a wall does not reach an end any more, or ends there, too.
bool isBeyondSide(const VWall& carrier, const Element& other, int end);
// What ended on the side of a wall, where that does not go on any more.
Arr<EndInfo> findEndsBeyond(const VWall& wall);

// Before a wall is turned or mirrored without its neighbours. Lines that went straight on, or almost so, would cross
// somewhere along the walls then or far behind them, and those of a mirrored wall far from it: who would follow there
// leaves the corner, and joins what it is beside afterwards.
void leaveCorners(const VWall& wall, const std::function<bool(ElementId)>& isMoved, const Trf& trf);

// Once a wall was moved by itself. Those that stay behind at its ends would pull it back along itself: as long as its
// middle is still between them, it lets them. Else it leaves them, as they are left by what ended on its side. All join
// what they are beside in the end, and the answer is true.
bool leaveWallsAtEnds(const VWall& wall, const Trf& trf, const MovePickPredicate& moved);
