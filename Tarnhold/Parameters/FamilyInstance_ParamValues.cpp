// What values the parameters of a component have, which can be changed, and what a change does. All these questions go
// to the same sources in the same order; what the component works out by itself is in rows (InstanceParam.h).
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Family/Family.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/FamInstValueSteps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/InstanceParam.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PartsOfWholes.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

namespace {

using Value = InstanceParam::Value;

const RegisterFailureDefinition kGrouped =
    defineFailure(FamilyFailures::CantEditWhileGrouped, FailureSeverity::Error, {"String_Family_CantEditWhileGrouped"});

// The parts of a component take their values and their places from it; what is noted on them is their own.
bool isSetBySuperInstance(const FamilyInstance& part, ElementId id) {
    const Family* family = part.getFamInstFamily();
    if (family && family->getDefaultParams()->lookup(id))
        return true;
    const ParamDef* definition = id.getInt() < 0 ? getParamDef(part.getDocument(), id) : nullptr;
    return definition && definition->getStorageType() != StorageTypeEnum::STU_STRING;
}

// The next change of another group would take it back.
bool isKeptByGroup(const FamilyInstance& instance, ElementId id) {
    if (isOneOf(id, {SCHEDULE_BASE_LEVEL_PARAM, SCHEDULE_TOP_LEVEL_PARAM}) && instance.isElementGroupMember())
        return true;
    const InstanceParam* param = InstanceParam::find(id);
    return param && param->repeated == InstanceParam::Repeated::TellsPlace && !instance.isInAFamily() &&
           !instance.getDocument()->getRegenStepRepository()->isRegenerating() && isHeldByGroup(instance);
}

// A message says why.
bool isRefused(const FamilyInstance& instance, ElementId id) {
    if (instance.getSuperInstanceId().isValid() && isSetBySuperInstance(instance, id) && isRefusedAsGiven(instance))
        return true;
    if (!isKeptByGroup(instance, id))
        return false;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CantEditWhileGrouped));
    message->setRefsToShow(instance.getId());
    instance.getDocument()->postFailure(std::move(message));
    return true;
}

// What the family defines. Its formulas see the new value first.
Err writeFamilyParam(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    Err err = Err_InvalidInput;
    if (value.isString())
        err = setInputInstanceParam(instance, id, value.asString());
    else if (value.isInteger())
        err = setInputInstanceParam(instance, id, value.asInteger());
    else if (value.isDouble())
        err = setInputInstanceParam(instance, id, value.asDouble());
    else if (value.isElementId())
        err = setInputInstanceParam(instance, id, value.asElementId());
    return err == Err_NotApplicable ? Err_NotFound : err;
}

TrueFalseMaybe canChangeFamilyParam(const FamilyInstance& instance, ElementId id) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (family && family->isReportingParam(id))
        return TrueFalseMaybe::False;
    if (!family || !type->getParams().isInstanceParam(id))
        return TrueFalseMaybe::Maybe;
    return type->getParams().getExpression(id) ? TrueFalseMaybe::False : TrueFalseMaybe::True;
}

}  // namespace

Owner<ParameterValue> FamilyInstance::getParameterValueImpl(ElementId id) const {
    if (m_oFamInstSpec) {
        Value value = m_oFamInstSpec->getParameterValue(id);
        const Err err = getErrFromParameterValue(value);
        if (!err || err == Err_NotApplicable)
            return value;
    }
    if (m_oFamInstUserData) {
        Value value = m_oFamInstUserData->getParameterValue(this, id);
        const Err err = getErrFromParameterValue(value);
        if (!err || err == Err_NotAvailableNow)
            return value;
    }
    if (const InstanceParam* param = InstanceParam::find(id))
        if (Value value = param->getValue(*this))
            return value;

    ParamStorage stored;
    const Err err = getInstanceParam(this, id, &stored);
    if (!err)
        return ParameterValue::create(stored);
    if (err != Err_NotApplicable)
        return InstanceParam::refuse(err);
    for (const FamilyRef* ref : m_refs) {
        Value value = ref ? ref->getParameterValue(this, id) : Value();
        if (getErrFromParameterValue(value) != Err_NotFound)
            return value;
    }
    Value value = InsertableInst::getParameterValueImpl(id);
    const PointElement* point =
        getErrFromParameterValue(value) ? AdaptiveInstParamUtils::getDrivingPoint(this) : nullptr;
    return point ? point->getParameterValue(id) : std::move(value);
}

Err FamilyInstance::setParameterValueImpl(ElementId id, const ParameterValue* value) {
    const ParamStorage asked = value->asStorage();
    if (isLengthTooLong(getDocument(), id, asked))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(getDocument());
    // A value that it has already leaves nothing to undo, unless the same change has asked for another one.
    ParamStorage current, underway;
    const bool isUnderway = !m_pInputInstParams->getParam_(id, &underway) && !(underway == asked);
    if (!isUnderway && getParamValue(this, id, &current) == Err_Success && current == asked)
        return Err_Success;
    for (int i = 0; i < m_refs.size(); ++i)
        if (FamilyRef* ref = m_refs[i])
            if (const Err err = ref->setParameterValue(this, id, value); err != Err_NotFound)
                return err;
    if (isRefused(*this, id))
        return Err_Failure;
    if (const InstanceParam* param = InstanceParam::find(id)) {
        const Err err = param->change(this, *value);
        if (err != Err_NotFound || param->onlyTells(*this))
            return err;
    }
    if (m_oFamInstUserData) {
        const FamInstUserData::Access access(this, m_oFamInstUserData);
        if (!m_oFamInstUserData->setParameterValue(this, id, value, access))
            return Err_Success;
    }
    if (m_oFamInstSpec)
        if (const Err err = m_oFamInstSpec->setParameterValue(id, value); err != Err_NotFound)
            return err;
    if (const Err err = writeFamilyParam(this, id, *value); err != Err_NotFound)
        return err;
    const Err err = InsertableInst::setParameterValueImpl(id, value);
    return err == Err_NotFound ? AdaptiveInstParamUtils::setValueOfPoint(this, id, value) : err;
}

bool FamilyInstance::isParameterModifiableImpl(ElementId id) const {
    for (const FamilyRef* ref : m_refs)
        if (const TrueFalseMaybe answer = ref ? ref->isParameterModifiable(this, id) : TrueFalseMaybe::Maybe;
            answer != TrueFalseMaybe::Maybe)
            return answer == TrueFalseMaybe::True;
    if (m_superInstanceId.isValid() && isSetBySuperInstance(*this, id))
        return false;
    const InstanceParam* param = InstanceParam::find(id);
    TrueFalseMaybe answer = param ? param->isChangeable(*this) : TrueFalseMaybe::Maybe;
    if (answer == TrueFalseMaybe::Maybe)
        answer = canChangeFamilyParam(*this, id);
    if (answer == TrueFalseMaybe::False || (m_oFamInstUserData && !m_oFamInstUserData->isParameterModifiable(this, id)))
        return false;
    if (answer == TrueFalseMaybe::True)
        return true;
    Arr<ElementId> ofPoint;
    const PointElement* point = AdaptiveInstParamUtils::getDrivingPoint(this);
    if (point)
        point->listPlacementParameters(&ofPoint);
    if (ofPoint.contains(id))
        return point->isParameterModifiable(id);
    // What another source works out can be changed where it can be read: the definition says if it is for show.
    return InsertableInst::isParameterModifiableImpl(id) || !getErrFromParameterValue(getParameterValue(id));
}

bool FamilyInstance::isValidParameterValueImpl(ElementId id, const ParameterValue* value,
                                               Owner<FailureMessage>* failure) const {
    constexpr int degrees = 15;
    if (id != STRUCTURAL_BEND_DIR_ANGLE)
        return InsertableInst::isValidParameterValueImpl(id, value, failure);
    const double full = AUnits::getUniversalUnits(degrees, 360.0);
    if (value->asDouble() + full > kVecTolerance && full - value->asDouble() > kVecTolerance)
        return true;
    if (failure) {
        const ADocument* doc = getDocument();
        failure->reset(new FailureMessage(GeneralFailures::EnterValueBetween));
        (*failure)->setMessageStrings(formatAngle(doc, -full), formatAngle(doc, full));
        (*failure)->setFailingElement(getId());
    }
    return false;
}
