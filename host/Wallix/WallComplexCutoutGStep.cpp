/*
 * Defines the step's class and lists its one field, m_keepsFaces.
 */
#include "Wallix/WallComplexCutoutGStep.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(WallComplexCutoutGStep, WallCutoutGStepBase, A_CREATE)
A_FIELDS(WallComplexCutoutGStep, 1, A_F(m_keepsFaces))
