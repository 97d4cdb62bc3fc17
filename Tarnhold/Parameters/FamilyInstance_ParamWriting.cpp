// Which parameters of an instance can be changed, and what a change does.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "Adaptive/AdaptiveInstParamUtils.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Hosting/HostQueries.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/FamInstValueSteps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/InstanceParam.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PartsOfWholes.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <cmath>

namespace {

using End = FamInstBaseOrTop;

// The failures that ParamWriter::check can post. Each id needs its definition here before a
// message can be made from it.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CantEditWhileGrouped, FailureSeverity::Error, {"String_Family_CantEditWhileGrouped"}),
    defineFailure(AutoRouteFailures::DistributionTypeInvalid, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_DISTRIBUTIONSYS_ONPANEL"}),
    defineFailure(AutoRouteFailures::UtilizationCoefficientOutOfRange, FailureSeverity::Error,
                  {"IDS_HYL_INVALID_COEFFICIENT_UTILIZATION"}),
};

// Only an integer 1 counts as computed. A null value or one of another kind gives false, so check
// then holds a new coefficient to its range.
bool isUtilizationComputed(const FamilyInstance& instance) {
    const Owner<ParameterValue> value = instance.getParameterValue(LIGHT_UTILIZATION_COEFFICIENT_COMPUTED);
    return value && value->isInteger() && value->asInteger() == 1;
}

// The parts of a component take their values and their places from it; what is noted on them is their own.
bool isSetBySuperInstance(const FamilyInstance& part, ElementId id) {
    // The family's own defaults are looked at first and settle the question whatever the storage
    // type is. So a text that the family defines is set by the component, while a built-in text
    // that it does not list belongs to the part.
    const Family* family = part.getFamInstFamily();
    if (family && family->getDefaultParams()->lookup(id))
        return true;
    // Definitions are looked up for negative ids only; for the others the pointer stays null and
    // the answer is false.
    const ParamDef* definition = id.getInt() < 0 ? getParamDef(part.getDocument(), id) : nullptr;
    return definition && definition->getStorageType() != StorageTypeEnum::STU_STRING;
}

// ---- Writing -----------------------------------------------------------------------------------------------------
// Each writer takes the parameters that are its own; Err_NotFound passes them on.

class ParamWriter {
public:
    // Keeps references to the instance and the value, so it must not outlive the call that creates
    // it. The row is looked up once, for check. The methods are meant to run in a fixed order:
    // check first, then the writers until one of them returns something other than Err_NotFound.
    ParamWriter(FamilyInstance& instance, ElementId id, const ParameterValue& value)
        : m_instance(instance),
          m_id(id),
          m_param(InstanceParam::find(id)),
          m_value(value),
          m_doc(instance.getDocument()) {}

    Err writeLength() {
        // Reports success without writing anything. That ends the search, so the length is not
        // offered to the family or the base class either.
        if (m_id == CURVE_ELEM_LENGTH && isMullion(&m_instance))
            return Err_Success;  // the grid's
        const GenFamInstCurveDriver* driver = m_instance.getGenFamInstCurveDriver();
        // The length that a family has from its line is written when that has got it.
        const bool isOfLine =
            m_id == FAMILY_LINE_LENGTH_PARAM && driver && !m_doc->getRegenStepRepository()->isRegenerating();
        // While regeneration runs, FAMILY_LINE_LENGTH_PARAM is not taken here and falls through to
        // writeFamilyParam. INSTANCE_LENGTH_PARAM is taken at any time.
        if (m_id != INSTANCE_LENGTH_PARAM && !isOfLine)
            return Err_NotFound;
        const Family* family = m_instance.getFamInstFamily();
        // Between levels the length follows from the levels, so it cannot be set unless the family
        // is in-place. The null test on the driver also protects the call to getLength further
        // down.
        if (!driver || (hasLevelRefs(&m_instance, false) && !(family && family->isInPlace())))
            return A_WARNED(Err_Failure, "Setting length for non-curve-driven family");
        // Has to come before the curve is changed: the document is told of the element while it
        // still has its old state.
        m_doc->preTouchElement(&m_instance);
        // The curve is changed by a difference and not set to a length. Asking for 12 where the
        // driver has 10 passes 2; asking for 7 passes -3.
        return changeCurveInElem(m_value.asDouble() - driver->getLength(), &m_instance);
    }

    // What the family defines. Its formulas see the new value first.
    Err writeFamilyParam() {
        // Remains the result when the value is none of the four kinds, so such a value ends the
        // search as invalid input.
        Err err = Err_InvalidInput;
        if (m_value.isString())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asString());
        else if (m_value.isInteger())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asInteger());
        else if (m_value.isDouble())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asDouble());
        else if (m_value.isElementId())
            err = setInputInstanceParam(&m_instance, m_id, m_value.asElementId());
        // Err_NotApplicable is turned into the one error that the loop in setParameterValueImpl
        // reads as "not mine". Otherwise writeAppearance and the base class would not be reached
        // for parameters that the family lacks.
        return err == Err_NotApplicable ? Err_NotFound : err;
    }

    Err writeAppearance() {
        // When the top plane is at HorizontalShift2 this branch is skipped, and since the id is
        // not the type label either, the parameter goes on to the base class.
        if (m_id == STRUCTURAL_ANALYTICAL_PROJECT_MEMBER_PLANE &&
            m_instance.getTopAnalyticalPlane().getInt() != AnalyticalPlaneCode::HorizontalShift2)
            return m_instance.setTopAnalyticalPlane(m_value.asElementId(), true);
        return m_id == ELEM_TYPE_LABEL ? ElemTypeLabelUtil::setParameterValue(&m_instance, &m_value) : Err_NotFound;
    }

    // Refusals that the user hears of; anything else goes on.
    Err check() {
        // isRefusedAsGiven runs last, only for a part whose parameter the component sets. If it
        // returns false, the checks below still apply.
        if (m_instance.getSuperInstanceId().isValid() && isSetBySuperInstance(m_instance, m_id) &&
            isRefusedAsGiven(m_instance))
            return Err_Failure;
        // Group membership alone is enough for the two schedule levels; the exceptions for
        // families and for regeneration below do not hold for them.
        if (isOneOf(m_id, {SCHEDULE_BASE_LEVEL_PARAM, SCHEDULE_TOP_LEVEL_PARAM}) && m_instance.isElementGroupMember())
            return post(FamilyFailures::CantEditWhileGrouped, true);
        // The next change of another group would take it back.
        if (m_param && m_param->repeated == InstanceParam::Repeated::TellsPlace && !m_instance.isInAFamily() &&
            !m_doc->getRegenStepRepository()->isRegenerating() && isHeldByGroup(m_instance))
            return post(FamilyFailures::CantEditWhileGrouped, true);
        if (isOneOf(m_id, {HYL_FAMILY_CONTENT_DISTRIBUTION_SYSTEM, HYL_FAMILY_CONTENT_SECONDARY_DISTRIBSYS})) {
            // The current system is needed because the question is whether one may be exchanged
            // for the other. If it cannot be read as an element id, the comparison is left out and
            // the value goes on.
            const Owner<ParameterValue> current = m_instance.getParameterValue(m_id);
            const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
            if (current && current->isElementId() &&
                !systems.canChangeDistributionSystem(&m_instance, current->asElementId(), m_value.asElementId()))
                return post(AutoRouteFailures::DistributionTypeInvalid, false);
        }
        // Both ends belong to the range: 0.001 and 1.0 pass, 0 and 1.2 are refused. A coefficient
        // that is computed is not tested here.
        if (m_id == LIGHT_UTILIZATION_COEFFICIENT && !isUtilizationComputed(m_instance) &&
            (m_value.asDouble() < 0.001 || m_value.asDouble() > 1.0))
            return post(AutoRouteFailures::UtilizationCoefficientOutOfRange, true);
        return Err_Success;
    }

private:
    // Returns Err_Failure in each case, so that check can post and leave in one statement.
    // Ownership of the message goes to the document.
    Err post(const FailureDefinitionId& id, bool showsInstance) {
        Owner<FailureMessage> message(new FailureMessage(id));
        if (showsInstance)
            message->setRefsToShow(m_instance.getId());
        m_doc->postFailure(std::move(message));
        return Err_Failure;
    }

    FamilyInstance& m_instance;
    const ElementId m_id;
    // Null when the parameter has no row, so it has to be tested before use.
    const InstanceParam* const m_param;
    const ParameterValue& m_value;
    ADocument* m_doc;
};

}  // namespace

// Runs from cheap tests to actual writes: length limit, unchanged value, references, refusals,
// then the stores one by one. A store that answers Err_NotFound passes the value on, so the order
// decides who gets a parameter that two of them know.
Err FamilyInstance::setParameterValueImpl(ElementId id, const ParameterValue* value) {
    const ParamStorage asked = value->asStorage();
    if (isLengthTooLong(getDocument(), id, asked))
        return Err_InvalidInput;
    // A value that is there leaves nothing to undo, unless the same change has asked for another one.
    ParamStorage current, underway;
    // A request that is pending with another value makes the current one unreliable. With 3 in
    // place, 4 pending and 3 asked for, returning early would let the 4 win. A pending request for
    // the same value does not count as underway.
    const bool isUnderway = !m_pInputInstParams->getParam_(id, &underway) && !(underway == asked);
    if (!isUnderway && getParamValue(this, id, &current) == Err_Success && current == asked)
        return Err_Success;
    // Placed after the early return, so setting a value that is already there notes nothing, and
    // before the first write.
    EarlierCalls::noteMoved(getDocument(), {getId()});
    // The references come before writer.check(), so a parameter that one of them takes is not
    // subject to the refusals there. The first answer other than Err_NotFound, success included,
    // is returned.
    for (int i = 0; i < m_refs.size(); ++i)
        if (FamilyRef* ref = m_refs[i])
            if (const Err err = ref->setParameterValue(this, id, value); err != Err_NotFound)
                return err;
    ParamWriter writer(*this, id, *value);
    // Nothing but the references may write before this point; a refusal has already been posted
    // when the error comes back.
    if (const Err err = writer.check())
        return err;
    if (const InstanceParam* param = InstanceParam::find(id))
        if (const Err err = param->change(this, *value); err != Err_NotFound)
            return err;
    if (m_oFamInstUserData) {
        // The access object is bound to a name so that it exists during the call below and ends
        // with the block.
        const FamInstUserData::Access access(this, m_oFamInstUserData);
        // Unlike the other stores, the category's data stops the search only on success. After any
        // error from it, the spec, the writers and the base class are still asked.
        if (!m_oFamInstUserData->setParameterValue(this, id, value, access))
            return Err_Success;
    }
    if (m_oFamInstSpec)
        if (const Err err = m_oFamInstSpec->setParameterValue(id, value); err != Err_NotFound)
            return err;
    // writeLength has to precede writeFamilyParam: outside regeneration, a line length is to
    // change the curve and not just be stored as a family value. Each step runs only if the one
    // before it returned Err_NotFound.
    for (const auto write : {&ParamWriter::writeLength, &ParamWriter::writeFamilyParam, &ParamWriter::writeAppearance})
        if (const Err err = (writer.*write)(); err != Err_NotFound)
            return err;
    const Err err = InsertableInst::setParameterValueImpl(id, value);
    // The point is the last to be asked, and only for a parameter that the base class does not
    // know.
    return err == Err_NotFound ? AdaptiveInstParamUtils::setValueOfPoint(this, id, value) : err;
}

// ---- What can be changed -----------------------------------------------------------------------------------------

namespace {

// Turns a yes or no into a definite answer; Maybe never comes from here, so the caller stops on
// it.
TrueFalseMaybe is(bool answer) { return answer ? TrueFalseMaybe::True : TrueFalseMaybe::False; }
constexpr TrueFalseMaybe kGoOn = TrueFalseMaybe::Maybe;

TrueFalseMaybe canChangeFamilyParam(const FamilyInstance& instance, ElementId id) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return kGoOn;
    // Both lengths are refused for an instance whose type has a family, before it is asked whether
    // the family defines them as instance parameters.
    if (id == INSTANCE_LENGTH_PARAM || id == FAMILY_LINE_LENGTH_PARAM || family->isReportingParam(id))
        return TrueFalseMaybe::False;
    // An instance parameter can be changed unless a formula supplies it. For ids that the family
    // does not define per instance, the question stays open.
    return type->getParams().isInstanceParam(id) ? is(!type->getParams().getExpression(id)) : kGoOn;
}

TrueFalseMaybe canChangeByKind(const FamilyInstance& instance, ElementId id) {
    if (isOneOf(id, {FAMILY_WIDTH_PARAM, FAMILY_HEIGHT_PARAM}) && isCurtainPanel(&instance))
        return TrueFalseMaybe::False;
    if (id == CURVE_ELEM_LENGTH && isMullion(&instance))  // its grid line tells it
        return TrueFalseMaybe::False;
    // Filled by isJoistSystemBeam. The && makes sure that it is read only after that call has
    // returned true, so a beam that is not held keeps its phases open to change.
    bool isHeld = false;
    if (isOneOf(id, {PHASE_CREATED, PHASE_DEMOLISHED}) &&
        (isCurtainPanel(&instance) || isMullion(&instance) || instance.isTrussMember() ||
         (instance.isJoistSystemBeam(&isHeld) && isHeld)))
        return TrueFalseMaybe::False;
    // Computed means locked. Otherwise the answer is left open and not given as yes, so that the
    // category's data can still object.
    if (id == LIGHT_UTILIZATION_COEFFICIENT)
        return isUtilizationComputed(instance) ? TrueFalseMaybe::False : kGoOn;
    if (id == LIGHT_UTILIZATION_COEFFICIENT_COMPUTED) {
        const FamilySymbol* type = instance.getComputedSymbol();
        const Owner<ParameterValue> cache = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE);
        const Owner<ParameterValue> file = type->getParameterValue(QRZ_LIGHT_PHOTOMETRIC_FILE);
        // Switching between computed and entered makes sense only with photometric data to compute
        // from: either a filled cache or a file name that hasPhotometricFile accepts.
        return is((cache && !cache->asString().empty()) || (file && hasPhotometricFile(file->asString())));
    }
    // These follow from the shape or the sheet and are refused for any kind of instance that gets
    // this far.
    return isOneOf(id, {ROOF_SLOPE, SHEET_SCALE, SHEET_WIDTH, SHEET_HEIGHT, CURTAIN_WALL_PANELS_WIDTH,
                        CURTAIN_WALL_PANELS_HEIGHT})
               ? TrueFalseMaybe::False
               : kGoOn;
}

}  // namespace

// The first definite answer counts, and the order is much like that for writing: references, the
// enclosing component, the family, the rows, the kind of instance, the category's data, the
// driving point and last the base class.
bool FamilyInstance::isParameterModifiableImpl(ElementId id) const {
    for (const FamilyRef* ref : m_refs)
        if (const TrueFalseMaybe answer = ref ? ref->isParameterModifiable(this, id) : kGoOn; answer != kGoOn)
            return answer == TrueFalseMaybe::True;
    if (m_superInstanceId.isValid() && isSetBySuperInstance(*this, id))
        return false;
    if (const TrueFalseMaybe answer = canChangeFamilyParam(*this, id); answer != kGoOn)
        return answer == TrueFalseMaybe::True;
    // For a parameter with a row the answer is final. The row has to agree, and so does the
    // category's data where there is any; neither can override a no from the other.
    if (const InstanceParam* param = InstanceParam::find(id))
        return param->isChangeable(*this) &&
               (!m_oFamInstUserData || m_oFamInstUserData->isParameterModifiable(this, id));
    if (const TrueFalseMaybe answer = canChangeByKind(*this, id); answer != kGoOn)
        return answer == TrueFalseMaybe::True;
    // The data can only refuse at this point. Its yes is not taken as an answer, because the point
    // and the base class have yet to be asked.
    if (m_oFamInstUserData && !m_oFamInstUserData->isParameterModifiable(this, id))
        return false;
    Arr<ElementId> ofPoint;
    const PointElement* point = AdaptiveInstParamUtils::getDrivingPoint(this);
    // The list is filled only if there is a point, so an id found in it also proves that the
    // pointer below is not null.
    if (point)
        point->listPlacementParameters(&ofPoint);
    if (ofPoint.contains(id))
        return point->isParameterModifiable(id);
    // What the instance works out by itself can be changed where it can be read: the definition says if it is for show.
    return InsertableInst::isParameterModifiableImpl(id) || !getErrFromParameterValue(getParameterValue(id));
}

bool FamilyInstance::isValidParameterValueImpl(ElementId id, const ParameterValue* value,
                                               Owner<FailureMessage>* failure) const {
    constexpr int degrees = 15;
    // Just this angle has its own limits; validation of the rest is left to the base class.
    if (id != STRUCTURAL_BEND_DIR_ANGLE)
        return InsertableInst::isValidParameterValueImpl(id, value, failure);
    const double full = AUnits::getUniversalUnits(degrees, 360.0);
    // The value must be more than the tolerance away from both ends. In degrees, -359 passes,
    // while -360 gives -360 + 360 = 0 and is turned down.
    if (value->asDouble() - -full > kVecTolerance && full - value->asDouble() > kVecTolerance)
        return true;
    if (failure) {
        const ADocument* doc = getDocument();
        // Replaces whatever message the caller's owner held before. The text names both limits in
        // the document's angle format.
        failure->reset(new FailureMessage(GeneralFailures::EnterValueBetween));
        (*failure)->setMessageStrings(formatAngle(doc, -full), formatAngle(doc, full));
        (*failure)->setFailingElement(getId());
    }
    return false;
}
