// Tries out changed parameter values on a family and warns about types that don't withstand them.
// For each row from getRowsToTry, getChanges works out new values and survives applies them in a
// transaction that it rolls back. Normally a type gets all its changes in one trial; the debug
// mode runs a trial for each parameter, which is slower but names the culprit. Failures come back
// through the static s_bFailuresSeen, which the preprocessor sets during the rollback, so trials
// must run one after another.
#define A_SOURCE "FamilyValidation\\FamilyChangeParamValueRule"
#include "Checks/FamilyChangeParamValueRule.h"

#include "Family/Family.h"
#include "Module/ModuleStatics.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Regeneration/FamilyRegenRun.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "TovelDB/Transactions/Transaction.h"

#include <cmath>

A_SINGLETON(FamilyChangeParamValueRule, s_moduleStatics)

namespace {

DebugModes::DebugMode s_checkParamsOneByOne(
    "FamilyValidation_CheckParamsOneByOne", DebugModeCategory::Behavior,
    "For each type, Apply once changing one double/int(which drive geometry) parameter value");

// The preprocessor is handed over to the transaction options, so it reports through this flag.
// survives clears it before each rollback and reads it afterwards.
bool s_bFailuresSeen = false;

// Records whether a trial run caused any failures, and rolls it back.
class FamilyRuleFailuresPreProcessor : public RollBackOnErrorsIgnoreWarnings {
protected:
    // Any severity other than None counts, so a mere warning also fails the trial. The base class
    // still decides how the failures are processed.
    FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
        if (accessor && accessor->isActive())
            s_bFailuresSeen = accessor->getSeverity() != FailureSeverity::None;
        return RollBackOnErrorsIgnoreWarnings::preprocessFailures_(accessor);
    }
};

constexpr int kDefaults = -1;  // represents the values of a family without types
// Multiplying a value of zero would change nothing, so values within kZero of it are replaced by
// 0.1.
constexpr double kZero = kVecTolerance, kInsteadOfZero = 0.1;

const FamilyParams& getParams(const Family& family, int row) {
    return row == kDefaults ? *family.getDefaultParams() : (*family.getFamilyTypeTable())[row].m_params;
}
FamilyParams& getParamsForWrite(Family& family, int row) {
    return row == kDefaults ? *family.getDefaultParamsForWrite() : (*family.getFamilyTypeTableForWrite())[row].m_params;
}

AString join(const Arr<AString>& items) {
    AString text;
    for (int i = 0; i < items.size(); ++i)
        text += (i ? AString("/") : AString()) + items[i];
    return text;
}

}  // namespace

// One planned modification; value holds the new value, not the current one. describe may treat
// whatever isn't a double as an int, because getChanges only produces these two.
struct FamilyChangeParamValueRule::Change {
    ElementId id;
    AString name;
    ParamStorage value;

    AString describe() const {
        return value.getStorageType() == StorageTypeEnum::STU_DOUBLE
                   ? AString::format("'%s' - %f", name.c_str(), value.getDbl())
                   : AString::format("'%s' - %d", name.c_str(), value.getInt());
    }
};

AString FamilyChangeParamValueRule::getName() const {
    return AString::loadStr({"String_Family_ChangeParamValueRuleName", 6358});
}
AString FamilyChangeParamValueRule::getDescription() const {
    return AString::loadStr({"String_Family_ChangeParamValueRuleDescription", 6359});
}

bool FamilyChangeParamValueRule::execute() {
    if (!getADocument() || !getFamily())
        return false;
    return s_checkParamsOneByOne ? checkFamilyParamsOneByOne() : checkFamilyTypeOneByOne();
}

// If there are several types, skips the first one unless it was renamed: it only contains the initial values.
Arr<int> FamilyChangeParamValueRule::getRowsToTry() const {
    const FamilyTypeTable& types = *getFamily()->getFamilyTypeTable();
    if (types.isEmpty())
        return {kDefaults};
    Arr<int> rows;
    // Three types whose first still has the default name give rows 1 and 2; after a rename they
    // give 0, 1 and 2. A single type is tried whatever its name.
    for (int row = 0; row < types.size(); ++row)
        if (row > 0 || types.size() == 1 || types[0].m_name != AString::loadStr({"IDS_DEFAULT_FAM_TYPE_NAME", 38741}))
            rows.append(row);
    return rows;
}

Arr<FamilyChangeParamValueRule::Change> FamilyChangeParamValueRule::getChanges(
    int row, const kvo::Set<ElementId>& unused) const {
    const ADocument* doc = getADocument();
    const FamilyParams& params = getParams(*getFamily(), row);
    Arr<Change> changes;
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        bool isInstance = false, isDrivenByFormula = false;
        const ElementId id = params.getNamedParam(doc, i, &value, &isInstance, &isDrivenByFormula);
        const ParamDef* definition = getParamDef(doc, id);
        // Leaves out parameters driven by a formula, since survives recalculates formulas after
        // setting the values, and those in unused. Type parameters are left out only if the option
        // asks for it.
        if (isDrivenByFormula || unused.count(id) || (m_bSkipTypeParameter && !isInstance) || !definition ||
            findSizeOfCell(*getFamily(), id))
            continue;
        if (value.getStorageType() == StorageTypeEnum::STU_INT) {
            // Goes one up, or one down if the definition rejects that. A switch at 1 tries 2,
            // which is invalid, and ends at 0; a count of 4 becomes 5.
            const int old = value.getInt();
            value = ParamStorage(old + 1);
            if (!definition->isValidValue(doc, value))  // a switch that is on, or the maximum
                value = ParamStorage(old - 1);
        } else if (value.getStorageType() == StorageTypeEnum::STU_DOUBLE)
            value =
                ParamStorage(std::fabs(value.getDbl()) > kZero ? value.getDbl() * m_dParamValueRatio : kInsteadOfZero);
        else
            continue;
        changes.append({id, definition->getName(), value});
    }
    return changes;
}

// Returns true if the family accepts the values without an error or a recorded failure. Formulas
// are updated before the parameters are applied, so that dependent values match the changed ones.
// An error skips the remaining step but not the rollback.
bool FamilyChangeParamValueRule::survives(int row, const Arr<Change>& changes) const {
    ADocument* doc = getADocument();
    Family* family = getFamily();
    Transaction trial({A_SOURCE, __LINE__}, doc, "Change parameter value", true);
    FamilyParams& params = getParamsForWrite(*family, row);
    for (const Change& change : changes)
        params.setParam(change.id, change.value);
    Err err = params.updateParamsForFormulas(doc, ElementId(), family->getId(), nullptr);
    if (!err)
        err = Family::applyParams(doc, family->getId(), getParams(*family, row), nullptr, nullptr);
    s_bFailuresSeen = false;
    EndUndoTransactionOptions options;
    options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new FamilyRuleFailuresPreProcessor));
    // The options must be set before the rollback, because that is when the preprocessor gets to
    // see the failures.
    trial.setEndOptions(options);
    trial.rollBack();
    return !err && !s_bFailuresSeen;
}

bool FamilyChangeParamValueRule::checkFamilyTypeOneByOne() {
    kvo::Set<ElementId> unused;
    computeTrivialParamIds(getFamily(), &unused);
    bool isGood = true;
    for (int row : getRowsToTry()) {
        const Arr<Change> changes = getChanges(row, unused);
        if (survives(row, changes))
            continue;
        // All the changes were applied together, so the trial can't tell which one failed. The
        // warning therefore names every changed parameter, and the journal gets the values too.
        isGood = false;
        Arr<AString> names, lines;
        for (const Change& change : changes) {
            names.append(change.name);
            lines.append(change.describe());
        }
        handleWarning(AString::loadStr({"String_Family_ChangeParamValueMsg", 6349}), names, row, &lines);
    }
    return isGood;
}

bool FamilyChangeParamValueRule::checkFamilyParamsOneByOne() {
    kvo::Set<ElementId> unused;
    computeTrivialParamIds(getFamily(), &unused);
    bool isGood = true;
    for (int row : getRowsToTry()) {
        Arr<AString> names;
        // Each change gets its own trial from the unchanged values, as the previous one was rolled
        // back. With no failing names, handleWarning returns without a message.
        for (const Change& change : getChanges(row, unused))
            if (!survives(row, {change}))
                names.append(change.name);
        isGood &= names.empty();
        handleWarning(AString::loadStr({"String_Family_ChangeParamValueMsg2", 6350}), names, row, nullptr);
    }
    return isGood;
}

void FamilyChangeParamValueRule::handleWarning(const AString& message, const Arr<AString>& items, int row,
                                               const Arr<AString>* journalLines) {
    const Family* family = getFamily();
    if (items.empty() || !family)
        return;
    const FamilyTypeTable& types = *family->getFamilyTypeTable();
    // kDefaults has to be tested first, since -1 isn't a row of the table. With two or more types
    // the label is the type's name, as in "Name:  A/B" for two parameters.
    const AString label = row == kDefaults                              ? AString("Default type:  ")
                          : types.size() < 2 && row == types.getIndex() ? AString("Current type:  ")
                                                                        : types[row].m_name + AString(":  ");
    if (journalLines) {
        FYI::fyiComment(message);
        FYI::fyiComment(AString("FamilyChangeParamValueRule Type: ") + label);
        for (const AString& line : *journalLines)
            FYI::fyiComment(AString("FamilyValidation: ") + line);
    }
    setWarningInfo(message + label + join(items) + AString("   \n"));
}
