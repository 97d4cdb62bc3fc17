// A place where a duct, pipe, wire or tray meets an element. Its modifiers say what it carries and where it stands.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"
#include "TovelDB/Connectors/ConnectorModifier.h"

class ADocument;
class Element;
class ParameterValue;

class ConnectorId {
    A_RECORD(ConnectorId)
public:
    ConnectorId() = default;
    ConnectorId(ElementId elementId, int index, int type) : m_elementId(elementId), m_index(index), m_type(type) {}
    bool isValid() const { return m_elementId.isValid() && m_index >= 0; }
    // The same connector, whatever is said of its type: in a question the type is a mask.
    bool names(const ConnectorId& other) const { return m_elementId == other.m_elementId && m_index == other.m_index; }
    bool operator==(const ConnectorId&) const = default;

    ElementId m_elementId;
    int m_index = -1;  // a number that the element gives it, not its position in the manager
    int m_type = ConnectorType::None;
};

class Connector : public AObject {
    A_CLASS(Connector)
public:
    Connector(Element* owner, ConnectorType::Enum type) : m_owner(owner), m_type(type) {}
    ~Connector() override;

    ConnectorId connectorId() const;
    ConnectorType::Enum connectorType() const { return m_type; }
    Element* ownerPtr() const { return m_owner; }
    ElementId ownerId() const { return connectorId().m_elementId; }
    ADocument* getDocument() const;  // null while the owner is in none

    ConnectorDomainType::Enum getDomainType() const;
    Err getCoordinateSystem(Trf* frame) const;
    Err getOrigin(XYZ* origin) const;
    Err setOrigin(const XYZ& origin);
    Owner<ParameterValue> getParameterValue(ElementId param) const;  // null when no modifier knows it

    void addModifier_(Owner<ConnectorModifier>& modifier);
    void removeModifier(const ConnectorModifier* modifier);
    const OwnerArr<ConnectorModifier>& getModifiers() const { return m_modifiers; }

    // ---- What it is joined to: both name each other, each with the type of the other
    const Arr<ConnectorId>& getAllRefs() const { return m_refs; }
    // This one's element comes to the other. Err_AlreadyPresent when they are joined already, Err_InvalidInput when
    // they belong to one element, or one to a pipe and the other to a wire. On a surface each thing is joined to a
    // connector of its own.
    Err addRef(Connector* other);
    void removeRef(const ConnectorId& other);
    void removeAllRefs(int types = ConnectorType::MaskAll);
    void forgetRef(const ConnectorId& other);  // on this side only: the other one has gone, or names somebody else

    // What older documents hold makes a connector of today from itself; null for the others, and when it cannot.
    virtual Owner<Connector> upgradeConnectorWithModifier() { return nullptr; }

    void fieldsReplaced_() override;

protected:
    Connector() = default;

private:
    friend class ConnectorManager;
    void nameRef(const ConnectorId& other);
    void makeRoomFor(const Element& joining);
    Connector* findOther(const ConnectorId& ref) const;  // null when it has gone
    Connector* findSeatFor(const Connector& joining);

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
template <class T>
T* findConnectorModifier(Connector* connector) {
    return const_cast<T*>(findConnectorModifier<T>(const_cast<const Connector*>(connector)));
}
