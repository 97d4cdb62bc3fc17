/*
 * Lists the five fields of the record for the A_FIELDS macro.
 */
#include "Instances/RelToGridPosInfo.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(RelToGridPosInfo)
A_FIELDS(RelToGridPosInfo, 1, A_F(m_trf), A_F(m_angleToVert), A_F(m_patternId), A_F(m_checkAngleToVert),
         A_F(m_thinCeiling))
