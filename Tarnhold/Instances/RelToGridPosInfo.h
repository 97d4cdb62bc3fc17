// Where an instance in a ceiling stands relative to the ceiling's grid, so that it moves with the grid.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Trf.h"

class RelToGridPosInfo {
    A_RECORD(RelToGridPosInfo)
public:
    Trf m_trf;  // relative to the grid
    double m_angleToVert = 0.0;
    ElementId m_patternId;  // the grid
    bool m_checkAngleToVert = false;
    bool m_thinCeiling = false;
};

// Not while a switch or a journal that is played says otherwise.
bool doCeilingInsertsUseGrid();
