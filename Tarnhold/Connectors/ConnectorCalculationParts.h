// Helpers shared by the MEPFamilyConnectorCalculation sources; there is one source per domain.
#pragma once

#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/ParameterValue.h"

using Quantity = DesignPropertyManager::Quantity;

// For optional results: callers pass null for what they don't need.
inline void setTo(bool* out, bool value) {
    if (out)
        *out = value;
}

void checkSystemType(const char* signature, SystemClassification::Enum type);
void checkDirection(const char* signature, FlowDirectionType::Enum direction);
// Reads a setting of this or another connector; false without a value. -1 means not set.
bool readSetting(const Owner<ParameterValue>& value, const char* warning, int* setting);

// First of two steps: the value is only kept as pending here, and commit stores it later. Without
// an element the value is still kept, but nothing is marked as touched.
template <class T>
Err MEPFamilyConnectorCalculation::setPending(PendingValue<T>& pending, const T& value, const T& committed) {
    Element* owner = getElement_();
    // An unchanged value leaves here, before the touch, so it doesn't mark the connector as
    // calculated.
    if (!pending.set(value, committed, owner))
        return Err_NothingToChange;
    if (owner)
        owner->markAtomTouched(AtomType::ConnectorCalculated, getConnector_()->connectorId().m_index);
    return Err_Success;
}

// Second step. False means that nothing was stored, either for lack of an element or because the
// pending value is no change.
template <class T>
bool MEPFamilyConnectorCalculation::commit(PendingValue<T>& pending, T* committed, Quantity quantity) {
    Element* owner = getElement_();
    if (!owner || !pending.isChange(*committed))
        return false;
    // The element has to be told before the committed value is overwritten, and the property
    // manager afterwards, when the new value can be read.
    owner->preTouch();
    *committed = pending.take();
    if (DesignPropertyManager* properties = owner->getDesignPropertyManagerForWrite())
        properties->onConnectorValueChanged(getConnector_()->connectorId(), quantity);
    return true;
}
