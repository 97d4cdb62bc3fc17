/*
 * Registers the runtime class of a ceiling type without own fields.
 */
#include "Wallix/CompoundCeilingType.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CompoundCeilingType, CeilingType, A_KIND_ONLY)
