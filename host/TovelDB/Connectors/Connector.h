// A place where a duct, pipe, wire or tray meets an element. Its modifiers say what it carries and where it stands.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"

class Connector;
class Element;

class ConnectorId {
    A_RECORD(ConnectorId)
public:
    ConnectorId() = default;
    ConnectorId(ElementId elementId, int index, int type) : m_elementId(elementId), m_index(index), m_type(type) {}
    bool isValid() const { return m_elementId.isValid() && m_index >= 0; }
    bool operator==(const ConnectorId&) const = default;

    ElementId m_elementId;
    int m_index = -1;  // among the connectors of the element
    int m_type = ConnectorType::None;
};

class ConnectorModifier : public AObject {
    A_CLASS(ConnectorModifier)
public:
    Connector* getConnector_() const { return m_connector; }
    Element* getElement_() const;
    ConnectorDomainType::Enum getDomain() const { return getDomain_(); }

protected:
    virtual ConnectorDomainType::Enum getDomain_() const { return ConnectorDomainType::Undefined; }

private:
    friend class Connector;
    Connector* m_connector = nullptr;
};

class ConnectorPositionModifier : public ConnectorModifier {
    A_CLASS(ConnectorPositionModifier)
public:
    // Z points out of the element. Null when the connector has no place.
    virtual Owner<Trf> getCoordinateSystem_() const { return nullptr; }
};

class Connector : public AObject {
    A_CLASS(Connector)
public:
    Connector(Element* owner, ConnectorType::Enum type) : m_owner(owner), m_type(type) {}

    ConnectorId connectorId() const;
    ConnectorType::Enum connectorType() const { return m_type; }
    Element* ownerPtr() const { return m_owner; }
    ConnectorDomainType::Enum getDomainType() const;  // what the first modifier with a domain says
    Err getCoordinateSystem(Trf* frame) const;
    Err getOrigin(XYZ* origin) const;

    void addModifier_(Owner<ConnectorModifier>& modifier);
    const OwnerArr<ConnectorModifier>& getModifiers() const { return m_modifiers; }

    // The connectors that this one is joined to. They must be told too.
    const Arr<ConnectorId>& getAllRefs() const { return m_refs; }
    void addReference_(const ConnectorId& other);

private:
    friend class ConnectorManager;
    Connector() = default;

    Element* m_owner = nullptr;
    ConnectorType::Enum m_type = ConnectorType::End;
    int m_index = -1;
    OwnerArr<ConnectorModifier> m_modifiers;
    Arr<ConnectorId> m_refs;
};

// The first modifier of a class; null without one.
template <class T>
const T* findConnectorModifier(const Connector* connector) {
    if (connector)
        for (const ConnectorModifier* modifier : connector->getModifiers())
            if (const T* found = asKindOf<T>(modifier))
                return found;
    return nullptr;
}
