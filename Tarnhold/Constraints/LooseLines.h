// Moves independent lines of a family so that their corners stay closed.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/XYZ.h"

#include <vector>

class FamilyBase;

// How far dimensions require an end of a line to move along their direction; 0 if it is in place.
struct HeldLineEnd {
    ElementId line;
    int end;
    XYZ point;
    XYZ direction;
    double way;
};

// Adjoining lines are stretched. Returns whether anything was moved.
bool moveLines(const FamilyBase& family, const std::vector<HeldLineEnd>& heldEnds);
