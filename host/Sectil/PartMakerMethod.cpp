/*
 * Registers the abstract base class of methods, without stored fields.
 */
#include "Sectil/PartMakerMethod.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(PartMakerMethod, Cell, A_ABSTRACT)
A_FIELDS(PartMakerMethod, 1)

PartMakerMethod::~PartMakerMethod() = default;
