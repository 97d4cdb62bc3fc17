// The walls near a room as they stood when its outline was drawn. They may be moved before that change is through, and
// the room is to go along then.
#pragma once

#include "Formex/CurveLoop.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

#include <vector>

class RoomElem;

struct WallsAround {
    struct Line {
        ElementId wallId;
        Owner<GCurve> curve;
        double width;
        bool isGlass;
    };
    Owner<CurveLoop> outline;
    std::vector<Line> lines;

    explicit WallsAround(const RoomElem& room);    // as they stand now
    const Line* findLine(ElementId wallId) const;  // null for one that wasn't there
};

// Whether a room within another has walls towards it that stand as long as that one.
bool isWalledOff(const RoomElem& room, const RoomElem& outer);
// The outline of a room up to the other side of its walls.
Owner<CurveLoop> makeOutlineWithWalls(const RoomElem& room);
