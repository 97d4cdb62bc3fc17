/*
 * Registers the class for creation, with the edge as its field.
 */
#include "Kernova/Sketches/EdgeRefCurveData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(EdgeRefCurveData, UserElemCurveData, A_CREATE)
A_FIELDS(EdgeRefCurveData, 1, A_F(m_edge))
