// Marks a family that is being replaced and will be deleted.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class Element;

class FamilySubstitutionMarkerCell : public Cell {
    A_CLASS(FamilySubstitutionMarkerCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};

const FamilySubstitutionMarkerCell* getFamilySubstitutionMarkerCell(const Element* element);  // null if there is none
