// Finds the walls that checks at the end of a transaction must examine.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class VWall;

// New walls, and walls whose position may have changed, including changes of their type or level.
Arr<const VWall*> findChangedWalls(const ADocument& doc);
