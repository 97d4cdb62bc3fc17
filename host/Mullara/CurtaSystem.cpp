#include "Mullara/CurtaSystem.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CurtaSystem, HostObj, A_KIND_ONLY)
