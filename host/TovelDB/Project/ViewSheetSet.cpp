/*
 * Registers the kind of sheet sets, so that elements can be tested for it.
 */
#include "TovelDB/Project/ViewSheetSet.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ViewSheetSet, Element, A_KIND_ONLY)
