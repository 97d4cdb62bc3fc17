// Enforces dimensions of elements other than planes and sketches, which are solved earlier: in families components,
// flip arrows and independent lines, in projects everything that can be moved.
#pragma once
#include "Ostrel/Kvo.h"

class Atom;
class Dimension;
class FamilyBase;

// Whether the segment is locked, or labelled where labels act as locks.
bool isSegHeld(const Dimension& dimension, int seg);

// If a line is constrained to a plane that has been rotated, rotates the line about its intersection with the plane.
void turnHeldLine(const Dimension& dimension, int seg);

// If the references of a segment are not at the required distance, moves one of them. An element that was moved by
// itself stays, and the other one follows. False if neither can move. If the follower is constrained by another
// dimension as well, the contradiction is reported to the user.
bool moveToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved);

// Touches the dimensions of parts that aren't in place yet, so that the next regeneration moves them. False if there
// are none.
bool touchUnsettledParts(const FamilyBase& family);

// In families, spaces the components between the planes of equal segments evenly.
void shareEvenly(const Dimension& dimension, const kvo::Set<Atom>& moved);
