// What doors, windows and title blocks keep besides what every instance has. Instances of other categories have none.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class Atom;
class FamilyInstance;

class FamInstSpec : public AObject {
    A_CLASS(FamInstSpec)
public:
    explicit FamInstSpec(FamilyInstance* inst = nullptr) : m_pInst(inst) {}
    ~FamInstSpec() override;
    FamilyInstance* getInst() const { return m_pInst; }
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

private:
    AString m_doorNumber;
};

class FamInstWindow : public FamInstSpec {
    A_CLASS(FamInstWindow)
public:
    using FamInstSpec::FamInstSpec;
};

class FamInstTitleBlock : public FamInstSpec {
    A_CLASS(FamInstTitleBlock)
public:
    using FamInstSpec::FamInstSpec;
};
