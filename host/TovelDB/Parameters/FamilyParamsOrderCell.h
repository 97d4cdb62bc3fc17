// The order in which a family's parameters are displayed. Without this cell, the order of the defaults is used.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/CellInterface.h"

class FamilyBase;

class FamilyParamsOrderCell : public Cell {
    A_CLASS(FamilyParamsOrderCell)
public:
    static bool hasCell(const FamilyBase* family) { return find(family) != nullptr; }
    static const FamilyParamsOrderCell* find(const FamilyBase* family);
    static FamilyParamsOrderCell* create(FamilyBase* family);  // returns the existing one if there is one
    void setupParamsOrder(FamilyBase* family, const Arr<ElementId>& ids);
    const Arr<ElementId>& getOrder() const { return m_order; }

    const ARuntimeClass* getUniqueCellClassVirtual() const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    Arr<ElementId> m_order;
};

// All parameters of the family in display order.
Arr<ElementId> getAllFamilyParamsInOrder(const FamilyBase* family, bool);
// Type parameters, instance parameters, or both; sorted if the last flag is set.
void getAllFamilyParams(const FamilyBase* family, Arr<ElementId>* ids, bool typeParams, bool instanceParams,
                        bool = true, bool sorted = false);
