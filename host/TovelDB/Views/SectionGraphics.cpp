/*
 * Registers the class, which adds no stored fields to Element.
 */
#include "TovelDB/Views/SectionGraphics.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(SectionGraphics, Element, A_CREATE)
A_FIELDS(SectionGraphics, 0)
