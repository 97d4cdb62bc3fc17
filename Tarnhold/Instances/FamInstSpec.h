// What doors, windows and title blocks keep besides what every instance has. Instances of other categories have none.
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

    // Err_NotFound: not one of its parameters.
    virtual void listParams(Arr<ElementId>* /*ids*/) const {}
    virtual Owner<ParameterValue> getParameterValue(ElementId paramId) const;
    virtual Err setParameterValue(ElementId /*paramId*/, const ParameterValue*) { return Err_NotFound; }
    // Asked first when the instance is finished, or names what that depends on. Non-zero ends the finish.
    virtual Err finishOrGetParents(Arr<Atom>* /*parents*/) { return Err_Success; }

    // By the instance's category; the caller's. Null for other categories.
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

// Shows the values of the sheet on which it stands, and changes them there.
class FamInstTitleBlock : public FamInstSpec {
    A_CLASS(FamInstTitleBlock)
public:
    using FamInstSpec::FamInstSpec;
    void listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValue(ElementId paramId) const override;
    Err setParameterValue(ElementId paramId, const ParameterValue* value) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

    // Title blocks of older documents kept some of these texts themselves. They stay here until they are on the sheet.
    void moveOldTextsToSheet(std::initializer_list<ElementId> texts);

private:
    friend struct OldTitleBlock;
    kvo::Map<ElementId, AString> m_oldTexts;
};
