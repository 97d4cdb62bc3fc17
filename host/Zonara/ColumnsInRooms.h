// Columns bound the rooms that contain them: their area is excluded, unless a column's parameter disables this
// (WALL_ATTR_ROOM_BOUNDING).
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class Element;
class Outline;

bool isRoomBoundary(const Element& element);
// The room-bounding columns at or near this place, in plan.
Arr<const Element*> findColumnsNear(const ADocument* doc, const Outline& place);
