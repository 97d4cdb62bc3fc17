/*
 * Registers the class, with its text as the one stored field.
 */
#include "Ostrel/UnknownObject.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(UnknownObject, AObject, A_CREATE)
A_FIELDS(UnknownObject, 0, A_F(m_text))
