// Finds rooms by their place, and asks only those around it.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class Outline;
class RoomElem;

// Those whose floor may lie below or above the place, in ascending order.
Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const Outline& place);
