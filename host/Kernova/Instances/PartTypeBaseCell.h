// Marks an element as part of a piping or duct system and stores the kind of part. An element has at most one such
// cell.
#pragma once

#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class PartTypeBaseCell : public Cell {
    A_CLASS(PartTypeBaseCell)
public:
    ~PartTypeBaseCell() override;
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    static const ARuntimeClass* getUniqueCellClassStatic() { return s_GetARunTimeClass(); }

    PartType::Enum getPartType() const { return getPartType_(); }
    ElementId getCategory() const { return getCategory_(); }
    // Moves parameters with a defined order to the front, in that order.
    void sortParams(Arr<ElementId>* params) const;

protected:
    virtual PartType::Enum getPartType_() const { return PartType::Enum(-1); }
    virtual ElementId getCategory_() const { return ElementId(); }
    virtual const Arr<ElementId>* getParamsSorted_() const { return nullptr; }
};
