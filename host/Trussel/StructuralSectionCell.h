// Stores the cross-section of a framing or column type. Other modules know what a section consists of.
#pragma once

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/CellInterface.h"

class StructuralSectionCell : public Cell {
    A_CLASS(StructuralSectionCell)
public:
    StructuralSectionCell() = default;
    explicit StructuralSectionCell(Owner<AObject> section) : m_oSection(std::move(section)) {}
    const AObject* getSection() const { return m_oSection.get(); }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

private:
    Owner<AObject> m_oSection;
};
