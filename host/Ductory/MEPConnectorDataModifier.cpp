/*
 * Reads a connector's size from its parameters and keeps values that are to be written later. A
 * value is only accepted if a derived class both enables delayed writes and lists the parameter,
 * as the base class does neither.
 */
#include "Ductory/MEPConnectorDataModifier.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParameterValue.h"

A_CLASS_DEF(MEPConnectorDataModifier, ConnectorModifier, A_ABSTRACT)
A_FIELDS(MEPConnectorDataModifier, 1, A_F(m_delayedWrites))

double MEPConnectorDataModifier::getLength(ElementId param) const {
    // A result of 0 can also mean that the parameter is missing or isn't a double.
    const Owner<ParameterValue> value = getParameterValue_(param);
    return value && value->isDouble() ? value->asDouble() : 0.0;
}

double MEPConnectorDataModifier::width() const { return getLength(CONNECTOR_WIDTH); }
double MEPConnectorDataModifier::height() const { return getLength(CONNECTOR_HEIGHT); }
double MEPConnectorDataModifier::radius() const { return getLength(CONNECTOR_RADIUS); }
double MEPConnectorDataModifier::diameter() const { return getLength(CONNECTOR_DIAMETER); }

// ---- Delayed writes --------------------------------------------------------------------------------------------

bool MEPConnectorDataModifier::isSupportedDelayedWriteParam_(ElementId param) const {
    kvo::Set<ElementId> params;
    getSupportedDelayedWriteParams_(&params);
    return supportsDelayedWriteParams_() && params.contains(param);
}

Err MEPConnectorDataModifier::setDelayedWriteParam(ElementId param, const ParameterValue* value) {
    Element* owner = getElement_();
    if (!owner || !value || !isSupportedDelayedWriteParam_(param))
        return Err_NotApplicable;
    // The owner is told before the map changes, and the atom is marked afterwards. A second value
    // for the same parameter replaces the first.
    owner->preTouch();
    m_delayedWrites[param] = value->asStorage();
    owner->markAtomTouched(AtomType::DelayedParamWrites);
    return Err_Success;
}

void MEPConnectorDataModifier::clearDelayedWriteParams() {
    // With nothing to clear, the owner isn't touched.
    if (m_delayedWrites.empty())
        return;
    getElement_()->preTouch();
    m_delayedWrites.clear();
}
