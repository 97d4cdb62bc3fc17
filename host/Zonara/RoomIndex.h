// Finds rooms by position, so that only nearby ones are queried.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class Outline;
class RoomElem;

// The rooms whose floor may overlap this box in plan, sorted by id.
Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const Outline& place);
