#include "Kernova/Dimensions/DimensionStyle.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(DimensionStyle, ElementType, A_KIND_ONLY)
