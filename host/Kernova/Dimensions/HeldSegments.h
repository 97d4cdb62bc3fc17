// Locked and labelled segments. In buildings, what they refer to is moved as soon as one of them isn't satisfied. In
// families, the module places everything (Constraints/LooseElements.cpp).
#pragma once
#include "Ostrel/Kvo.h"

class Atom;
class Dimension;

// Whether the segment is locked, or labelled where labels act as locks.
bool isSegHeld(const Dimension& dimension, int seg);

// If a line is constrained to a plane that has been rotated, rotates the line about its intersection with the plane.
void turnHeldLine(const Dimension& dimension, int seg);

// If the references of a segment are not at the required distance, moves one of them. An element that was moved by
// itself stays, and the other one follows. False if neither can move. If the follower is constrained by another
// dimension as well, the contradiction is reported to the user.
bool moveToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved);
