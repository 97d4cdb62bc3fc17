#define A_SOURCE "Kernova\\BlendElem"
#include "Kernova/Forms/BlendElem.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(BlendElem, GenSweep, A_KIND_ONLY)
