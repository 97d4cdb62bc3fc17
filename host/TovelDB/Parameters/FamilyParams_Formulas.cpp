// Formulas in a parameter set: their dependencies, and evaluation in the resulting order.
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace {

// Messages need some text even without a definition: id 1234 then appears as "1234".
AString getParamName(const ADocument* doc, ElementId id) {
    const ParamDef* definition = getParamDef(doc, id);
    return definition ? definition->getName() : AString::format("%d", id.getInt());
}

void setMessage(StdMessage* message, const char* resource, int number, const AString& argument) {
    if (message)
        *message = StdMessage(ResourceId(resource, number), argument);
}

// lookUpSizeTable() below gives Err_LookupTableFailed when the family has no table manager. That
// error has its own text; the others share the general one.
void setNoValueMessage(StdMessage* message, Err err, const AString& name) {
    if (err == Err_LookupTableFailed)
        setMessage(message, "IDS_FORMULA_NO_TABLE", 60207, name);
    else
        setMessage(message, "IDS_FORMULA_NO_VALUE", 60206, name);
}

// Takes values from the set, and sizes from the family's tables.
class SetValues : public FormulaEvaluateHelper {
public:
    // Holds the set by reference, so it must not outlive it. updateParamsForFormulas() relies on
    // the reference: the value it stores for one formula is what the next formula reads.
    SetValues(const FamilyParams& params, const ADocument* doc, ElementId familyId)
        : m_params(params), m_doc(doc), m_familyId(familyId) {}

    bool getValue(ElementId paramId, ParamStorage* value) const override {
        return m_params.getParam(m_doc, paramId, value) == Err_Success;
    }
    Err lookUpSizeTable(const AString& table, const AString& column, const ParamStorage& defaultValue,
                        const Arr<double>& keys, double* result) const override {
        const auto* manager = FamilySizeTableManager::getFamilySizeTableManager(m_doc, m_familyId);
        const double fallback =
            defaultValue.getStorageType() == StorageTypeEnum::STU_INT ? defaultValue.getInt() : defaultValue.getDbl();
        return manager ? manager->lookUp(table, column, fallback, keys, result) : Err_LookupTableFailed;
    }

private:
    const FamilyParams& m_params;
    const ADocument* m_doc;
    ElementId m_familyId;
};

// Converts the result to the type of the parameter; false if that isn't possible.
bool convertTo(StorageTypeEnum::Enum type, const ParamStorage& result, ParamStorage* value) {
    const StorageTypeEnum::Enum resultType = result.getStorageType();
    // A parameter of type STU_NONE accepts the result as it is and so takes on its type.
    if (type == resultType || type == StorageTypeEnum::STU_NONE) {
        *value = result;
        return true;
    }
    if (type == StorageTypeEnum::STU_DOUBLE && resultType == StorageTypeEnum::STU_INT) {
        *value = ParamStorage(double(result.getInt()));
        return true;
    }
    if (type == StorageTypeEnum::STU_INT && resultType == StorageTypeEnum::STU_DOUBLE) {
        // Halves go away from zero: 2.5 becomes 3, where a plain cast would give 2. Rounding comes
        // before the range check, so 2147483647.4 still fits.
        const double rounded = std::round(result.getDbl());
        if (rounded < INT_MIN || rounded > INT_MAX)
            return false;
        *value = ParamStorage(static_cast<int>(rounded));
        return true;
    }
    return false;
}

}  // namespace

// The caller gets its own clone. Success with an empty expression means that the parameter exists
// but has no formula.
Err FamilyParams::getExpression(ElementId id, Owner<Expression>* expression) const {
    const FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    *expression = param->m_formula.get() ? param->m_formula->clone() : Owner<Expression>();
    return Err_Success;
}

// Returns the stored formula itself, without ownership. Null stands both for an unknown parameter
// and for one without a formula; the overload above tells them apart.
const Expression* FamilyParams::getExpression(ElementId id) const {
    const FamilyParam* param = find(id);
    return param ? param->m_formula.get() : nullptr;
}

// Nothing in the set changes until the checks have passed, so a rejected formula leaves the old
// one in place. A null expression removes the formula.
Err FamilyParams::setExpression(ElementId id, const Expression* expression, const ADocument* doc, StdMessage* message) {
    FamilyParam* param = find(id);
    if (!param)
        return Err_NotFound;
    if (!expression) {
        param->m_formula = SharedConst<Expression>();
        formulasChanged();
        return Err_Success;
    }
    // Comes after the removal above, so a formula can still be taken off a reporting parameter.
    if (param->m_isReporting) {
        setMessage(message, "IDS_FORMULA_REPORTING", 60205, getParamName(doc, id));
        return Err_InvalidInput;
    }
    kvo::Set<ElementId> inputs;
    expression->collectParams(&inputs);
    for (ElementId input : inputs) {
        if (!lookup(input)) {
            setMessage(message, "IDS_FAMILY_FORMULA_BAD_VARIABLE", 11906, getParamName(doc, input));
            return Err_InvalidInput;
        }
    }
    // If an input depends on the parameter itself, the formula is circular.
    std::vector<ElementId> open(inputs.begin(), inputs.end());
    // Follows the existing formulas from the new inputs. If b = a + 1 exists and a is to become 2
    // * b, the walk starts at b, reaches a, and rejects the formula. The set of inputs also serves
    // as the list of visited ids, which ends the walk even if there is already a cycle elsewhere.
    while (!open.empty()) {
        const ElementId next = open.back();
        open.pop_back();
        if (next == id) {
            setMessage(message, "IDS_FORMULA_CIRCULAR", 60204, getParamName(doc, id));
            return Err_InvalidInput;
        }
        if (const Expression* formula = getExpression(next)) {
            kvo::Set<ElementId> further;
            formula->collectParams(&further);
            for (ElementId input : further)
                if (inputs.insert(input).second || input == id)
                    open.push_back(input);
        }
    }
    FormulaUnits expected;
    const ParamDef* definition = getParamDef(doc, id);
    // Without a definition there are no units to compare with, and a FormulaUpgradeHackExpression
    // is stored without this check.
    if (definition && !asKindOf<const FormulaUpgradeHackExpression>(expression)) {
        FormulaUnits units;
        const FamilyFormulaParseHelper helper(doc, *this);
        if (!definition->getFormulaUnits(&expected) || !computeFormulaUnits(helper, *expression, &units, message) ||
            !units.isSameDimension(expected)) {
            // A message that is already there, for instance from computeFormulaUnits(), is kept
            // because it may be more exact than this general one.
            if (message && message->isEmpty())
                setMessage(message, "IDS_FORMULA_INCONSISTENT_UNITS", 60202, AString());
            return Err_InvalidInput;
        }
    }
    param->m_formula = SharedConst<Expression>(expression->clone().release());
    // The cached FormulaOrder was built from the old formulas, so every change of a formula has to
    // be announced.
    formulasChanged();
    return Err_Success;
}

Err FamilyParams::checkFormulaHasValue(const ADocument* doc, ElementId id, ElementId familyId,
                                       StdMessage* message) const {
    const Expression* formula = getExpression(id);
    if (!formula || asKindOf<const FormulaUpgradeHackExpression>(formula))
        return Err_Success;
    // Works on a copy, so this set keeps its values. Errors of other formulas are ignored here;
    // what counts is whether this formula can be evaluated with the resulting values.
    FamilyParams upToDate = *this;
    upToDate.updateParamsForFormulas(doc, ElementId(), familyId, nullptr);
    ParamStorage value;
    const Err err = formula->evaluate(SetValues(upToDate, doc, familyId), &value);
    if (err != Err_Success)
        setNoValueMessage(message, err, getParamName(doc, id));
    return err;
}

void FamilyParams::clearAllFormulas() {
    for (int i = 0; i < m_params.size(); ++i)
        m_params[i].m_formula = SharedConst<Expression>();
    formulasChanged();
}

// Looks for direct use. That is enough to tell whether some formula needs the parameter, since an
// indirect dependency also begins with a direct one.
bool FamilyParams::isUsedInFormulas(ElementId id) const {
    for (int i = 0; i < m_params.size(); ++i)
        if (m_params[i].m_formula.get() && m_params[i].m_formula->usesParam(id))
            return true;
    return false;
}

bool FamilyParams::isParamDeterminedByFormula(const ADocument*, ElementId id) const {
    return getExpression(id) != nullptr;
}

// All inputs of the given parameters' formulas, directly or indirectly.
static kvo::Set<ElementId> findInputs(const FamilyParams& params, std::vector<ElementId> open) {
    // With c = 2 * b and b = a + 1, starting at c finds b and a. The start itself is left out
    // unless a formula leads back to it. An id is queued just the first time it is found, so a
    // cycle can't keep the loop going.
    kvo::Set<ElementId> found;
    while (!open.empty()) {
        const Expression* formula = params.getExpression(open.back());
        open.pop_back();
        kvo::Set<ElementId> inputs;
        if (formula)
            formula->collectParams(&inputs);
        for (ElementId input : inputs)
            if (found.insert(input).second)
                open.push_back(input);
    }
    return found;
}

// A reporting parameter without a formula gives false, because findInputs() doesn't include the
// start.
bool FamilyParams::isReportingParamRelated(ElementId id) const {
    return std::ranges::any_of(findInputs(*this, {id}), [&](ElementId input) { return isReportingParam(input); });
}

// ---- Evaluation ------------------------------------------------------------------------------------------------

// For each parameter, the formulas that use it, and an order in which all formulas can be evaluated. Cached until a
// formula changes.
struct FamilyParams::FormulaOrder {
    // Both vectors go by position in m_params, so they hold only while the list keeps its order.
    std::vector<std::vector<int>> m_users;  // by position of the input: positions of the formulas that use it
    std::vector<int> m_rank;                // inputs first; -1 without formula, INT_MAX in a cycle
};

namespace {

// Formulas that depend on a cycle without being part of it can still be evaluated, using the existing values of the
// cycle. To find them, work backwards: a formula that no remaining one uses isn't in a cycle.
void rankFollowersOfCycles(const std::vector<std::vector<int>>& users, int firstRank, std::vector<int>* rank) {
    // Filled from the far end of each chain. Say a and b form a cycle, c uses a, d uses c, in this
    // order: the first pass finds d, because c still has d as a user, and the second pass finds c.
    std::vector<int> followers;
    for (bool isFound = true; isFound;) {
        isFound = false;
        for (int i = 0; i < static_cast<int>(rank->size()); ++i) {
            if ((*rank)[i] != INT_MAX ||
                std::any_of(users[i].begin(), users[i].end(), [&](int user) { return (*rank)[user] == INT_MAX; }))
                continue;
            (*rank)[i] = 0;
            // The 0 set above is a placeholder. It takes the formula out of those marked INT_MAX,
            // so that its inputs may qualify next.
            followers.push_back(i);
            isFound = true;
        }
    }
    // Reverses the order of discovery, so that inputs rank before their users. In the example with
    // firstRank 0, d at index 0 gets 2 and c at index 1 gets 1.
    for (size_t i = 0; i < followers.size(); ++i)
        (*rank)[followers[i]] = firstRank + static_cast<int>(followers.size() - i);
}

}  // namespace

// Counts for each formula the inputs that have formulas themselves, and ranks it once that count
// is zero. With a plain, b = a + 1 and c = 2 * b, b starts at zero and gets rank 0; this lowers c
// from 1 to 0, and c gets rank 1. The plain a keeps -1.
const FamilyParams::FormulaOrder& FamilyParams::getFormulaOrder() const {
    if (m_formulaOrder)
        return *m_formulaOrder;
    auto order = std::make_shared<FormulaOrder>();
    const int num = m_params.size();
    order->m_users.resize(num);
    order->m_rank.assign(num, -1);
    std::vector<int> numOpenInputs(num, 0);
    for (int i = 0; i < num; ++i) {
        if (!m_params[i].m_formula.get())
            continue;
        // Stays INT_MAX unless a rank is assigned below, which is how formulas in a cycle are
        // recognized later.
        order->m_rank[i] = INT_MAX;
        kvo::Set<ElementId> inputs;
        m_params[i].m_formula->collectParams(&inputs);
        for (ElementId id : inputs) {
            const int input = findIndex(id);
            if (input < 0)
                continue;
            // Users are recorded for plain inputs too, because an update can start from any
            // parameter. Such inputs don't count as open, since their values are there from the
            // beginning.
            order->m_users[input].push_back(i);
            if (m_params[input].m_formula.get())
                ++numOpenInputs[i];
        }
    }
    std::vector<int> ready;
    // Runs backwards because ready is emptied from its end, so the lowest position is taken first.
    for (int i = num - 1; i >= 0; --i)
        if (order->m_rank[i] == INT_MAX && numOpenInputs[i] == 0)
            ready.push_back(i);
    int rank = 0;
    for (; !ready.empty(); ++rank) {
        const int next = ready.back();
        ready.pop_back();
        order->m_rank[next] = rank;
        for (int user : order->m_users[next])
            if (--numOpenInputs[user] == 0)
                ready.push_back(user);
    }
    rankFollowersOfCycles(order->m_users, rank, &order->m_rank);
    m_formulaOrder = order;
    return *m_formulaOrder;
}

Err FamilyParams::updateParamsForFormulas(const ADocument* doc, ElementId changed, ElementId familyId,
                                          StdMessage* message) {
    // An empty id recomputes all formulas, another id just those that depend on it. An error
    // doesn't stop the work: the parameter keeps its old value, later formulas use that value, and
    // the first error is returned.
    const FormulaOrder& order = getFormulaOrder();
    const bool isAll = changed == ElementId();
    const int changedIndex = isAll ? -1 : findIndex(changed);
    if (!isAll && changedIndex < 0)
        return Err_NotFound;

    std::vector<int> concerned;
    if (isAll) {
        for (int i = 0; i < m_params.size(); ++i)
            if (order.m_rank[i] >= 0)
                concerned.push_back(i);
    } else {
        std::vector<int> open{changedIndex};
        kvo::Set<int> seen;
        while (!open.empty()) {
            const int next = open.back();
            open.pop_back();
            // Leaving out the changed parameter keeps its written value from being overwritten
            // when a cycle leads back to it.
            for (int user : order.m_users[next])
                if (user != changedIndex && seen.insert(user).second)
                    open.push_back(user);
        }
        concerned.assign(seen.begin(), seen.end());
    }
    // Inputs have lower ranks than their users, so they are computed first. Formulas with INT_MAX
    // come last, and the position settles ties, which makes the first reported error repeatable.
    std::sort(concerned.begin(), concerned.end(),
              [&](int a, int b) { return std::make_pair(order.m_rank[a], a) < std::make_pair(order.m_rank[b], b); });

    Err firstError = Err_Success;
    const SetValues values(*this, doc, familyId);
    auto report = [&](Err err, int index) {
        if (firstError != Err_Success)
            return;
        firstError = err;
        setNoValueMessage(message, err, getParamName(doc, m_params[index].m_id));
    };
    auto evaluate = [&](int index, ParamStorage* value) {
        ParamStorage result;
        // A formula without a usable rank has no valid place in the order, so it fails without
        // being evaluated.
        if (order.m_rank[index] == INT_MAX)
            return Err_Failure;
        if (Err err = m_params[index].m_formula->evaluate(values, &result); err != Err_Success)
            return err;
        return convertTo(m_params[index].m_value.getStorageType(), result, value) ? Err_Success : Err_Failure;
    };

    // A written value stays even if it contradicts the parameter's own formula, and so do the values computed from it.
    if (!isAll && m_params[changedIndex].m_formula.get()) {
        ParamStorage own;
        // This can run before the loop: outside a cycle, no input of this formula depends on the
        // changed parameter.
        const Err err = evaluate(changedIndex, &own);
        if (err != Err_Success) {
            report(err, changedIndex);
        } else if (own != m_params[changedIndex].m_value) {
            // With a = 2 * b, b = 3 and a written as 7, the formula gives 6. The caller gets an
            // error, but a stays 7 and its users are computed from 7.
            firstError = Err_Failure;
            setMessage(message, "IDS_FORMULA_CONTRADICTS", 60208, getParamName(doc, changed));
        }
    }
    for (int index : concerned) {
        ParamStorage value;
        const Err err = evaluate(index, &value);
        if (err == Err_Success)
            m_params[index].m_value = value;
        else
            report(err, index);
    }
    return firstError;
}

void FamilyParams::upgradeExpressions(ADocument* doc, const ExpressionUpgrader& upgrader) {
    for (int i = 0; i < m_params.size(); ++i) {
        FamilyParam& param = m_params[i];
        if (!param.m_formula.get())
            continue;
        // An empty result from the upgrader leaves the formula as it is.
        if (Owner<Expression> upgraded = upgrader.upgrade(doc, getParamDef(doc, param.m_id), *param.m_formula))
            param.m_formula = SharedConst<Expression>(upgraded.release());
    }
    formulasChanged();
}

// ---- A whole family --------------------------------------------------------------------------------------------

void FamilyParamsUtil::getRelatedParameters(const FamilyBase* family, const kvo::Set<ElementId>& params,
                                            kvo::Set<ElementId>* related) {
    // Adds to what the caller already has in the result. The given parameters are put in here
    // because findInputs() leaves out its start.
    related->insert(params.begin(), params.end());
    if (family)
        related->merge(findInputs(*family->getDefaultParams(), {params.begin(), params.end()}));
}
