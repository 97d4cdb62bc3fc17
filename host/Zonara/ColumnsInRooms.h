// Columns bound the rooms in which they stand: the area of these is without them, unless a column's parameter says
// otherwise (WALL_ATTR_ROOM_BOUNDING).
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class Element;
class Outline;

bool isRoomBoundary(const Element& element);
// Those that do, and stand there as seen from above, or near by.
Arr<const Element*> findColumnsNear(const ADocument* doc, const Outline& place);
