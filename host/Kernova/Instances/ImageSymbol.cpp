/*
 * Registers both image classes, each with the other's id as a field.
 */
#include "Kernova/Instances/ImageSymbol.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(ImageSymbol, ElementType, A_CREATE)
A_FIELDS(ImageSymbol, 1, A_F(m_holderId))
A_CLASS_DEF(ImageHolder, Element, A_CREATE)
A_FIELDS(ImageHolder, 1, A_F(m_symbolId))
