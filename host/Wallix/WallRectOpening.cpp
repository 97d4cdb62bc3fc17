/*
 * Registers two runtime classes under OpeningBase, by kind alone.
 */
#include "Wallix/WallRectOpening.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(SWallRectOpening, OpeningBase, A_KIND_ONLY)
A_CLASS_DEF(ArcWallRectOpening, OpeningBase, A_KIND_ONLY)
