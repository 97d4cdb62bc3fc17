/*
 * Registers the runtime class of wall foundations under HostObj, by kind alone.
 */
#include "Wallix/WallFoundation.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(WallFoundation, HostObj, A_KIND_ONLY)
