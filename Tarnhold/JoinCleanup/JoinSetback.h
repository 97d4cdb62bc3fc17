// Measures how far another element extends past the end of a member, along the member.
#pragma once

#include "Ostrel/Err.h"

class Element;

// The other element's end may be 2 or 3. The result is slightly too large, so that solids built with it cut all the way
// through.
Err computeJoinSetback(const Element* member, int end, const Element* joined, int joinedEnd, double* setback);
