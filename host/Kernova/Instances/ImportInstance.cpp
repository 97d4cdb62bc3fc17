#define A_SOURCE "Kernova\\ImportInstance"
#include "Kernova/Instances/ImportInstance.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(ImportInstance, Instance, A_KIND_ONLY)
