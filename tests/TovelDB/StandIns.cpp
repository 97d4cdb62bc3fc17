/*
 * Defines the class data of StandIn, with m_value as its one listed field.
 */
#include "StandIns.h"

A_CLASS_DEF(StandIn, Element, A_CREATE)
A_FIELDS(StandIn, 1, A_F(m_value))
