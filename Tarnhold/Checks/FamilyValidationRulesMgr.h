// Checks a family document against rules. Each rule reports its findings as warnings, which the manager keeps until the
// next run and can post to the document. The manager is shared by all threads, but only one of them may validate
// families.
//
//     FamilyValidationRulesMgr& manager = getFamilyValidationRulesMgr();
//     if (!manager.validate(familyDoc, true))
//         for (int i = 0; i < manager.numWarnings(); ++i)
//             show(manager.getWarningText(i), manager.getWarningIds(i));
#pragma once

#include "Checks/FamilyValidationWarning.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"

class ADocument;
class Family;

// A rule registers with the manager when it is created.
class FamilyValidationRuleBase {
public:
    FamilyValidationRuleBase();
    FamilyValidationRuleBase(const FamilyValidationRuleBase& other) : m_bIsExecute(other.m_bIsExecute) {}
    FamilyValidationRuleBase& operator=(const FamilyValidationRuleBase&) = default;
    virtual ~FamilyValidationRuleBase();
    virtual bool isValid() const { return true; }
    virtual bool execute() = 0;  // false if there are findings
    virtual AString getName() const = 0;
    virtual AString getDescription() const = 0;

    // Whether the rule is enabled.
    bool isExecute() const { return m_bIsExecute; }
    void setIsExecute(bool execute) { m_bIsExecute = execute; }

    // These refer to the document being checked, or checked last.
    ADocument* getADocument() const;
    ElementId getFamilyId() const;
    Family* getFamily() const;
    ElementId getCategoryId() const;  // this and the next: -1 without a family
    int getFamilyBehaviorType() const;
    int getPartType() const;

protected:
    // Each call adds one warning.
    void setWarningInfo(const Arr<AString>& messages, const kvo::Set<ElementId>& ids,
                        const FailureDefinitionId& failure);
    void setWarningInfo(const Arr<AString>& messages, const FailureDefinitionId& failure);
    void setWarningInfo(const AString& message, const kvo::Set<ElementId>& ids = {});

private:
    bool m_bIsExecute = true;
};

// Data about one document that several rules need: read on first use in a run, and discarded afterwards.
class FamilyValidationDataBase : public AObject {
    A_CLASS(FamilyValidationDataBase)
public:
    FamilyValidationDataBase();
    ~FamilyValidationDataBase() override;
    virtual void initializeData(ADocument* doc) = 0;
    virtual void cleanData() = 0;

    FamilyValidationDataBase* getOrAddData(ADocument* doc);
    bool shouldInitializeData() const { return m_bShouldInitializeData; }
    void setShouldInitializeData(bool initialize) { m_bShouldInitializeData = initialize; }

private:
    bool m_bShouldInitializeData = true;
};

class FamilyValidationRulesMgr {
public:
    virtual ~FamilyValidationRulesMgr();

    // Runs all rules. False if there are findings, if posting them failed, or (without any warning) if this isn't a
    // family document. Posting replaces the warnings posted by earlier runs.
    bool validate(ADocument* doc, bool post);

    int numRules() const { return m_arrRules.size(); }
    FamilyValidationRuleBase* getRule(int index) const;  // null if out of range

    int numWarnings() const { return m_arrWarnings.size(); }
    AString getWarningText(int index) const;
    kvo::Set<ElementId> getWarningIds(int index) const;
    void clearWarnings() { m_arrWarnings.clear(); }

private:
    friend class FamilyValidationRuleBase;
    friend class FamilyValidationDataBase;

    void preValidate();
    void afterValidate();
    Err postWarnings(ADocument* doc) const;

    WeakPointer<ADocument> m_pADoc;
    Arr<FamilyValidationRuleBase*> m_arrRules;
    Arr<FamilyValidationDataBase*> m_arrData;
    OwnerArr<FamilyValidationWarning> m_arrWarnings;
};

FamilyValidationRulesMgr& getFamilyValidationRulesMgr();
