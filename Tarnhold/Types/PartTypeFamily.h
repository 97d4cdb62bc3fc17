// Which part of a building system a family type is: an elbow, a tee, a valve.
#pragma once

#include "Kernova/Instances/PartTypeBaseCell.h"

class ClassUpgradeContext;
class FamilyBase;
class FamilySymbol;

class PartTypeFamily : public PartTypeBaseCell {
    A_CLASS(PartTypeFamily)
public:
    ~PartTypeFamily() override;
    // For categories whose types have such an order; others stay as they are.
    static void orderParameters(ElementId categoryId, Arr<ElementId>* params);

protected:
    PartType::Enum getPartType_() const override;
    ElementId getCategory_() const override;
    FamilySymbol* getType() const;  // null while the cell belongs to none

private:
    const FamilyBase* getFamily() const;
};

// Its type has two texts that users only read: how its connectors are joined, and their genders.
class PartTypeFamilyPiping : public PartTypeFamily {
    A_CLASS(PartTypeFamilyPiping)
public:
    Err copyParamsTo(FamilySymbol* target) const;
    // From the connectors of the family. What these do not say stays as it was.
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
