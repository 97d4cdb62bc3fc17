// A random way to move elements of a building, and its transform.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

#include <string>
#include <vector>

class ADocument;
class Dice;

struct Motion {
    enum Kind { Moved, Turned, Mirrored } kind = Moved;
    XYZ point;         // the vector of a move; a point on the axis or the plane of others
    double angle = 0;  // of a turn about an upright axis, or of an upright mirror plane's normal

    static Motion roll(Dice* dice);
    std::string getName() const;
    Trf getTransform() const;
    Err apply(ADocument* doc, const std::vector<ElementId>& ids) const;
    // Moves copies instead. Returns their ids in the same order, or none if that failed.
    std::vector<ElementId> applyToCopies(ADocument* doc, const std::vector<ElementId>& ids) const;
};
