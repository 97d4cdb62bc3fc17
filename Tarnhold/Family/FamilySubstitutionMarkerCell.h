// Marks a family that another one is taking the place of: it is about to be deleted.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class Element;

class FamilySubstitutionMarkerCell : public Cell {
    A_CLASS(FamilySubstitutionMarkerCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};

const FamilySubstitutionMarkerCell* getFamilySubstitutionMarkerCell(const Element* element);  // null when there is none
