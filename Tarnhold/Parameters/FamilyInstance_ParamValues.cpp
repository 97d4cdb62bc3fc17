// Reads and writes the parameters of components, and determines which of them can be changed. All of this uses one list
// of sources. Values that the component computes itself are defined in a table (InstanceParam.h).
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
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/HolesMayWait.h"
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

#include <optional>

namespace {

using Value = InstanceParam::Value;

// Defined during static initialization; isRefused posts its message under the same id.
const RegisterFailureDefinition kGrouped =
    defineFailure(FamilyFailures::CantEditWhileGrouped, FailureSeverity::Error, {"String_Family_CantEditWhileGrouped"});

// Parts get their values and position from their component, but can have their own notes.
bool isSetBySuperInstance(const FamilyInstance& part, ElementId id) {
    // What is among the family's default parameters is set by the component, texts included. The
    // storage type matters only for what the family does not list.
    const Family* family = part.getFamInstFamily();
    if (family && family->getDefaultParams()->lookup(id))
        return true;
    // Only negative ids get their definition looked up. A built-in number, say id -5 stored as a
    // double, is set by the component, while a built-in text stays with the part. A positive id
    // that the family does not list gives false.
    const ParamDef* definition = id.getInt() < 0 ? getParamDef(part.getDocument(), id) : nullptr;
    return definition && definition->getStorageType() != StorageTypeEnum::STU_STRING;
}

// The value would be overwritten by the next change to another group of the same type.
bool isKeptByGroup(const FamilyInstance& instance, ElementId id) {
    // The two schedule levels are refused for each member of a group, even during regeneration or
    // within a FreePlacementScope; the exceptions below do not apply to them.
    if (isOneOf(id, {SCHEDULE_BASE_LEVEL_PARAM, SCHEDULE_TOP_LEVEL_PARAM}) && instance.isElementGroupMember())
        return true;
    const InstanceParam* param = InstanceParam::find(id);
    // Holds only for rows that describe a position. Instances inside a family, a running
    // regeneration and an open FreePlacementScope are let through, and isHeldByGroup is asked
    // last, when the other tests have passed.
    return param && param->repeated == InstanceParam::Repeated::DescribesPosition && !instance.isInAFamily() &&
           !instance.getDocument()->getRegenStepRepository()->isRegenerating() && !FreePlacementScope::isOpen() &&
           isHeldByGroup(instance);
}

// Posts a failure if so.
bool isRefused(const FamilyInstance& instance, ElementId id) {
    // The order matters: refuseIfInherited is called only for a part whose parameter the component
    // sets. If it returns false, the part still has to pass the group test below.
    if (instance.getSuperInstanceId().isValid() && isSetBySuperInstance(instance, id) && refuseIfInherited(instance))
        return true;
    if (!isKeptByGroup(instance, id))
        return false;
    Owner<FailureMessage> message(new FailureMessage(FamilyFailures::CantEditWhileGrouped));
    message->setRefsToShow(instance.getId());
    instance.getDocument()->postFailure(std::move(message));
    return true;
}

// Writes a parameter defined by the family. Formulas use the new value first.
Err writeFamilyParam(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    // This error stays when the value is none of the four kinds below, so an unsupported kind is
    // reported as invalid input and not passed on to the base class.
    Err err = Err_InvalidInput;
    if (value.isString())
        err = setInputInstanceParam(instance, id, value.asString());
    else if (value.isInteger())
        err = setInputInstanceParam(instance, id, value.asInteger());
    else if (value.isDouble())
        err = setInputInstanceParam(instance, id, value.asDouble());
    else if (value.isElementId())
        err = setInputInstanceParam(instance, id, value.asElementId());
    // The writers treat Err_NotFound as "ask the next one". Without this translation, a parameter
    // that the family does not have would end the search with an error, and the base class would
    // never be asked.
    return err == Err_NotApplicable ? Err_NotFound : err;
}

// Reporting parameters are refused first, before it is asked whether the type lists them as
// instance parameters. Maybe covers an instance without type or family as well as an id that the
// family does not define per instance.
TrueFalseMaybe canChangeFamilyParam(const FamilyInstance& instance, ElementId id) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (family && family->isReportingParam(id))
        return TrueFalseMaybe::False;
    if (!family || !type->getParams().isInstanceParam(id))
        return TrueFalseMaybe::Maybe;
    // A value that follows from a formula cannot be set by hand.
    return type->getParams().getExpression(id) ? TrueFalseMaybe::False : TrueFalseMaybe::True;
}

// ---- Source: the component's points, or the panel's tile

Value readOfPoints(const FamilyInstance& instance, ElementId id) {
    // The references are asked by index, and empty ones are skipped. An error other than
    // Err_NotFound counts as an answer too, so a reference that knows the parameter but cannot
    // give it still keeps the later references from being asked.
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (const FamilyRef* ref = instance.getFamilyRef(i))
            if (Value value = ref->getParameterValue(&instance, id); getErrFromParameterValue(value) != Err_NotFound)
                return value;
    return Value();
}
// The first reference that does not say Err_NotFound takes the value, whether its write succeeds
// or fails; the value is not written to a second one.
std::optional<Err> writeOfPoints(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    for (int i = 0; i < instance->getNumRefs(); ++i)
        if (FamilyRef* ref = instance->getFamilyRef(i))
            if (const Err err = ref->setParameterValue(instance, id, &value); err != Err_NotFound)
                return err;
    return std::nullopt;
}
TrueFalseMaybe mayChangeOfPoints(const FamilyInstance& instance, ElementId id) {
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (const FamilyRef* ref = instance.getFamilyRef(i))
            if (const TrueFalseMaybe answer = ref->isParameterModifiable(&instance, id);
                answer != TrueFalseMaybe::Maybe)
                return answer;
    return TrueFalseMaybe::Maybe;
}

// ---- Values that the enclosing component or group controls: they can be read, but not changed

std::optional<Err> refuseToWrite(FamilyInstance* instance, ElementId id, const ParameterValue&) {
    // Posts a message through isRefused, so it belongs on the writing path. The counterpart below
    // answers a question and has to stay silent.
    return isRefused(*instance, id) ? std::optional(Err_Failure) : std::nullopt;
}
TrueFalseMaybe refuseToChange(const FamilyInstance& instance, ElementId id) {
    // Tests the enclosing component but not the group: for a value that a group keeps, the answer
    // stays Maybe here, and only an attempt to write it is refused.
    const bool isHeld = instance.getSuperInstanceId().isValid() && isSetBySuperInstance(instance, id);
    return isHeld ? TrueFalseMaybe::False : TrueFalseMaybe::Maybe;
}

// ---- Source: door numbers and title block texts

std::optional<Err> unlessNotFound(Err err) { return err == Err_NotFound ? std::nullopt : std::optional(err); }

// Reading and writing treat errors differently. A failed read other than Err_NotApplicable becomes
// null and the search goes on; a failed write other than Err_NotFound is final, so that a value
// the spec has turned down does not end up in another source.
Value readOfDoorOrSheet(const FamilyInstance& instance, ElementId id) {
    const FamInstSpec* spec = instance.getFamInstSpec();
    Value value = spec ? spec->getParameterValue(id) : Value();
    const Err err = getErrFromParameterValue(value);
    return !err || err == Err_NotApplicable ? std::move(value) : Value();
}
std::optional<Err> writeOfDoorOrSheet(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    FamInstSpec* spec = instance->getFamInstSpec();
    return unlessNotFound(spec ? spec->setParameterValue(id, &value) : Err_NotFound);
}

// ---- Source: data that the category adds

Value readOfCategory(const FamilyInstance& instance, ElementId id) {
    const FamInstUserData* data = instance.getFamInstUserData();
    Value value = data ? data->getParameterValue(&instance, id) : Value();
    const Err err = getErrFromParameterValue(value);
    // Err_NotAvailableNow is kept as an answer: the category knows the parameter, and a later
    // source must not fill in something else.
    return !err || err == Err_NotAvailableNow ? std::move(value) : Value();
}
std::optional<Err> writeOfCategory(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    FamInstUserData* data = instance->getFamInstUserData();
    // The braces build a temporary from the instance and its data, which lasts for the duration of
    // this call.
    return unlessNotFound(data ? data->setParameterValue(instance, id, &value, {instance, data}) : Err_NotFound);
}
TrueFalseMaybe mayChangeOfCategory(const FamilyInstance& instance, ElementId id) {
    const FamInstUserData* data = instance.getFamInstUserData();
    // The category can veto a change but never grants one. Where it has no objection the answer is
    // Maybe, and the sources after it decide.
    return data && !data->isParameterModifiable(&instance, id) ? TrueFalseMaybe::False : TrueFalseMaybe::Maybe;
}

// ---- Source: the component itself (InstanceParam.h)

Value readOfRow(const FamilyInstance& instance, ElementId id) {
    const InstanceParam* param = InstanceParam::find(id);
    return param ? param->getValue(instance) : Value();
}
std::optional<Err> writeOfRow(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    const InstanceParam* param = InstanceParam::find(id);
    const Err err = param ? param->change(instance, value) : Err_NotFound;
    // For a row that is read-only on this instance the result is final even when it is
    // Err_NotFound. Passed through unlessNotFound, it would become nullopt, and the family or the
    // base class would be offered a value that may not be written.
    return param && param->isReadOnlyFor(*instance) ? err : unlessNotFound(err);
}
TrueFalseMaybe mayChangeOfRow(const FamilyInstance& instance, ElementId id) {
    const InstanceParam* param = InstanceParam::find(id);
    return param ? param->isChangeable(instance) : TrueFalseMaybe::Maybe;
}

// ---- Source: parameters that the family defines

Value readOfFamily(const FamilyInstance& instance, ElementId id) {
    ParamStorage stored;
    const Err err = getInstanceParam(&instance, id, &stored);
    // Only Err_NotApplicable lets the search go on. Any other error is wrapped in a value, which
    // is not null and so ends it.
    return err == Err_NotApplicable ? Value() : InstanceParam::giveUnless(err, stored);
}
std::optional<Err> writeOfFamily(FamilyInstance* instance, ElementId id, const ParameterValue& value) {
    return unlessNotFound(writeFamilyParam(instance, id, value));
}

// Ids that have a row in InstanceParam do not count, since that source comes before the family's
// in kSources. setParameterValueImpl uses the answer to choose how it opens its EarlierCalls
// scope.
bool isDefinedByFamily(const FamilyInstance& instance, ElementId id) {
    const FamilySymbol* type = instance.getComputedSymbol();
    return type && type->getParams().isInstanceParam(id) && !InstanceParam::find(id);
}

// ---- All sources

// The sources are asked in this order, and the first one that knows a parameter handles it. All other parameters belong
// to the base class or to the point that the component is placed on.
struct Source {
    // A non-null value that carries an error still counts as known and stops the search.
    Value (*read)(const FamilyInstance&, ElementId);                                 // null: unknown here
    // An optional that holds Err_Success is not empty: success stops the search just as an error
    // does, and only nullopt moves on.
    std::optional<Err> (*write)(FamilyInstance*, ElementId, const ParameterValue&);  // nullopt: unknown here
    TrueFalseMaybe (*mayChange)(const FamilyInstance&, ElementId);                   // Maybe: unknown here
};
// The order is part of the behaviour. Points and tiles come before the refusal, so what they know
// can be written even on a part of another component; the four sources after it are reached only
// if nothing was refused. A null entry means that the source has no say in that operation.
constexpr Source kSources[] = {
    {.read = readOfPoints, .write = writeOfPoints, .mayChange = mayChangeOfPoints},
    {.read = nullptr, .write = refuseToWrite, .mayChange = refuseToChange},
    {.read = readOfDoorOrSheet, .write = writeOfDoorOrSheet, .mayChange = nullptr},
    {.read = readOfCategory, .write = writeOfCategory, .mayChange = mayChangeOfCategory},
    {.read = readOfRow, .write = writeOfRow, .mayChange = mayChangeOfRow},
    {.read = readOfFamily, .write = writeOfFamily, .mayChange = canChangeFamilyParam},
};

}  // namespace

Owner<ParameterValue> FamilyInstance::getParameterValueImpl(ElementId id) const {
    // A source without a reader counts as one that returned null. The loop ends at the first
    // non-null value, and the base class is asked only after the whole list.
    for (const Source& source : kSources)
        if (Value value = source.read ? source.read(*this, id) : Value())
            return value;
    Value value = InsertableInst::getParameterValueImpl(id);
    // The point is a last resort: it is looked up only when the base class reports an error, and
    // its answer then replaces that error.
    const PointElement* point =
        getErrFromParameterValue(value) ? AdaptiveInstParamUtils::getDrivingPoint(this) : nullptr;
    return point ? point->getParameterValue(id) : std::move(value);
}

Err FamilyInstance::setParameterValueImpl(ElementId id, const ParameterValue* value) {
    const ParamStorage asked = value->asStorage();
    // Comes before anything is opened or written, so a length that is too long leaves the instance
    // as it was.
    if (isLengthTooLong(getDocument(), id, asked))
        return Err_InvalidInput;
    // A named object, so that it lives until the function returns and spans the sources, the base
    // class and the point. An unnamed temporary would be gone at the end of this line.
    const HolesMayWait waiting(getDocument(), {getId()});
    // Parameters that the family defines open the scope for a new value of this instance, others
    // the general one. Like the object above, it has to stay in scope during the writes.
    const auto call = isDefinedByFamily(*this, id) ? EarlierCalls::Whole::forNewValue(getDocument(), getId())
                                                   : EarlierCalls::Whole(getDocument());
    // Setting the current value again creates no undo step, unless this transaction has already requested a different
    // one.
    ParamStorage current, underway;
    // Suppose the value is 5, this transaction has already asked for 7, and now 5 is asked again.
    // Comparing with the current value alone would return early and leave the 7 pending; since 7
    // differs from 5, the write goes ahead.
    const bool isUnderway = !m_pInputInstParams->getParam_(id, &underway) && !(underway == asked);
    if (!isUnderway && getParamValue(this, id, &current) == Err_Success && current == asked)
        return Err_Success;
    // The test is on the optional and not on the error in it, so Err_Success also returns from
    // here.
    for (const Source& source : kSources)
        if (const std::optional<Err> err = source.write ? source.write(this, id, *value) : std::nullopt)
            return *err;
    const Err err = InsertableInst::setParameterValueImpl(id, value);
    // Only a parameter unknown to the base class goes to the point; other errors, and success, are
    // returned as they are.
    return err == Err_NotFound ? AdaptiveInstParamUtils::setValueOfPoint(this, id, value) : err;
}

// The first source with a definite answer decides, in the same order as for reading and writing.
// Maybe from the whole list leads on to the point and then to the base class.
bool FamilyInstance::isParameterModifiableImpl(ElementId id) const {
    for (const Source& source : kSources)
        if (const TrueFalseMaybe answer = source.mayChange ? source.mayChange(*this, id) : TrueFalseMaybe::Maybe;
            answer != TrueFalseMaybe::Maybe)
            return answer == TrueFalseMaybe::True;
    Arr<ElementId> ofPoint;
    const PointElement* point = AdaptiveInstParamUtils::getDrivingPoint(this);
    // Without a driving point the list stays empty, so contains fails below and the null pointer
    // is not used.
    if (point)
        point->listPlacementParameters(&ofPoint);
    if (ofPoint.contains(id))
        return point->isParameterModifiable(id);
    // Values from other sources can be changed if they can be read; their definition says whether they are read-only.
    return InsertableInst::isParameterModifiableImpl(id) || !getErrFromParameterValue(getParameterValue(id));
}

bool FamilyInstance::isValidParameterValueImpl(ElementId id, const ParameterValue* value,
                                               Owner<FailureMessage>* failure) const {
    constexpr int degrees = 15;
    if (id != STRUCTURAL_BEND_DIR_ANGLE)
        return InsertableInst::isValidParameterValueImpl(id, value, failure);
    // Both limits come from one full turn, converted to the units in which the value is stored.
    const double full = AUnits::getUniversalUnits(degrees, 360.0);
    // The limits themselves are excluded, each by the tolerance: 359 degrees passes, while 360 and
    // -360 leave a difference of 0 and fail.
    if (value->asDouble() + full > kVecTolerance && full - value->asDouble() > kVecTolerance)
        return true;
    // Callers may pass null when they want only the answer; the message is then not built.
    if (failure) {
        const ADocument* doc = getDocument();
        failure->reset(new FailureMessage(GeneralFailures::EnterValueBetween));
        (*failure)->setMessageStrings(formatAngle(doc, -full), formatAngle(doc, full));
        (*failure)->setFailingElement(getId());
    }
    return false;
}
