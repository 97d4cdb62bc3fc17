// Keeps the list of family rules and runs them over one document. Rules and shared data objects
// enter the manager's lists from their base constructors and leave from their destructors, so the
// lists hold plain pointers they don't own. During a run, rules reach the document through the
// manager's current-document pointer and add findings to its warning list. The order is fixed:
// reset, run the rules, post if asked, then clean the shared data. The warnings and the document
// pointer stay in place afterwards for callers to read.
#define A_SOURCE "FamilyValidation\\FamilyValidationRulesMgr"
#include "Checks/FamilyValidationRulesMgr.h"

#include "Checks/FamilyChangeParamValueRule.h"
#include "Checks/FamilyContentRules.h"
#include "Checks/FamilyDimensionRules.h"
#include "Family/Family.h"
#include "Module/ModuleStatics.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/Transaction.h"

#include <algorithm>

A_SINGLETON(FamilyValidationRulesMgr, s_moduleStatics)

A_CLASS_DEF(FamilyValidationDataBase, AObject, A_ABSTRACT)
A_FIELDS(FamilyValidationDataBase, 0)

namespace {

// Rules run in the order of their creation.
const bool kRulesAreMade = [] {
    // A rule's position in the manager's list is also its index in getRule, so moving a call here
    // changes the indices as well as the order in which findings appear.
    getFamilyUnplaceRule();
    getFamilyUserDefinedParameterRule();
    getFamilyWorkPlaneRule();
    getFamilyChangeParamValueRule();
    getFamilyDimensionData();
    getFamilyDimensionLockRule();
    getFamilyDimensionReferencesRule();
    getFamilyNameRule();
    return true;
}();

// Appends at the end and ignores a member already in the list. A rule listed twice would execute
// twice and report its findings twice.
template <class T>
void addOnce(Arr<T*>& list, T* member) {
    if (std::find(list.begin(), list.end(), member) == list.end())
        list.append(member);
}

// Keeps the order of the remaining members: removing b from a, b, c leaves a, c. A member that
// isn't in the list changes nothing, which matters for copied rules: their copy constructor
// doesn't register them, but their destructor still comes here.
template <class T>
void removeFrom(Arr<T*>& list, T* member) {
    list.erase(std::remove(list.begin(), list.end(), member), list.end());
}

// Selects the warnings that postWarnings may clear, by class, so that warnings of other kinds in
// the document stay.
struct IsFinding : PostedWarningPredicate {
    bool operator()(const PostedWarning* warning) const override {
        return asKindOf<const FamilyValidationWarning>(warning);
    }
};

}  // namespace

// ---- Rules and data ------------------------------------------------------------------------------------------------

FamilyValidationRuleBase::FamilyValidationRuleBase() { addOnce(getFamilyValidationRulesMgr().m_arrRules, this); }
FamilyValidationRuleBase::~FamilyValidationRuleBase() { removeFrom(getFamilyValidationRulesMgr().m_arrRules, this); }

// Null before the first run, so the getters below test it and fall back to an invalid id, null or
// -1.
ADocument* FamilyValidationRuleBase::getADocument() const { return getFamilyValidationRulesMgr().m_pADoc.get(); }

ElementId FamilyValidationRuleBase::getFamilyId() const {
    const ADocument* doc = getADocument();
    return doc ? doc->getOwnerFamilyId() : ElementId();
}

Family* FamilyValidationRuleBase::getFamily() const {
    const ADocument* doc = getADocument();
    return doc ? doc->getElementAs<Family>(doc->getOwnerFamilyId()) : nullptr;
}

ElementId FamilyValidationRuleBase::getCategoryId() const {
    const Family* family = getFamily();
    return family ? family->getFamilyCategoryId() : ElementId();
}

int FamilyValidationRuleBase::getFamilyBehaviorType() const {
    const Family* family = getFamily();
    return family ? family->behaviorType() : -1;
}

int FamilyValidationRuleBase::getPartType() const {
    const Family* family = getFamily();
    return family ? family->partType() : -1;
}

// Only stores the warning. The result of the run comes from what execute() returns, so a rule that
// reports something must also return false. The manager's list owns the new object until the
// warnings are cleared.
void FamilyValidationRuleBase::setWarningInfo(const Arr<AString>& messages, const kvo::Set<ElementId>& ids,
                                              const FailureDefinitionId& failure) {
    getFamilyValidationRulesMgr().m_arrWarnings.append(new FamilyValidationWarning(messages, ids, failure));
}
void FamilyValidationRuleBase::setWarningInfo(const Arr<AString>& messages, const FailureDefinitionId& failure) {
    setWarningInfo(messages, {}, failure);
}
// The empty failure definition makes the warning fall back to the general one when its failure
// message is created.
void FamilyValidationRuleBase::setWarningInfo(const AString& message, const kvo::Set<ElementId>& ids) {
    setWarningInfo({message}, ids, {});
}

FamilyValidationDataBase::FamilyValidationDataBase() { addOnce(getFamilyValidationRulesMgr().m_arrData, this); }
FamilyValidationDataBase::~FamilyValidationDataBase() { removeFrom(getFamilyValidationRulesMgr().m_arrData, this); }

// The flag is cleared only after initializeData returns, so initializeData must not call this on
// the same object, or it would recurse. With a null document nothing is read and the flag stays
// set for a later call.
FamilyValidationDataBase* FamilyValidationDataBase::getOrAddData(ADocument* doc) {
    if (doc && m_bShouldInitializeData) {
        initializeData(doc);
        m_bShouldInitializeData = false;
    }
    return this;
}

// ---- The manager ---------------------------------------------------------------------------------------------------

FamilyValidationRulesMgr::~FamilyValidationRulesMgr() = default;

// Must run before the new document is set, because it resets that pointer. Setting the flags makes
// each data object read the new document on its first use instead of keeping values from the last
// run.
void FamilyValidationRulesMgr::preValidate() {
    m_pADoc = nullptr;
    clearWarnings();
    for (FamilyValidationDataBase* data : m_arrData)
        data->setShouldInitializeData(true);
}

// Reaches data objects that no rule asked for in this run too, so cleanData must cope with data
// that was never initialized.
void FamilyValidationRulesMgr::afterValidate() {
    for (FamilyValidationDataBase* data : m_arrData)
        data->cleanData();
}

bool FamilyValidationRulesMgr::validate(ADocument* doc, bool post) {
    if (!doc)
        return false;
    preValidate();
    m_pADoc = doc;
    bool isGood = true;
    // A failing rule doesn't stop the loop, so one run collects the findings of all rules that
    // apply. The tests go from left to right: isValid() isn't asked of a disabled rule, and
    // execute() runs only after both agree.
    for (int i = 0, count = numRules(); i < count; ++i)
        if (FamilyValidationRuleBase* rule = m_arrRules[i]; rule->isExecute() && rule->isValid() && !rule->execute())
            isGood = false;
    if (post && postWarnings(doc) != Err_Success)
        isGood = false;
    afterValidate();
    return isGood;
}

// All or nothing, and undone in one step.
Err FamilyValidationRulesMgr::postWarnings(ADocument* doc) const {
    // The group encloses both transactions below. An early return leaves it uncommitted, so the
    // old warnings aren't lost when posting the new ones fails.
    TransactionGroup group({A_SOURCE, __LINE__}, doc, AString::loadStr({"String_Family_PostValidationWarnings", 6352}));
    Transaction clearing({A_SOURCE, __LINE__}, doc, ResourceId("String_Family_ClearValidationWarnings", 6351), true);
    doc->getDocWarnings()->clearWarnings(IsFinding());
    if (const Err err = doc->regenerate(RegenerateOptions("FamilyValidationRulesMgr::postWarnings")))
        return err;
    if (const Err err = clearing.commit())
        return err;
    // Without findings there is no second transaction, but the group is still committed so that
    // the warnings of earlier runs disappear.
    if (!m_arrWarnings.empty()) {
        Transaction posting({A_SOURCE, __LINE__}, doc, ResourceId("String_Family_PostValidationWarnings", 6352), true);
        for (const FamilyValidationWarning* warning : m_arrWarnings)
            warning->updateWarning(doc, true);
        if (const Err err = posting.commit())
            return err;
    }
    return group.commit();
}

FamilyValidationRuleBase* FamilyValidationRulesMgr::getRule(int index) const {
    return index >= 0 && index < numRules() ? m_arrRules[index] : nullptr;
}

// Empty for an index out of range, and also for a warning without messages, since no failure
// message is created for it.
AString FamilyValidationRulesMgr::getWarningText(int index) const {
    AString text;
    if (index >= 0 && index < numWarnings())
        m_arrWarnings[index]->getWarningInfo(&text, nullptr);
    return text;
}

kvo::Set<ElementId> FamilyValidationRulesMgr::getWarningIds(int index) const {
    kvo::Set<ElementId> ids;
    if (index >= 0 && index < numWarnings())
        m_arrWarnings[index]->getWarningInfo(nullptr, &ids);
    return ids;
}
