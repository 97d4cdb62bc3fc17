// Enforces dimensions of elements other than planes and sketches, which are solved earlier: in families components,
// flip arrows and independent lines, in projects everything that can be moved.
#pragma once
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"

#include <vector>

class Atom;
class Dimension;
class Element;

// Whether the segment is locked, or labelled where labels act as locks.
bool isSegHeld(const Dimension& dimension, int seg);

// If a line is constrained to a plane that has been rotated, rotates the line about its intersection with the plane.
void turnHeldLine(const Dimension& dimension, int seg);

// If the references of a segment are not at the required distance, moves one of them. An element that was moved by
// itself stays, and the other one follows. False if neither can move. If the follower is constrained by another
// dimension as well, the contradiction is reported to the user.
bool moveToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved);

// How much further the second reference has to be from the first one.
double getMissingDistance(const Dimension& dimension, int seg);

// A move that takes a component just as far in the direction of `way`, without changing its distance from planes that
// hold it in other directions. It differs from `way` if these aren't perpendicular, as with a triangular shelf.
XYZ slideAlongOthers(const Element& part, const XYZ& way);

// Whether the dimension can move what it refers to there.
bool canBeMovedBy(const Dimension& dimension, int index);

// Whether the segment has to move a part of a family that is locked to another part or to an outline. These are placed
// together once everything else is in place (Constraints/LockedParts.h).
bool isPlacedWithOthers(const Dimension& dimension, int seg);

// In families, spaces the components between the planes of equal segments evenly. Can spare those that are placed with
// others later.
void shareEvenly(const Dimension& dimension, const kvo::Set<Atom>& moved, bool sparesLocked);
// How far each reference has to move for that. Empty if the segments aren't equal, or if a component is at either end.
std::vector<double> findWaysToShare(const Dimension& dimension, const kvo::Set<Atom>& moved);
