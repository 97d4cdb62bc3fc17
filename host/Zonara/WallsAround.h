// The walls near a room when its outline was drawn. They may be moved later in the same transaction, and the room must
// then follow.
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

    explicit WallsAround(const RoomElem& room);    // the current walls
    const Line* findLine(ElementId wallId) const;  // null if the wall didn't exist
};

// Whether an inner room has walls towards the outer one for the whole lifetime of that room.
bool isWalledOff(const RoomElem& room, const RoomElem& outer);
// The outline of a room up to the far side of its walls.
Owner<CurveLoop> makeOutlineWithWalls(const RoomElem& room);
