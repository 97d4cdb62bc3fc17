// The position of an instance relative to the grid of its ceiling, so that it moves with the grid.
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

// True unless a debug switch or a replayed journal turns it off.
bool doCeilingInsertsUseGrid();
