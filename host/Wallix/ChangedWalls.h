// What a check at the end of a transaction has to look at.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class VWall;

// Walls that are new or may stand otherwise than before, also because of their type or their level.
Arr<const VWall*> findChangedWalls(const ADocument& doc);
