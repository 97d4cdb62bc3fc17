#include "Mullara/CGridDivideFaceGStep.h"
#include "Mullara/WallCGDriver.h"
#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CGDriver, AObject, A_KIND_ONLY)
A_CLASS_DEF(WallCGDriver, CGDriver, A_KIND_ONLY)
A_CLASS_DEF(CGridDivideFaceGStep, GeomStep, A_KIND_ONLY)
