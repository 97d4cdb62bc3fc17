// Marks an element as a part of a piping or duct system. An element has one such cell at most.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class PartTypeBaseCell : public Cell {
    A_CLASS(PartTypeBaseCell)
public:
    ~PartTypeBaseCell() override;
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
};
