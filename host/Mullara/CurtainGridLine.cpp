#include "Mullara/CurtainGridLine.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CurtainGridLine, Element, A_KIND_ONLY)
