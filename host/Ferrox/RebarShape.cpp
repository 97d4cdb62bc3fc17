#define A_SOURCE "Ferrox\\RebarShape"
#include "Ferrox/RebarShape.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(RebarShape, ElementType, A_KIND_ONLY)
