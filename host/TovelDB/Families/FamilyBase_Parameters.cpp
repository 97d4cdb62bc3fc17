// A family's parameters exist in its defaults and in every row of its type table. The operations here keep them
// consistent. The defaults are also the values of the current row.
#define A_SOURCE "Family\\FamilyBase"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/LostFormulas.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyParamsOrderCell.h"
#include "TovelDB/Parameters/FamilySizeTableManager.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ValueRefusal.h"

#include <algorithm>

// Writing the defaults also writes the current row.
FamilyParams* FamilyBase::getDefaultParamsForWrite() {
    preTouch();
    // takeNewCurrentRow copies a newly chosen row of the type table into the defaults and returns
    // at once if there is none. It runs before the pointer is handed out, because a later take
    // would overwrite what the caller writes.
    takeNewCurrentRow();
    return m_oDefaultParams.get();
}

FamilyTypeTable* FamilyBase::getFamilyTypeTableForWrite() {
    preTouch();
    return m_oTypeTable.get();
}

namespace {

// Names must be unique, because formulas and users refer to parameters by name.
Err checkName(const ADocument* doc, const FamilyParams& params, const AString& name, ElementId itsParam,
              StdMessage* message) {
    ElementId other;
    const bool isUsable = NamingHelper::isUsable(name);
    // A parameter may keep its own name: renaming parameter 12 from Width to Width succeeds, while
    // renaming parameter 13 to Width gives Err_AlreadyPresent. createParam passes an empty id as
    // itsParam, so there each match counts as taken.
    if (isUsable && (!params.lookup(doc, name, &other) || other == itsParam))
        return Err_Success;
    if (message)
        *message = isUsable ? StdMessage(ResourceId("IDS_PARAM_NAME_TAKEN", 60215), name)
                            : StdMessage(ResourceId("IDS_NAME_EMPTY", 60214));
    return isUsable ? Err_AlreadyPresent : Err_InvalidInput;
}

}  // namespace

// Returns the id of the new parameter, or ElementId() if the definition is null, the name or value
// is refused, or addUserParam fails. The name and value are checked before the element is made, so
// a refusal there leaves nothing to undo.
ElementId FamilyBase::createParam(Owner<ParamDef> definition, const ParamStorage& value, StdMessage* message) {
    const EarlierCalls::Whole call;
    ADocument* doc = getDocument();
    if (!definition || checkName(doc, *m_oDefaultParams, definition->getName(), ElementId(), message) != Err_Success)
        return ElementId();
    if (!definition->isValidValue(doc, value)) {
        if (message)
            *message = describeRefusal(doc, *definition, value);
        return ElementId();
    }
    auto* element = new ParamElemFamily(doc, getId(), false);
    const ElementId id = doc->addElement(element);
    element->acquireParamDef(std::move(definition));
    if (addUserParam(id, value) == Err_Success)
        return id;
    // The element is already in the document, so without this it would stay behind as a parameter
    // that the family didn't accept.
    doc->deleteElementAndChildren(id);
    return ElementId();
}

Err FamilyBase::renameParam(ElementId paramId, const AString& name, StdMessage* message) {
    auto* element = getDocument()->getElementAs<ParamElem>(paramId);
    if (!element || !element->getParamDef() || !m_oDefaultParams->lookup(paramId))
        return Err_NotFound;
    if (const Err err = checkName(getDocument(), *m_oDefaultParams, name, paramId, message); err != Err_Success)
        return err;
    element->getParamDefForWrite()->setName_(name);
    element->markAtomTouched(AtomType::ElemName);
    markAtomTouched(AtomType::FamilyParamsChanged);
    return Err_Success;
}

// Can be called again for a parameter that the family already has: the defaults and the rows that
// contain it keep their values, and only rows lacking it get the given value.
Err FamilyBase::addUserParam(ElementId paramId, const ParamStorage& value, bool) {
    const ADocument* doc = getDocument();
    const ParamDef* definition = getParamDef(doc, paramId);
    if (definition && definition->getName().isEmpty())
        return Err_InvalidInput;
    // isContentOutdated compares a stored checksum with that of the defaults, which a new
    // parameter may change, so the state is read first. At the end, false stores the checksum of
    // the extended defaults, and true stores 0, which keeps an earlier change pending.
    const bool wasBehind = isContentOutdated();
    bool isAdded = false;
    auto add = [&](FamilyParams& params) {
        if (params.lookup(paramId))
            return Err_Success;
        isAdded = true;
        return params.addParam(doc, paramId, value, enIgnoreDuplicateNamesWarning::Warn);
    };
    preTouch();
    // The defaults contain every name used in a row, so only they can refuse.
    if (Err err = add(*m_oDefaultParams); err != Err_Success)
        return err;
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        if (Err err = add((*m_oTypeTable)[i].m_params); err != Err_Success)
            A_WARN("A row of the type table refuses a parameter that the defaults accepted");
    if (isAdded)
        markAtomTouched(AtomType::FamilyParamAdded);
    // Comes before setContentOutdated so that the checksum stored there covers the defaults as
    // this call leaves them.
    if (isAdded && isStretchParam(paramId))
        setInstanceParam(paramId, true);  // the length depends on each component's line
    setContentOutdated(wasBehind);        // nothing depends on a new parameter yet
    return Err_Success;
}

// Notifies the members as if the parameter had been deleted, so that they drop their references to it.
Err FamilyBase::removeUserParam(ElementId paramId) {
    ADocument* doc = getDocument();
    const bool wasBehind = isContentOutdated();
    const kvo::Set<ElementId> removed{paramId};
    warnAboutLostFormulas(*this, kvo::IsMemberOf(removed));
    preTouch();
    // The defaults decide: if they refuse, the call ends before a row or member has been changed.
    if (const Err err = m_oDefaultParams->deleteParam(paramId, false); err != Err_Success)
        return err;
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        (*m_oTypeTable)[i].m_params.deleteParam(paramId, false);
    UpdateForDeletionArgs args;
    for (ElementId id : m_contents.getIds())
        if (Element* member = doc->getElement(id))
            member->updateForDeletion(&args, kvo::IsMemberOf(removed), doc);
    setContentOutdated(wasBehind);
    markAtomTouched(AtomType::FamilyParamsChanged);
    return Err_Success;
}

// A parameter without a definition is preserved: its value can be read but not changed.
static const ParamDef* findDefinition(const FamilyBase& family, ElementId paramId) {
    const ParamDef* definition = getParamDef(family.getDocument(), paramId);
    // Null has two meanings: the family lacks the parameter, or has it without a definition. Only
    // the second gives a warning, and setExpression looks the id up again to choose between
    // Err_NotFound and Err_InvalidInput.
    if (!definition && family.getDefaultParams()->lookup(paramId))
        A_WARN(AString::format("Parameter %d has no definition and can't be changed", paramId.getInt()));
    return definition;
}

// The formula of a type parameter can't use instance parameters.
static bool canFollow(const ADocument* doc, const FamilyParams& params, ElementId paramId, const Expression* formula,
                      StdMessage* message) {
    // Stays empty for an instance parameter or a null formula, so both pass. If Length is an
    // instance parameter, the type parameter Area can't have the formula Length * 2, but an
    // instance parameter Area can.
    kvo::Set<ElementId> inputs;
    if (formula && !params.isInstanceParam(paramId))
        formula->collectParams(&inputs);
    for (ElementId id : inputs) {
        const ParamDef *definition = getParamDef(doc, paramId), *input = getParamDef(doc, id);
        if (!params.isInstanceParam(id) || !definition || !input)
            continue;
        if (message)
            *message =
                StdMessage(ResourceId("IDS_FORMULA_OF_INSTANCE", 60219), definition->getName(), input->getName());
        return false;
    }
    return true;
}

// Changing one parameter can break its own formula or those of others: turning Length into an
// instance parameter breaks a type parameter computed from it, and turning Area into a type
// parameter fails if its formula uses Length. All formulas are therefore checked on a copy, and
// the defaults are written only if every one passes.
Err FamilyBase::setInstanceParam(ElementId paramId, bool isOfInstance, StdMessage* message) {
    FamilyParams trial = *m_oDefaultParams;
    if (const Err err = trial.setInstanceParam(paramId, isOfInstance); err != Err_Success)
        return err;
    for (int i = 0; i < trial.getNumNamedParams(); ++i)
        if (const ElementId id = trial.getNamedParam(i);
            !canFollow(getDocument(), trial, id, trial.getExpression(id), message))
            return Err_InvalidInput;
    return getDefaultParamsForWrite()->setInstanceParam(paramId, isOfInstance);
}

// A null expression removes the formula. The checks work on a copy of the defaults, so the family
// keeps its formulas if one of them fails; after that the formula goes into the defaults and each
// row.
Err FamilyBase::setExpression(ElementId paramId, const Expression* expression, StdMessage* message) {
    const ADocument* doc = getDocument();
    const ParamDef* definition = findDefinition(*this, paramId);
    if (!definition)
        return m_oDefaultParams->lookup(paramId) ? Err_InvalidInput : Err_NotFound;
    if (!canFollow(doc, *m_oDefaultParams, paramId, expression, message))
        return Err_InvalidInput;
    FamilyParams trial = *m_oDefaultParams;
    if (Err err = trial.setExpression(paramId, expression, doc, message); err != Err_Success)
        return err;
    StdMessage reason;
    // The formula is evaluated only once its lookups have passed, and checkFormulaHasValue then
    // fills in the reason itself. Err_LookupTableFailed refuses the formula if it comes from
    // checkLookups, but is turned into success if it comes from the evaluation.
    Err err = expression ? FamilySizeTableManager::checkLookups(*this, *expression) : Err_Success;
    if (err == Err_LookupTableFailed)
        reason = StdMessage(ResourceId("IDS_FORMULA_NO_TABLE", 60207), definition->getName());
    else if (err == Err_NotFound)
        reason = StdMessage(ResourceId("IDS_FORMULA_NO_COLUMN", 60242), definition->getName());
    else if (err != Err_Success)
        reason = StdMessage(ResourceId("IDS_FORMULA_INCONSISTENT_UNITS", 60202));
    else if (err = trial.checkFormulaHasValue(doc, paramId, getId(), &reason); err == Err_LookupTableFailed)
        err = Err_Success;  // the table may be added later if a text parameter names it
    if (err != Err_Success) {
        if (message)
            *message = reason;
        return err;
    }
    preTouch();
    // The result needs no check, because a copy of the same defaults has just accepted this
    // formula.
    m_oDefaultParams->setExpression(paramId, expression, doc);
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        if ((*m_oTypeTable)[i].m_params.setExpression(paramId, expression, doc) != Err_Success)
            A_WARN("A row of the type table refuses a formula that the defaults accepted");
    // Every row has its own inputs, so the formula is evaluated in all of them as well as in the
    // defaults. A row in which it has no result doesn't make the call fail.
    recalcFormulas(nullptr, nullptr, true);
    markAtomTouched(AtomType::FamilyParamsChanged);
    return Err_Success;
}

Err FamilyBase::setFormula(ElementId paramId, const AString& text, StdMessage* message) {
    EarlierCalls::settleMoves(getDocument());
    const ParamDef* definition = findDefinition(*this, paramId);
    FormulaUnits units;
    if (!definition || !m_oDefaultParams->lookup(paramId))
        return Err_NotFound;
    // Comes before the units are asked for, so a formula can be removed even if the definition has
    // no formula units.
    if (text.isEmpty())
        return setExpression(paramId, nullptr, message);
    Owner<Expression> formula;
    const FamilyFormulaParseHelper names(getDocument(), *m_oDefaultParams);
    if (!definition->getFormulaUnits(&units) ||
        !parseExpression(names, getAUnits(getDocument()), text, units, &formula, message))
        return Err_CannotParse;
    return setExpression(paramId, formula.get(), message);
}

static bool hasFormulas(const FamilyParams& params) {
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (params[i].m_formula)
            return true;
    return false;
}

// Updates the defaults and, with allRows, each row that has formulas. It goes on after a failure
// but reports the first one: if the defaults succeed and rows 2 and 4 fail, it returns the error
// of row 2, sets failedRow to 2 and still updates row 4. failedRow is -1 if nothing fails or if
// the defaults do.
Err FamilyBase::recalcFormulas(int* failedRow, StdMessage* message, bool allRows) {
    const ADocument* doc = getDocument();
    preTouch();
    Err firstError = m_oDefaultParams->updateParamsForFormulas(doc, ElementId(), getId(), message);
    if (failedRow)
        *failedRow = -1;
    for (int i = 0; allRows && i < m_oTypeTable->size(); ++i) {
        if (!hasFormulas((*getFamilyTypeTable())[i].m_params))
            continue;
        // Once an error is known, later rows get a null message so that they can't replace its
        // text.
        const bool isFirst = firstError == Err_Success;
        const Err err =
            (*m_oTypeTable)[i].m_params.updateParamsForFormulas(doc, ElementId(), getId(), isFirst ? message : nullptr);
        if (!isFirst || err == Err_Success)
            continue;
        firstError = err;
        if (failedRow)
            *failedRow = i;
    }
    return firstError;
}

bool FamilyBase::isReportingParam(ElementId paramId) const { return m_oDefaultParams->isReportingParam(paramId); }

bool FamilyBase::isParamIdTrivial(ElementId paramId) const {
    return m_trivialParamIds.find(paramId) != m_trivialParamIds.end();
}

void FamilyBase::setTrivialParamIds(const kvo::Set<ElementId>& ids) { store(&FamilyBase::m_trivialParamIds, ids); }

void FamilyBase::clearFamGeomRefHandles() {
    // The rows have to be cleared along with the defaults, because takeNewCurrentRow copies the
    // handles of a row back into the defaults.
    preTouch();
    m_oDefaultParams->clearGeomRefHandles();
    for (int i = 0; i < m_oTypeTable->size(); ++i)
        (*m_oTypeTable)[i].m_params.clearGeomRefHandles();
}

// ---- Stretching ------------------------------------------------------------------------------------------------

bool FamilyBase::isStretchParam(ElementId paramId) const { return paramId == FAMILY_LINE_LENGTH_PARAM; }

// If formulas, bindings or counts use the length, the content can't simply be stretched.
bool FamilyBase::isLineLengthUsed() const {
    if (m_oDefaultParams->isUsedInFormulas(FAMILY_LINE_LENGTH_PARAM))
        return true;
    // Formulas have been ruled out above for both kinds of family. With a family document the
    // stored flag answers for the other uses; without one they are counted at each call.
    if (m_oFamilyDocument)
        return m_isLineLengthUsed;  // determined when the family was loaded
    return PEP::countFamParamUses(this, FAMILY_LINE_LENGTH_PARAM, ElementId(), nullptr) > 0;
}

// Nothing can be measured in a stretched type, so reporting parameters rule it out, too.
bool FamilyBase::famMayBeStretchable() const {
    return (isCrvDriven() || isCurveBased()) && !m_oDefaultParams->existReportingParam() && !isLineLengthUsed();
}

// ---- Order -----------------------------------------------------------------------------------------------------

void FamilyBase::sortParams(Arr<ElementId>* ids) const {
    const FamilyParamsOrderCell* cell = FamilyParamsOrderCell::find(this);
    const Arr<ElementId> order = cell ? cell->getOrder() : m_oDefaultParams->listFamParams(true, true);
    kvo::Map<ElementId, int> positions;
    for (int i = 0; i < order.size(); ++i)
        positions.emplace(order[i], i);
    // Ids missing from the order get the position order.size(), which puts them after all known
    // ones, and the stable sort keeps them as they came. With the order 7, 3, 9, the ids 5, 9, 7,
    // 4 become 7, 9, 5, 4.
    auto position = [&](ElementId id) {
        auto it = positions.find(id);
        return it == positions.end() ? order.size() : it->second;
    };
    std::stable_sort(ids->begin(), ids->end(), [&](ElementId a, ElementId b) { return position(a) < position(b); });
}

// The dimensions of a section are built-in parameters; they are listed before the family's own.
void FamilyBase::applyStructuralSectionParamsOrder() {
    FamilyParamsOrderCell* cell = FamilyParamsOrderCell::create(this);
    Arr<ElementId> order = cell->getOrder().size() > 0 ? cell->getOrder() : m_oDefaultParams->listFamParams(true, true);
    // Built-in ids are negative. The partition is stable, so both groups keep their order: 12, -5,
    // 30, -8 becomes -5, -8, 12, 30.
    std::stable_partition(order.begin(), order.end(), [](ElementId id) { return id.getInt() < 0; });
    cell->setupParamsOrder(this, order);
}

// ---- Direct manipulation ---------------------------------------------------------------------------------------

bool FamilyBase::isParamLockedForDirectManipulation(ElementId paramId) const {
    return m_paramsLockedForDM.find(paramId) != m_paramsLockedForDM.end();
}

void FamilyBase::setParamLockedForDirectManipulation(ElementId paramId, bool locked) {
    if (isParamLockedForDirectManipulation(paramId) == locked)
        return;
    preTouch();
    if (locked)
        m_paramsLockedForDM.insert(paramId);
    else
        m_paramsLockedForDM.erase(paramId);
}

// Moves the lock from one parameter to another. If oldId isn't locked, newId keeps its state.
// Unlocking comes before locking, so the lock survives if both ids are the same.
void FamilyBase::replaceParamForDMLock(ElementId oldId, ElementId newId) {
    if (!isParamLockedForDirectManipulation(oldId))
        return;
    setParamLockedForDirectManipulation(oldId, false);
    setParamLockedForDirectManipulation(newId, true);
}

// The set holds the exceptions: an element that isn't in it counts as driving. Inserting or
// erasing twice has no further effect, so the setter needn't look at the present state.
bool FamilyBase::isElemDrivingParametersSuspended(ElementId elementId) const {
    return m_elemsNotDriving.find(elementId) != m_elemsNotDriving.end();
}

void FamilyBase::setElemDrivingParametersSuspended(ElementId elementId, bool suspended) {
    if (suspended)
        m_elemsNotDriving.insert(elementId);
    else
        m_elemsNotDriving.erase(elementId);
}
