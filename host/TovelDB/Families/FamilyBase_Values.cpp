// Changes a family's values, formulas and shape together: each call updates all of them or nothing. Values written in
// other ways are detected by a checksum and applied to the content at the next commit.
#define A_SOURCE "Family\\FamilyBase"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ValueRefusal.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Transaction.h"

Err FamilyBase::setValue(ElementId paramId, const ParamStorage& value, StdMessage* message) {
    return setValues({{paramId, value}}, message);
}

Err FamilyBase::setValues(const kvo::Map<ElementId, ParamStorage>& values, StdMessage* message) {
    return changeWithContent([&](StdMessage* reason) { return writeValues(values, reason); }, message);
}

Err FamilyBase::setCurrentType(int index, StdMessage* message) {
    if (index < 0 || index >= m_oTypeTable->size())
        return Err_InvalidInput;
    return changeWithContent(
        [&](StdMessage*) {
            getFamilyTypeTableForWrite()->setIndex(index);
            takeNewCurrentRow();
            return Err_Success;
        },
        message);
}

Err FamilyBase::addType(const AString& name, StdMessage* message) {
    const bool isUsable = NamingHelper::isUsable(name);
    if (!isUsable || m_oTypeTable->exists(name)) {
        if (message)
            *message = isUsable ? StdMessage(ResourceId("IDS_TYPE_NAME_TAKEN", 60216), name)
                                : StdMessage(ResourceId("IDS_NAME_EMPTY", 60214));
        return isUsable ? Err_AlreadyPresent : Err_InvalidInput;
    }
    const EarlierCalls::Whole call(getDocument());  // earlier calls may change the values that it copies
    getFamilyTypeTableForWrite()->appendOne({name, *getDefaultParamsForWrite()}, FamilyTypeTable::MakeCurrent);
    return Err_Success;
}

Err FamilyBase::removeType(int index, StdMessage* message) {
    if (index < 0 || index >= m_oTypeTable->size())
        return Err_InvalidInput;
    return changeWithContent(
        [&](StdMessage*) {
            getFamilyTypeTableForWrite()->remove(index);
            takeNewCurrentRow();
            return Err_Success;
        },
        message);
}

// Measures new or changed outlines from the planes around them, before these move.
static void measureChangedSketches(FamilyBase* family) {
    family->autodimFamSketches(false, nullptr, true, false, false, nullptr);
}

// If a step fails, the inner transaction rolls everything back, including the failures posted. Failures that the user
// can still resolve are left to the outer transaction.
Err FamilyBase::changeWithContent(const std::function<Err(StdMessage*)>& write, StdMessage* message) {
    ADocument* doc = getDocument();
    const EarlierCalls::Whole call(doc);
    StdMessage unused;
    StdMessage* reason = message ? message : &unused;
    const int lastFailure = doc->getFailures()->getLastKey();
    Transaction change({A_SOURCE, __LINE__}, doc, AString());
    measureChangedSketches(this);
    takeNewCurrentRow();
    Err result = write(reason);
    if (result == Err_Success && isContentOutdated())
        result = applyDefaultParams();
    if (const FailureMessage* failure = doc->getFailures()->findFinalError(lastFailure)) {
        *reason = failure->getDescription();
        result = result == Err_Success ? Err_Failure : result;
    }
    if (result == Err_Success) {
        // The value is set, but the shape doesn't follow it; report that to the caller.
        if (const FailureMessage* warning = doc->getFailures()->findFirst(lastFailure))
            *reason = warning->getDescription();
        return change.commit();
    }
    change.rollBack();
    return result;
}

namespace {

// A parameter without a definition is preserved: its value can be read but not changed.
Err checkValue(const ADocument* doc, const FamilyParams& params, ElementId paramId, const ParamStorage& value,
               StdMessage* message) {
    if (!params.lookup(paramId)) {
        *message = StdMessage(ResourceId("IDS_PARAM_NOT_IN_FAMILY", 60211), AString::format("%d", paramId.getInt()));
        return Err_NotFound;
    }
    const ParamDef* definition = getParamDef(doc, paramId);
    if (!definition) {
        *message = StdMessage(ResourceId("IDS_PARAM_NO_DEFINITION", 60212), AString::format("%d", paramId.getInt()));
        return Err_InvalidInput;
    }
    if (params.isReportingParam(paramId)) {
        *message = StdMessage(ResourceId("IDS_PARAM_REPORTING", 60213), definition->getName());
        return Err_InvalidInput;
    }
    if (!definition->isValidValue(doc, value)) {
        *message = describeRefusal(doc, *definition, value);
        return Err_InvalidInput;
    }
    return Err_Success;
}

}  // namespace

Err FamilyBase::writeValues(const kvo::Map<ElementId, ParamStorage>& values, StdMessage* message) {
    const ADocument* doc = getDocument();
    FamilyParams params = *m_oDefaultParams;
    for (const auto& [id, value] : values) {
        if (const Err err = checkValue(doc, params, id, value, message); err != Err_Success)
            return err;
        params.setParam(id, value);
    }
    for (const auto& [id, value] : values)
        if (const Err err = params.updateParamsForFormulas(doc, id, getId(), message); err != Err_Success)
            return err;
    for (const auto& [id, value] : values) {
        ParamStorage computed;
        if (params.getParam(doc, id, &computed) != Err_Success || computed != value) {
            *message = StdMessage(ResourceId("IDS_FORMULA_CONTRADICTS", 60208), getParamDef(doc, id)->getName());
            return Err_Failure;
        }
    }
    for (const auto& [id, value] : values)
        recalcLumarinParams(doc, &params, getLightSourceDefBits(), id);
    getDefaultParamsForWrite()->assign(params);
    if (FamilyTypeTable& types = *getFamilyTypeTableForWrite(); types.getIndex() >= 0)
        types[types.getIndex()].m_params.assign(params);
    markAtomTouched(AtomType::FamilyParamsChanged);
    return Err_Success;
}

// ---- The current row -----------------------------------------------------------------------------------------------

namespace {

// Everything but the values is the same for all types.
void followDefaults(const ADocument* doc, const FamilyParams& defaults, FamilyParams* row) {
    if (row->areParamsSimilar(defaults))
        return;
    FamilyParams params = defaults;
    params.setOrAddParams(doc, *row);
    params.assignGeomRefHandles(*row);
    row->assign(params);
}

}  // namespace

// If a formula has no result, the row keeps its value and a warning is posted.
void FamilyBase::takeNewCurrentRow() {
    if (!m_oTypeTable->isCurrentNew())
        return;
    preTouch();
    m_oTypeTable->currentTaken();
    const int current = m_oTypeTable->getIndex();
    const FamilyTypePair& row = (*getFamilyTypeTable())[current];
    FamilyParams params = row.m_params;
    followDefaults(getDocument(), *m_oDefaultParams, &params);
    StdMessage reason;
    if (params.updateParamsForFormulas(getDocument(), ElementId(), getId(), &reason) != Err_Success) {
        Owner<FailureMessage> warning(new FailureMessage(FamilyFailures::TypeFormulaWithoutResult));
        warning->setMessageStrings(row.m_name, reason.getText());
        warning->setRefsToShow(getId());
        getDocument()->postFailure(std::move(warning));
    }
    for (const ElementId id : m_oDefaultParams->listFamParams(true, true))
        if (ParamStorage value; params.getParam_(id, &value) == Err_Success)
            m_oDefaultParams->setParam(id, value);
    m_oDefaultParams->assignGeomRefHandles(params);
    if (params.compare(getDocument(), row.m_params) != 0)
        (*m_oTypeTable)[current].m_params.assign(params);
    markAtomTouched(AtomType::FamilyParamsChanged);
}

// ---- Content that is out of date -------------------------------------------------------------------------------

bool FamilyBase::isContentOutdated() const { return m_shownValues != m_oDefaultParams->computeChecksum(); }

void FamilyBase::setContentOutdated(bool isBehind) {
    store(&FamilyBase::m_shownValues, isBehind ? 0 : m_oDefaultParams->computeChecksum());
}

// Skips loaded families: their content is in other documents and is shaped separately for each type. Failures are
// posted; once resolved, the next round of the commit tries again.
void FamilyBase::updateContent() {
    if (isFamilyUserInaccessible(getId(), getDocument()))
        return;
    measureChangedSketches(this);
    takeNewCurrentRow();
    if (!isContentOutdated())
        return;
    FamilyTypeTable& types = *getFamilyTypeTableForWrite();
    for (int row = 0; row < types.size(); ++row) {
        if (row == types.getIndex())
            types[row].m_params.assign(*m_oDefaultParams);
        else if (!(*getFamilyTypeTable())[row].m_params.areParamsSimilar(*m_oDefaultParams))
            followDefaults(getDocument(), *m_oDefaultParams, &types[row].m_params);
    }
    recalcFormulas(nullptr, nullptr, true);
    if (applyDefaultParams() == Err_Success)
        setContentOutdated(false);
}
