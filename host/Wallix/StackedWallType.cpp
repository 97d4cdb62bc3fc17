/*
 * Defines the runtime classes of a wall type, a geometry step and an element.
 */
#include "Wallix/StackedWallType.h"

#include "Ostrel/ARuntimeClass.h"
#include "Wallix/WallEmbedWallGStep.h"
#include "Wallix/WallSweep.h"

A_CLASS_DEF(StackedWallType, HostObjAttr, A_KIND_ONLY)
A_CLASS_DEF(WallEmbedWallGStep, GeomStep, A_KIND_ONLY)
A_CLASS_DEF(WallSweep, Element, A_KIND_ONLY)
