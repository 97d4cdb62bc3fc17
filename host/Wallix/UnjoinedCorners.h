// Handles the corners of walls that are moved, rotated or mirrored without their neighbours.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

#include <functional>

class ADocument;
class Element;
class GCurve;
class MovePickPredicate;
class Trf;
class VWall;

// Whether the side of a wall no longer reaches the end of another one, or also ends there.
bool isBeyondSide(const VWall& carrier, const Element& other, int end);
// Ends that were joined to the side of the wall, at positions that it no longer reaches.
Arr<EndInfo> findEndsBeyond(const VWall& wall);

// Whether an end that was between two walls in line has passed the far end of one of them, or no longer points at them.
// It leaves them like the side of a single wall.
bool hasLeftWallsInLine(const VWall& wall, const GCurve& curve, int end, const std::function<bool(ElementId)>& isMoved);

// Whether an end no longer meets the walls that it is joined to.
bool hasLeftCorner(const VWall& wall, int end);
// Joins the ends of these walls to whatever they meet now.
Err rejoinWalls(ADocument* doc, const kvo::Set<ElementId>& ids);
// Joins these ends again at the end of the transaction, when their neighbours may have followed them, but not to walls
// drawn in the meantime. Can post a warning if any of them don't meet anything then.
void joinAgainAtEnd(ADocument* doc, const Arr<EndInfo>& ends, bool warns = true);

// Call this before a wall is rotated or mirrored without its neighbours. Afterwards, almost collinear walls could
// intersect at a distant point, and a mirrored wall is away from its corners. Walls that would have to follow there are
// unjoined, and then joined to whatever they are next to.
void unjoinCorners(const VWall& wall, const std::function<bool(ElementId)>& isMoved, const Trf& trf);

// Call this after a wall was moved on its own. Stationary walls at its ends normally pull the ends back into place.
// This only works while the middle of the wall is still between them; otherwise, they are unjoined, and so are walls
// that ended on its side. All of these are then joined to whatever they are next to, and the function returns true.
bool unjoinWallsAtEnds(const VWall& wall, const Trf& trf, const MovePickPredicate& moved);
