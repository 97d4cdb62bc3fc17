// Reads and writes the values of a family's connectors by domain, deriving those the family
// doesn't hold directly. Ducts, pipes and trays look a parameter up in a constant table whose rule
// picks how read() and write() treat it, while electrical connectors use their own branches and
// lists. Derived values ask for their sources through getParam and setParam, which come back into
// the same virtual methods, so each derivation must end at a value that is read or written
// directly. What isn't derived goes to the base class, which finds the family parameter behind it
// or the connector's own data.
#define A_SOURCE "Connectors\\MEPFamilyConnectorDataElectrical"
#include "Connectors/MEPFamilyConnectorData.h"

#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <algorithm>
#include <array>

A_CLASS_DEF(MEPFamilyConnectorDataHvac, MEPFamilyConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilyConnectorDataHvac, 2, A_F(m_angleForAirTernimal))
A_CLASS_DEF(MEPFamilyConnectorDataElectrical, MEPFamilyConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilyConnectorDataElectrical, 1)
A_CLASS_DEF(MEPFamilyConnectorDataPiping, MEPFamilyConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilyConnectorDataPiping, 1)
A_CLASS_DEF(MEPFamilyConnectorDataCtc, MEPFamilyConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilyConnectorDataCtc, 1)
A_CLASS_DEF(MEPFamilySurfaceConnectorDataModifier, MEPFamilyConnectorDataModifier, A_CREATE)
A_FIELDS(MEPFamilySurfaceConnectorDataModifier, 2)

// ---- Ducts, pipes and trays: table of values -----------------------------------------------------------------------

namespace {

// How a value is read and written. Values fixed by the family can be read, but not written.
enum class Rule { Driven, ReadOnly, Classification, Radius, Diameter, Description, SizeText };

// One line of a domain's table. A parameter has a single row per domain, and findRow returns the
// first match, so a second row for it would be ignored.
struct Row {
    ElementId param;
    Rule rule;
};

// Placeholder for domains without a table. It is an int rather than an array, so using the row
// methods with such a domain fails to compile instead of finding nothing.
template <ConnectorDomainType::Enum kDomain>
constexpr int kRows = 0;

// Has no SizeText row, so a request for a formatted size goes to the base class. The order of the
// rows is also the order in which getAllParams_ reports them.
template <>
constexpr auto kRows<ConnectorDomainType::CableTrayConduit> = std::to_array<Row>({
    {HYL_CABLETRAYCONDUIT_SYSTEM_TYPE, Rule::Classification},
    {HYL_CABLETRAYCONDUIT_CONNECTORELEM_TYPE, Rule::ReadOnly},
    {CONNECTOR_REFERENCE_INDEX, Rule::ReadOnly},
    {CONNECTOR_ANGLE, Rule::Driven},
    {CONNECTOR_WIDTH, Rule::Driven},
    {CONNECTOR_HEIGHT, Rule::Driven},
    {CONNECTOR_RADIUS, Rule::Radius},
    {CONNECTOR_DIAMETER, Rule::Diameter},
    {CONNECTOR_PROFILE_TYPE, Rule::ReadOnly},
    {HYL_CONNECTOR_DESCRIPTION, Rule::Description},
    {HYL_CONNECTOR_ISPRIMARY, Rule::ReadOnly},
    {CONNECTOR_UTILITY_PARAM, Rule::ReadOnly},
});

// The pressure drop and loss coefficient are Driven, while the method that selects between losses
// is ReadOnly, so a write to the method gives Err_NotFound.
template <>
constexpr auto kRows<ConnectorDomainType::Hvac> = std::to_array<Row>({
    {HYL_DUCT_FLOW_PARAM, Rule::Driven},
    {HYL_FLOW_FACTOR_PARAM, Rule::Driven},
    {HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, Rule::Classification},
    {HYL_DUCT_FLOW_CONFIGURATION_PARAM, Rule::ReadOnly},
    {HYL_DUCT_FLOW_DIRECTION_PARAM, Rule::ReadOnly},
    {CONNECTOR_REFERENCE_INDEX, Rule::ReadOnly},
    {HYL_DUCT_FITTING_LOSS_METHOD_PARAM, Rule::ReadOnly},
    {HYL_PRESSURE_DROP, Rule::Driven},
    {HYL_LOSS_COEFFICIENT, Rule::Driven},
    {CONNECTOR_ANGLE, Rule::Driven},
    {CONNECTOR_WIDTH, Rule::Driven},
    {CONNECTOR_HEIGHT, Rule::Driven},
    {CONNECTOR_RADIUS, Rule::Radius},
    {CONNECTOR_DIAMETER, Rule::Diameter},
    {CONNECTOR_PROFILE_TYPE, Rule::ReadOnly},
    {HYL_CONNECTOR_DESCRIPTION, Rule::Description},
    {HYL_CONNECTOR_ISPRIMARY, Rule::ReadOnly},
    {CONNECTOR_UTILITY_PARAM, Rule::ReadOnly},
    {HYL_DUCT_SIZE_FORMATTED_PARAM, Rule::SizeText},
});

// Pipes have no width, height or profile rows. The inside diameter is Driven on its own and isn't
// derived from the radius or the diameter.
template <>
constexpr auto kRows<ConnectorDomainType::Piping> = std::to_array<Row>({
    {HYL_PIPE_FLOW_PARAM, Rule::Driven},
    {HYL_FLOW_FACTOR_PARAM, Rule::Driven},
    {HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, Rule::Classification},
    {HYL_PIPE_FLOW_CONFIGURATION_PARAM, Rule::ReadOnly},
    {HYL_PIPE_FLOW_DIRECTION_PARAM, Rule::ReadOnly},
    {HYL_ADJUSTABLE_CONNECTOR, Rule::ReadOnly},
    {CONNECTOR_REFERENCE_INDEX, Rule::ReadOnly},
    {HYL_PIPE_FITTING_LOSS_METHOD_PARAM, Rule::ReadOnly},
    {HYL_PIPE_PRESSUREDROP_PARAM, Rule::Driven},
    {HYL_PIPE_FITTING_LOSS_KFACTOR_PARAM, Rule::Driven},
    {CONNECTOR_ANGLE, Rule::Driven},
    {CONNECTOR_RADIUS, Rule::Radius},
    {CONNECTOR_DIAMETER, Rule::Diameter},
    {CONNECTOR_INSIDE_DIAMETER, Rule::Driven},
    {CONNECTOR_LENGTH, Rule::Driven},
    {HYL_CONNECTOR_DESCRIPTION, Rule::Description},
    {HYL_CONNECTOR_ISPRIMARY, Rule::ReadOnly},
    {HYL_PIPE_FIXTURE_UNITS_PARAM, Rule::Driven},
    {CONNECTOR_UTILITY_PARAM, Rule::ReadOnly},
    {CONNECTOR_JOINT_TYPE, Rule::ReadOnly},
    {CONNECTOR_GENDER_TYPE, Rule::ReadOnly},
    {CONNECTOR_ENGAGEMENT_LENGTH, Rule::Driven},
    {CONNECTOR_ANGLE_OF_DEFLECTION, Rule::Driven},
    {HYL_PIPE_SIZE_FORMATTED_PARAM, Rule::SizeText},
});

template <ConnectorDomainType::Enum kDomain>
const Row* findRow(ElementId param) {
    // A linear search over a short constant array. The pointer returned refers to static storage,
    // so callers may hold it without owning it.
    const auto row = std::ranges::find(kRows<kDomain>, param, &Row::param);
    return row == kRows<kDomain>.end() ? nullptr : &*row;
}

template <class T, class Value>
Owner<ParameterValue> make(Value value) {
    return Owner<ParameterValue>(new T(value));
}
Owner<ParameterValue> makeDouble(double value) { return make<DoubleParameterValue>(value); }

// ---- Reading and writing

// A family drives either the radius or the diameter of a round connector, and the other one follows. If it drives both,
// the radius counts.
bool isRadiusDriven(const MEPFamilyConnectorDataModifier& data) {
    // True if the connector data names a family parameter for the radius. If neither size is
    // driven this is false, so the diameter is the stored size and the radius is computed from it.
    return data.getDrivingFamilyParam(CONNECTOR_RADIUS).isValid();
}

// Null if this isn't a value of connectors, or can't be computed.
Owner<ParameterValue> read(const MEPFamilyConnectorDataModifier& data, const Row& row) {
    double other = 0.0;
    switch (row.rule) {
        case Rule::Radius:
            // With a driven radius, break goes on to the plain read at the end. Otherwise the
            // radius is half the diameter: a diameter of 0.5 gives 0.25. Asking for the diameter
            // enters the next case, which in turn breaks to the plain read, so the two never call
            // each other in a loop.
            if (isRadiusDriven(data))
                break;
            return data.getParam(CONNECTOR_DIAMETER, other) == Err_Success ? makeDouble(0.5 * other) : nullptr;
        case Rule::Diameter:
            if (!isRadiusDriven(data))
                break;
            // The mirror of the radius case: a driven radius of 0.25 gives a diameter of 0.5. Both
            // cases must test the same condition in opposite senses, or they would recurse without
            // end.
            return data.getParam(CONNECTOR_RADIUS, other) == Err_Success ? makeDouble(2 * other) : nullptr;
        case Rule::Classification: {
            // Fittings and connectors for all systems take their classification from what they are connected to.
            Owner<ParameterValue> value = data.getDrivingFamilyParamValue(row.param, true);
            // The value may be null or of another type, so both are checked before asInteger.
            // Fitting and Global are reported as 0; other classifications pass unchanged.
            const bool isOpen =
                value && value->isInteger() &&
                isOneOf(value->asInteger(), {SystemClassification::Fitting, SystemClassification::Global});
            return isOpen ? make<IntegerParameterValue>(0) : std::move(value);
        }
        case Rule::SizeText: {
            AString text;
            return data.getSizeFormatted(text) == Err_Success ? make<StringParameterValue>(text) : nullptr;
        }
        default:
            break;
    }
    // Here true allows the connector's own data to answer when no family parameter drives the
    // value.
    return data.getDrivingFamilyParamValue(row.param, true);
}

// Err_NotFound if the value is not written here.
Err write(MEPFamilyConnectorDataModifier& data, const Row& row, const ParameterValue* value) {
    // These rules refuse the write before anything is touched. ReadOnly values can still be read,
    // through the default case of read().
    switch (row.rule) {
        case Rule::ReadOnly:
        case Rule::Classification:
        case Rule::SizeText:
            return Err_NotFound;
        case Rule::Radius:
            // A radius the family doesn't drive is stored as its diameter, so writing 0.25 sets
            // 0.5. The nested setParam reaches the Diameter case, which breaks and writes to the
            // family.
            if (!isRadiusDriven(data))
                return data.setParam(CONNECTOR_DIAMETER, 2 * value->asDouble());
            break;
        case Rule::Diameter:
            if (isRadiusDriven(data))
                return data.setParam(CONNECTOR_RADIUS, 0.5 * value->asDouble());
            break;
        default:
            break;
    }
    // Only a description may fall back to the connector data, which all components of the family
    // share. For the other rules a value without a driving family parameter gives Err_Failure, so
    // that one component can't change the size or flow of the rest.
    return data.setDrivingFamilyParamValue(row.param, value, row.rule == Rule::Description);
}

}  // namespace

template <ConnectorDomainType::Enum kDomain>
Owner<ParameterValue> MEPFamilyConnectorRows<kDomain>::getParameterValue_(const ElementId& param) const {
    const Row* row = findRow<kDomain>(param);
    // Parameters without a row are left to the base class when read. Writing has no such fallback:
    // setParameterValue_ answers Err_NotFound for them.
    return row ? read(*this, *row) : MEPFamilyConnectorDataModifier::getParameterValue_(param);
}

template <ConnectorDomainType::Enum kDomain>
Err MEPFamilyConnectorRows<kDomain>::setParameterValue_(const ElementId& param, const ParameterValue* value) {
    const Row* row = findRow<kDomain>(param);
    // A null value is Err_Failure in all domains, including pipes, because the change to
    // Err_NotFound below also requires a value.
    const Err err = !value ? Err_Failure : row ? write(*this, *row, value) : Err_NotFound;
    // parameters that the family of a pipe fitting rejects are not handled here
    return err && value && kDomain == ConnectorDomainType::Piping ? Err_NotFound : err;
}

template <ConnectorDomainType::Enum kDomain>
void MEPFamilyConnectorRows<kDomain>::getAllParams_(Arr<ElementId>& ids, OwnerArr<ParameterValue>& values) const {
    for (const Row& row : kRows<kDomain>) {
        if (row.rule == Rule::SizeText)
            continue;  // derived from the other values
        // The two arrays are filled in step, so ids and values match by index. A value that can't
        // be read is appended as null rather than left out, to keep them aligned.
        ids.append(row.param);
        values.append(getParameterValue_(row.param));
    }
}

// The template's methods are defined in this source file, so each domain in use must be
// instantiated here, after those definitions. A new domain needs both a kRows table and a line
// like these.
template class MEPFamilyConnectorRows<ConnectorDomainType::Hvac>;
template class MEPFamilyConnectorRows<ConnectorDomainType::Piping>;
template class MEPFamilyConnectorRows<ConnectorDomainType::CableTrayConduit>;

void MEPFamilyConnectorDataPiping::getSupportedDelayedWriteParams_(kvo::Set<ElementId>* params) const {
    // Both sizes are listed because either may be the driven one, and write() turns a request for
    // one into a write of the other.
    params->insert(CONNECTOR_RADIUS);
    params->insert(CONNECTOR_DIAMETER);
}

// ---- Wires -------------------------------------------------------------------------------------------------------

namespace {

// What getAllParams_ reports, in this order, and what getParameterValue_ handles itself instead of
// passing to the base class. The true loads aren't listed, but can still be read, since
// computeLoad answers before this list is checked.
constexpr ElementId kElectricalParams[] = {
    HYL_CONNECTOR_DESCRIPTION,
    HYL_ELEC_NUMBER_OF_POLES,
    HYL_ELEC_CIRCUIT_TYPE,
    HYL_ELEC_VOLTAGE,
    HYL_ELEC_BALANCED_LOAD,
    HYL_ELEC_APPARENT_LOAD,
    HYL_ELEC_APPARENT_LOAD_PHASE1,
    HYL_ELEC_APPARENT_LOAD_PHASE2,
    HYL_ELEC_APPARENT_LOAD_PHASE3,
    HYL_ELEC_POWER_FACTOR,
    HYL_ELEC_POWER_FACTOR_STATE,
    HYL_ELEC_LOAD_CLASSIFICATION,
    HYL_CIRCUIT_DIRECTION,
    HYL_CONNECTOR_ISPRIMARY,
    HYL_LOAD_SUB_CLASSIFICATION_MOTOR,
    CONNECTOR_UTILITY_PARAM,
};
// Written to the driving family parameter, or to the shared connector data if there is none.
// Circuit type, power factor state and circuit direction are missing because setParameterValue_
// stores them elsewhere.
constexpr ElementId kWrittenThroughFamily[] = {
    HYL_ELEC_VOLTAGE,
    HYL_ELEC_APPARENT_LOAD,
    HYL_ELEC_APPARENT_LOAD_PHASE1,
    HYL_ELEC_APPARENT_LOAD_PHASE2,
    HYL_ELEC_APPARENT_LOAD_PHASE3,
    HYL_ELEC_POWER_FACTOR,
    HYL_ELEC_NUMBER_OF_POLES,
    HYL_ELEC_BALANCED_LOAD,
    HYL_CONNECTOR_DESCRIPTION,
    HYL_ELEC_LOAD_CLASSIFICATION,
};
// The position in these arrays is the phase, and computeLoad uses a phase found in kTrueLoads as
// an index into kApparentLoads, so their order must agree.
constexpr ElementId kApparentLoads[] = {HYL_ELEC_APPARENT_LOAD_PHASE1, HYL_ELEC_APPARENT_LOAD_PHASE2,
                                        HYL_ELEC_APPARENT_LOAD_PHASE3};
constexpr ElementId kTrueLoads[] = {HYL_ELEC_TRUE_LOAD_PHASE1, HYL_ELEC_TRUE_LOAD_PHASE2, HYL_ELEC_TRUE_LOAD_PHASE3};
constexpr ElementId kLoadsOfPanel[] = {HYL_ELEC_APPARENT_LOAD_PHASEA, HYL_ELEC_APPARENT_LOAD_PHASEB,
                                       HYL_ELEC_APPARENT_LOAD_PHASEC};

// The phase, from 0, whose load this parameter is; -1 for other parameters.
int findPhase(const ElementId (&loads)[3], ElementId param) {
    for (int phase = 0; phase < 3; ++phase)
        if (loads[phase] == param)
            return phase;
    return -1;
}

}  // namespace

double MEPFamilyConnectorDataElectrical::readDouble(const ElementId& param) const {
    double value = 0.0;
    // The error is dropped on purpose of the callers' sums: getParam leaves the value alone when
    // it fails, so a load that is missing or isn't a double counts as 0.
    getParam(param, value);
    return value;
}

Owner<ParameterValue> MEPFamilyConnectorDataElectrical::getNonFixedParamValueFromSystem(const ElementId& param) const {
    bool isFixed = true;
    // A fixed value, a failed check or a missing connector gives null, and getParameterValue_ then
    // uses the family's value. The same happens further down when the connector has no system.
    if (isParamFixed(param, isFixed) != Err_Success || isFixed || !getConnector_())
        return nullptr;
    const auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculation>(getConnector_());
    if (!calculation)
        return A_WARNED(nullptr, "Unable to get the connector modifier.");
    const Element* system = calculation->getSystem();
    return system ? system->getParameterValue(param) : nullptr;
}

// A balanced load is divided equally between the phases; the total of an unbalanced load is the sum of its phases.
Owner<ParameterValue> MEPFamilyConnectorDataElectrical::computeLoad(const ElementId& param) const {
    // Each phase comes back through computeLoad as power factor times apparent load. A balanced
    // load of 9000 on 3 poles with a factor of 0.9 gives 2700 per phase and 8100 in total.
    if (param == HYL_ELEC_TRUE_LOAD)
        return makeDouble(readDouble(kTrueLoads[0]) + readDouble(kTrueLoads[1]) + readDouble(kTrueLoads[2]));
    if (const int phase = findPhase(kTrueLoads, param); phase >= 0)
        return makeDouble(readDouble(HYL_ELEC_POWER_FACTOR) * readDouble(kApparentLoads[phase]));
    const int phase = findPhase(kApparentLoads, param);
    int isBalanced = 0, numPoles = 0;
    // The test of the parameter must come first. Reading the balanced flag calls computeLoad
    // again, and only this early exit for parameters that aren't loads stops that from recursing
    // forever. Null tells the caller to read the value as stored.
    if ((phase < 0 && param != HYL_ELEC_APPARENT_LOAD) || getParam(HYL_ELEC_BALANCED_LOAD, isBalanced) ||
        getParam(HYL_ELEC_NUMBER_OF_POLES, numPoles) || numPoles < 1 || numPoles > 3)
        return nullptr;
    // Phases count from 0, so with 2 poles phase 2 has no load and gives 0, whether or not the
    // load is balanced.
    if (phase >= numPoles)
        return makeDouble(0.0);
    // When balanced, the total is the stored value and the phases follow: 9000 on 3 poles gives
    // 3000 each. Null for the total makes the caller read it from the family, which keeps total
    // and phases from asking for each other.
    if (isBalanced)
        return phase < 0 ? nullptr : makeDouble(readDouble(HYL_ELEC_APPARENT_LOAD) / numPoles);
    // When unbalanced the roles are reversed: the phases are stored and the total is summed, over
    // the connected poles only.
    if (phase >= 0)
        return nullptr;
    double total = 0.0;
    for (int i = 0; i < numPoles; ++i)
        total += readDouble(kApparentLoads[i]);
    return makeDouble(total);
}

Owner<ParameterValue> MEPFamilyConnectorDataElectrical::getParameterValue_(const ElementId& param) const {
    // Handled before computeLoad, which itself reads the number of poles. The system's value wins
    // if it isn't fixed and has the expected type; otherwise the family's value is used.
    if (param == HYL_ELEC_VOLTAGE || param == HYL_ELEC_NUMBER_OF_POLES) {
        Owner<ParameterValue> ofSystem = getNonFixedParamValueFromSystem(param);
        if (ofSystem && (param == HYL_ELEC_VOLTAGE ? ofSystem->isDouble() : ofSystem->isInteger()))
            return ofSystem;
        return getDrivingFamilyParamValue(param, true);
    }
    if (Owner<ParameterValue> load = computeLoad(param))
        return load;
    // Reached only for a phase that computeLoad didn't derive. If the family drives it from one of
    // the panel's phase loads, no value is reported, and sums made with readDouble count it as 0.
    if (findPhase(kApparentLoads, param) >= 0 && isOneOf(getDrivingFamilyParam(param), kLoadsOfPanel))
        return nullptr;
    // Read straight from the connector data, without looking for a driving family parameter, to
    // match where setParameterValue_ writes them. Balanced and unbalanced power are both reported
    // as plain Power.
    if (param == HYL_ELEC_CIRCUIT_TYPE || param == HYL_ELEC_POWER_FACTOR_STATE) {
        Owner<ParameterValue> own = getConnectorDataParamValue(param);
        const bool isPower =
            param == HYL_ELEC_CIRCUIT_TYPE && own && own->isInteger() &&
            isOneOf(own->asInteger(), {SystemClassification::PowerBalanced, SystemClassification::PowerUnbalanced});
        return isPower ? make<IntegerParameterValue>(int(SystemClassification::Power)) : std::move(own);
    }
    if (!isOneOf(param, kElectricalParams))
        return MEPFamilyConnectorDataModifier::getParameterValue_(param);
    Owner<ParameterValue> value = getDrivingFamilyParamValue(param, true);
    // The family's direction is preferred. The calculated one, which setParameterValue_ writes, is
    // used only if the family gives none or an invalid id.
    if (param == HYL_CIRCUIT_DIRECTION && (!value || !value->asElementId().isValid()))
        if (const auto* own = findConnectorModifier<MEPFamilyConnectorCalculationElectrical>(getConnector_()))
            return make<ElementIdParameterValue>(own->getCircuitDirectionCalculated());
    // A load classification that holds an invalid id is treated as unset, and the connector data
    // is asked instead.
    const bool isUnclassified =
        param == HYL_ELEC_LOAD_CLASSIFICATION && value && value->isElementId() && !value->asElementId().isValid();
    return isUnclassified ? getConnectorDataParamValue(param) : std::move(value);
}

Err MEPFamilyConnectorDataElectrical::setParameterValue_(const ElementId& param, const ParameterValue* value) {
    if (!value)
        return Err_Failure;
    if (isOneOf(param, kWrittenThroughFamily))
        return setDrivingFamilyParamValue(param, value, true);
    if (param == HYL_ELEC_CIRCUIT_TYPE || param == HYL_ELEC_POWER_FACTOR_STATE)
        return setConnectorDataParamValue(param, value);
    if (param != HYL_CIRCUIT_DIRECTION)
        return Err_NotFound;
    auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculationElectrical>(getConnector_());
    const Err err = calculation ? calculation->setCircuitDirectionCalculated(value->asElementId()) : Err_Success;
    // Setting the direction it already has is not an error for the caller.
    return err == Err_NothingToChange ? Err_Success : err;
}

void MEPFamilyConnectorDataElectrical::getAllParams_(Arr<ElementId>& ids, OwnerArr<ParameterValue>& values) const {
    for (const ElementId param : kElectricalParams) {
        ids.append(param);
        values.append(getParameterValue_(param));
    }
}
