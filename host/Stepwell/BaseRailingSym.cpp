#define A_SOURCE "Stepwell\\BaseRailingSym"
#include "Stepwell/BaseRailingSym.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(BaseRailingSym, ElementType, A_KIND_ONLY)
