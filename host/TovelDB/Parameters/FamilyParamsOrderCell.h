// The order in which a family shows its parameters. Without one the order of the defaults holds.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/CellInterface.h"

class FamilyBase;

class FamilyParamsOrderCell : public Cell {
    A_CLASS(FamilyParamsOrderCell)
public:
    static bool hasCell(const FamilyBase* family) { return find(family) != nullptr; }
    static const FamilyParamsOrderCell* find(const FamilyBase* family);
    static FamilyParamsOrderCell* create(FamilyBase* family);  // the one that is there, or a new one
    void setupParamsOrder(FamilyBase* family, const Arr<ElementId>& ids);
    const Arr<ElementId>& getOrder() const { return m_order; }

    const ARuntimeClass* getUniqueCellClassVirtual() const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    Arr<ElementId> m_order;
};

// All parameters of the family in the order shown.
Arr<ElementId> getAllFamilyParamsInOrder(const FamilyBase* family, bool flag);
// Type parameters, instance parameters, or both; sorted with the last flag.
void getAllFamilyParams(const FamilyBase* family, Arr<ElementId>* ids, bool typeParams, bool instanceParams,
                        bool = true, bool sorted = false);
