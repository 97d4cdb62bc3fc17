// Supplies the calculated values of component connectors, such as the system type and the
// downstream circuit. Each calculation modifier relies on the data modifier of the same connector
// for parameters and links. A setter only stores a pending value, which the getters or their
// fallbacks already see, and onFinish_ moves it into the stored field. References to circuits are
// also maintained when a connection is removed or elements are deleted.
#define A_SOURCE "Connectors\\MEPFamilyConnectorCalculation"
#include "Connectors/MEPFamilyConnectorCalculation.h"

#include "Connectors/ConnectorCalculationParts.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

// The field tables name the stored values only. The pending ones are not listed, as they merely
// bridge the time until onFinish_.
A_CLASS_DEF(MEPFamilyConnectorCalculation, MEPConnectorCalculation, A_ABSTRACT)
A_FIELDS(MEPFamilyConnectorCalculation, 1, A_F(m_velocityPressureImpl))
A_CLASS_DEF(MEPFamilyConnectorCalculationCtc, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationCtc, 1, A_F(m_eSystemType))
A_CLASS_DEF(MEPFamilyConnectorCalculationElectrical, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationElectrical, 1, A_F(m_idDownstreamCircuit))

void checkSystemType(const char* signature, SystemClassification::Enum type) {
    EntryPoint("gensrc\\MEPFamilyConnectorCalculation.gen", signature).named(40, type, "systemType");
}
void checkDirection(const char* signature, FlowDirectionType::Enum direction) {
    EntryPoint("gensrc\\MEPFamilyConnectorCalculation.gen", signature).named(48, direction, "direction");
}

// False means that there is no integer value, and the setting is left untouched. A value of -1
// causes a warning but is still written and reported as read, so callers have to expect it.
bool readSetting(const Owner<ParameterValue>& value, const char* warning, int* setting) {
    if (!value || !value->isInteger())
        return false;
    *setting = value->asInteger();
    if (*setting == -1)
        A_WARN(warning);
    return true;
}

// The result is null, after a warning, if the connector has no such modifier; each caller must
// handle that.
MEPFamilyConnectorDataModifier* MEPFamilyConnectorCalculation::getData() const {
    auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector_());
    if (!data)
        A_WARN("Unable to find the other modifier.");
    return data;
}

// ---- Cable trays and conduits --------------------------------------------------------------------------------------

MEPFamilyConnectorCalculationCtc::MEPFamilyConnectorCalculationCtc(SystemClassification::Enum systemType)
    : m_eSystemType(systemType) {
    checkSystemType(
        "__cdecl MEPFamilyConnectorCalculationCtc::MEPFamilyConnectorCalculationCtc(enum SystemClassification::Enum)",
        systemType);
}

// The stored type is passed along for comparison and remains unchanged until onFinish_.
Err MEPFamilyConnectorCalculationCtc::setSystemTypeCalculated(SystemClassification::Enum type) {
    return setPending(m_pendingSystemType, type, m_eSystemType);
}

// The pending type is committed even if the base class reports an error, and that error is still
// returned.
Err MEPFamilyConnectorCalculationCtc::onFinish_() {
    const Err err = MEPFamilyConnectorCalculation::onFinish_();
    commit(m_pendingSystemType, &m_eSystemType, Quantity::SystemClassification);
    return err;
}

Err MEPFamilyConnectorCalculationCtc::getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined,
                                                               bool) const {
    // Set before the first return, so that a failure can't leave an old true behind.
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    const Connector* linked = data->getLinked();
    // The connector's own setting takes precedence over that of the linked one. If its own is 0
    // and the linked one has 7, the result is 7 and counts as determined.
    for (const Connector* connector : {const_cast<const Connector*>(getConnector_()), linked}) {
        const Owner<ParameterValue> value =
            connector ? connector->getParameterValue(HYL_CABLETRAYCONDUIT_SYSTEM_TYPE) : nullptr;
        if (value && value->isInteger() && value->asInteger() > 0) {
            type = static_cast<SystemClassification::Enum>(value->asInteger());
            setTo(determined, true);
            return Err_Success;
        }
    }
    // Without a positive setting the calculated type is used. This is a success too, but it is not
    // marked as determined.
    type = m_pendingSystemType.get(m_eSystemType);
    return Err_Success;
}

// ---- Electrical ----------------------------------------------------------------------------------------------------

Err MEPFamilyConnectorCalculationElectrical::setCircuitDirectionCalculated(const ElementId& circuit) {
    Element* owner = getElement_();
    // An unchanged circuit returns early, so the parameter isn't marked as touched and nothing
    // that depends on it is updated needlessly.
    if (!m_pendingDownstreamCircuit.set(circuit, m_idDownstreamCircuit, owner))
        return Err_NothingToChange;
    if (owner)
        owner->markAtomTouched(AtomType::Param, HYL_CIRCUIT_DIRECTION);
    return Err_Success;
}

ElementId MEPFamilyConnectorCalculationElectrical::getCircuitDirectionCalculated() const {
    return m_pendingDownstreamCircuit.get(m_idDownstreamCircuit);
}

Err MEPFamilyConnectorCalculationElectrical::getSystemTypeCalculated_(SystemClassification::Enum& type,
                                                                      bool* determined, bool) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    // Starts with the caller's value because the result is written back even if the parameter
    // can't be read.
    int value = type;
    const Err err = data->getParam(HYL_ELEC_CIRCUIT_TYPE, value);
    type = static_cast<SystemClassification::Enum>(value);
    setTo(determined, err == Err_Success);
    return err;
}

Err MEPFamilyConnectorCalculationElectrical::onFinish_() {
    const Err err = MEPFamilyConnectorCalculation::onFinish_();
    if (Element* owner = getElement_(); owner && m_pendingDownstreamCircuit.isChange(m_idDownstreamCircuit)) {
        // The element must be announced as changing before the field is written. If there is no
        // change, it isn't touched at all.
        owner->preTouch();
        m_idDownstreamCircuit = m_pendingDownstreamCircuit.take();
    }
    return err;
}

void MEPFamilyConnectorCalculationElectrical::onReferenceRemoved_(ElementId other) {
    // An invalid id is ignored, as it would equal an unset circuit. The direction is cleared only
    // if it refers to the removed element, so losing another connection doesn't affect it.
    MEPFamilyConnectorDataModifier* data = other.isValid() ? getData() : nullptr;
    ElementId circuit;
    if (data && data->getParam(HYL_CIRCUIT_DIRECTION, circuit) == Err_Success && circuit == other)
        data->setParam(HYL_CIRCUIT_DIRECTION, ElementId());
}

void MEPFamilyConnectorCalculationElectrical::addDeletionParents_(kvo::Set<ElementId>* referenced) const {
    // Only the stored circuit is reported here; a pending one is dropped in updateForDeletion_.
    if (m_idDownstreamCircuit.isValid())
        referenced->insert(m_idDownstreamCircuit);
    MEPFamilyConnectorCalculation::addDeletionParents_(referenced);
}

void MEPFamilyConnectorCalculationElectrical::updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) {
    // The pending circuit has to be dropped as well, or onFinish_ would later store the id of a
    // deleted element.
    m_pendingDownstreamCircuit.forgetIf(isDeleted);
    if (m_idDownstreamCircuit.isValid() && isDeleted(m_idDownstreamCircuit)) {
        getElement_()->preTouch();
        m_idDownstreamCircuit = ElementId();
    }
    MEPFamilyConnectorCalculation::updateForDeletion_(isDeleted);
}
