// The kind of building system part that a family type represents, such as an elbow, tee or valve.
#pragma once

#include "Kernova/Instances/PartTypeBaseCell.h"

class ClassUpgradeContext;
class FamilyBase;
class FamilySymbol;

class PartTypeFamily : public PartTypeBaseCell {
    A_CLASS(PartTypeFamily)
public:
    ~PartTypeFamily() override;
    // Only affects categories with a defined order.
    static void orderParameters(ElementId categoryId, Arr<ElementId>* params);

protected:
    PartType::Enum getPartType_() const override;
    ElementId getCategory_() const override;
    FamilySymbol* getType() const;  // null if the cell doesn't belong to a type

private:
    const FamilyBase* getFamily() const;
};

// Its type has two read-only texts: how its connectors are joined, and their genders.
class PartTypeFamilyPiping : public PartTypeFamily {
    A_CLASS(PartTypeFamilyPiping)
public:
    Err copyParamsTo(FamilySymbol* target) const;
    // Reads the texts from the family's connectors. Missing data leaves them unchanged.
    void updateConnectionTypes() { updateConnectionTypes_(); }
    void updateGenderTypes() { updateGenderTypes_(); }
    void updateConnectionTypes_();
    void updateGenderTypes_();

    // CellInterface
    void getDetermRegenSteps(const Element* type, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* type, Arr<Atom>* atoms) const override;
    TrueFalseMaybe isParameterModifiable_(ElementId paramId) const override;

protected:
    const Arr<ElementId>* getParamsSorted_() const override;

private:
    static void describeConnectorsAgain(PartTypeFamilyPiping& part, const ClassUpgradeContext& context);
};
