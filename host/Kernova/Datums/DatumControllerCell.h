// Marks a family whose datum planes and points are edited in 3D: planes can be selected at their edges, and points
// carry planes.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class DatumControllerCell : public Cell {
    A_CLASS(DatumControllerCell)
public:
    // Each family has one. Mass families are placed on the ground and show their planes at site scale.
    static void createDatumControllerCellForFamily(ADocument* doc, ElementId familyId, bool isMass);
    static const DatumControllerCell* get(const Element* family);  // null if there is none

    bool isMass() const { return m_isMass; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

protected:
    DatumControllerCell() = default;

private:
    bool m_isMass = false;
};
