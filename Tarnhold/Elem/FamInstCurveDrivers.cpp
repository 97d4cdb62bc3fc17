/*
 * Defines the runtime class data of two curve drivers; only the column driver lists a field.
 */
#include "Elem/CurveBasedFamInstCurveDriver.h"
#include "Elem/StructColumnCurveDriver.h"
#include "Ostrel/ADDTable.h"

A_CLASS_DEF(CurveBasedFamInstCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(CurveBasedFamInstCurveDriver, 1)

A_CLASS_DEF(StructColumnCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(StructColumnCurveDriver, 1, A_F(m_isVertical))
