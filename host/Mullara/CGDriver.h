// Divides a face of its host by a curtain grid. Curtain grids are not built here: no host has a driver.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"

class CGridDivideFaceGStep;
class CurtainGrid;
class Element;

class CGDriver : public AObject {
    A_CLASS(CGDriver)
public:
    const CurtainGrid* getCurtainGrid() const { return nullptr; }
    CurtainGrid* getCurtainGridForWrite() { return nullptr; }
    const CGridDivideFaceGStep* getGridDivideFaceGeomStep() const { return nullptr; }
    bool getGridLineTagForEdgeTag(int /*edge*/, int* /*gridLine*/) const { return false; }
    ElementId getGridLineIdForEdgeTag(int /*edge*/) const { return ElementId(); }
    // Whether the host's type chooses the panels or the mullions.
    bool isTypeDrivenPanelsEnabled() const { return false; }
    bool isTypeDrivenMullionsEnabled(int /*line*/, const Element* /*host*/ = nullptr, bool = false) const {
        return false;
    }
};
