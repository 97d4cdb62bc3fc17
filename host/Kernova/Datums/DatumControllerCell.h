// Marks a family whose datum planes and points are handled in space: planes show at their edges, and points carry
// planes.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class DatumControllerCell : public Cell {
    A_CLASS(DatumControllerCell)
public:
    // A family has one; mass families stand on the ground and show their planes in the size of a site.
    static void createDatumControllerCellForFamily(ADocument* doc, ElementId familyId, bool isMass);
    static const DatumControllerCell* get(const Element* family);  // null without one

    bool isMass() const { return m_isMass; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

protected:
    DatumControllerCell() = default;

private:
    bool m_isMass = false;
};
