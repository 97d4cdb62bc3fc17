#include "Kernova/Instances/ImageSymbol.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ImageSymbol, ElementType, A_KIND_ONLY)
