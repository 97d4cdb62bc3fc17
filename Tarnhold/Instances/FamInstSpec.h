// Additional data of door, window and title block instances. Instances of other categories have none.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

#include <initializer_list>

class Atom;
class FamilyInstance;
class ParameterValue;

class FamInstSpec : public AObject {
    A_CLASS(FamInstSpec)
public:
    explicit FamInstSpec(FamilyInstance* inst = nullptr) : m_pInst(inst) {}
    ~FamInstSpec() override;
    FamilyInstance* getInst() const { return m_pInst; }

    // The parameter functions return Err_NotFound for parameters that aren't in this list.
    virtual void listParams(Arr<ElementId>* /*ids*/) const {}
    virtual Owner<ParameterValue> getParameterValue(ElementId paramId) const;
    virtual Err setParameterValue(ElementId /*paramId*/, const ParameterValue*) { return Err_NotFound; }
    // Called first when the instance is finished. Pass `parents` to collect its dependencies instead. An error stops
    // the finish.
    virtual Err finishOrGetParents(Arr<Atom>* /*parents*/) { return Err_Success; }

    // Creates the object for the instance's category, or returns null if the category has none. The caller owns it.
    static FamInstSpec* createForInstance(FamilyInstance* inst);

private:
    FamilyInstance* m_pInst;
};

class FamInstDoor : public FamInstSpec {
    A_CLASS(FamInstDoor)
public:
    using FamInstSpec::FamInstSpec;
    Owner<ParameterValue> getParameterValue(ElementId paramId) const override;
    Err setParameterValue(ElementId paramId, const ParameterValue* value) override;
    void takeNumberOf(const FamInstDoor& other) { m_doorNumber = other.m_doorNumber; }

private:
    AString m_doorNumber;
};

class FamInstWindow : public FamInstSpec {
    A_CLASS(FamInstWindow)
public:
    using FamInstSpec::FamInstSpec;
};

// Shows the values of its sheet and writes changes back to the sheet.
class FamInstTitleBlock : public FamInstSpec {
    A_CLASS(FamInstTitleBlock)
public:
    using FamInstSpec::FamInstSpec;
    void listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValue(ElementId paramId) const override;
    Err setParameterValue(ElementId paramId, const ParameterValue* value) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

    // Older documents store some of these texts in the title block. They are kept here until they have been moved to
    // the sheet.
    void moveOldTextsToSheet(std::initializer_list<ElementId> texts);

private:
    friend struct OldTitleBlock;
    kvo::Map<ElementId, AString> m_oldTexts;
};
