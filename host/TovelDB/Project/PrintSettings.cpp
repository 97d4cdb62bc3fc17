#include "TovelDB/Project/PrintSettings.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(PrintSettings, Element, A_KIND_ONLY)
