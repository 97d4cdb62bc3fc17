// Marks an element as a part of a piping or duct system, and knows what kind of part it is. An element has one such
// cell at most.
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
    // Puts the parameters that the kind of part has an order for into that order, before all others.
    void sortParams(Arr<ElementId>* params) const;

protected:
    virtual PartType::Enum getPartType_() const { return PartType::Enum(-1); }
    virtual ElementId getCategory_() const { return ElementId(); }
    virtual const Arr<ElementId>* getParamsSorted_() const { return nullptr; }
};
