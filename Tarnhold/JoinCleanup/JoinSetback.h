// How far another element reaches past the end of a member, along the member.
#pragma once

#include "Ostrel/Err.h"

class Element;

// The other's end may be 2 or 3. A little more than it takes, so that solids made with it run right through.
Err computeJoinSetback(const Element* member, int end, const Element* joined, int joinedEnd, double* setback);
