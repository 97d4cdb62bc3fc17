// Finds rooms by position, so that only nearby ones are queried.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class Outline;
class RoomElem;

// The rooms whose floor may be above or below this place, in ascending order.
Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const Outline& place);
