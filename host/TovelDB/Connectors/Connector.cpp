#include "TovelDB/Connectors/Connector.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/Element.h"

A_RECORD_DEF(ConnectorId)
A_FIELDS(ConnectorId, 1, A_F(m_elementId), A_F(m_index), A_F(m_type))
A_CLASS_DEF(ConnectorModifier, AObject, A_ABSTRACT)
A_FIELDS(ConnectorModifier, 1, A_F(m_connector))
A_CLASS_DEF(ConnectorPositionModifier, ConnectorModifier, A_ABSTRACT)
A_FIELDS(ConnectorPositionModifier, 1)
A_CLASS_DEF(Connector, AObject, A_CREATE)
A_FIELDS(Connector, 1, A_F(m_owner), A_F(m_type), A_F(m_index), A_F(m_modifiers), A_F(m_refs))

Element* ConnectorModifier::getElement_() const { return m_connector ? m_connector->ownerPtr() : nullptr; }

ConnectorId Connector::connectorId() const {
    return m_owner ? ConnectorId(m_owner->getId(), m_index, m_type) : ConnectorId();
}

ConnectorDomainType::Enum Connector::getDomainType() const {
    for (const ConnectorModifier* modifier : m_modifiers)
        if (modifier->getDomain() != ConnectorDomainType::Undefined)
            return modifier->getDomain();
    return ConnectorDomainType::Undefined;
}

Err Connector::getCoordinateSystem(Trf* frame) const {
    const auto* position = findConnectorModifier<ConnectorPositionModifier>(this);
    const Owner<Trf> found = position ? position->getCoordinateSystem_() : nullptr;
    if (!found)
        return Err_Failure;
    *frame = *found;
    return Err_Success;
}

Err Connector::getOrigin(XYZ* origin) const {
    Trf frame;
    const Err err = getCoordinateSystem(&frame);
    if (err == Err_Success)
        *origin = frame.getOrigin();
    return err;
}

void Connector::addModifier_(Owner<ConnectorModifier>& modifier) {
    if (!modifier)
        return;
    modifier->m_connector = this;
    m_modifiers.append(std::move(modifier));
}

void Connector::addReference_(const ConnectorId& other) {
    m_owner->preTouch();
    m_refs.append(other);
}
