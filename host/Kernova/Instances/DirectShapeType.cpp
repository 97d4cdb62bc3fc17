/*
 * Defines the runtime class of DirectShapeType under ElementType, without a field table.
 */
#include "Kernova/Instances/DirectShapeType.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(DirectShapeType, ElementType, A_KIND_ONLY)
