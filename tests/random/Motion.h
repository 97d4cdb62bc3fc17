// A random way to move elements in plan or within a face, and its transform.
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
    double angle = 0;  // of a turn about the Z axis, or of the normal of a mirror plane along it
    Trf frame{};       // whose axes and origin all of this refers to, such as that of a face

    static Motion roll(Dice* dice, double reach = 20);  // the greatest distance in x and y
    Motion within(const Trf& face) const;
    std::string getName() const;
    Trf getTransform() const;
    Err apply(ADocument* doc, const std::vector<ElementId>& ids) const;
    // Moves copies instead. Returns their ids in the same order, or none if that failed.
    std::vector<ElementId> applyToCopies(ADocument* doc, const std::vector<ElementId>& ids) const;
};
