// What dimensions hold together beside planes and sketches, which are solved before: in a family components, flip
// arrows and lines that stand alone, in a project everything that has a place of its own.
#pragma once
#include "Ostrel/Kvo.h"

class Atom;
class Dimension;

// Locked, or labelled where a label holds.
bool isSegHeld(const Dimension& dimension, int seg);

// A line that stands alone and is held to a plane which has turned turns with it, about where the two cross.
void turnHeldLine(const Dimension& dimension, int seg);

// When the references of a segment are not as far from each other as its value says, one follows the other: what has
// moved by itself stays. False when neither can. What follows must not be held by something else; that goes to the
// user.
bool bringToSegValue(const Dimension& dimension, int seg, const kvo::Set<Atom>& moved);

// Where segments of a family are equal, the components between its planes go to where these end.
void shareEvenly(const Dimension& dimension, const kvo::Set<Atom>& moved);
