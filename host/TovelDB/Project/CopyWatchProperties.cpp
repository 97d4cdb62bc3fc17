/*
 * Registers the class by its kind only, without a field list.
 */
#include "TovelDB/Project/CopyWatchProperties.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CopyWatchProperties, Element, A_KIND_ONLY)
