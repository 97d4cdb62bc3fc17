// A point where a duct, pipe, wire or cable tray connects to an element. Its modifiers define its domain and position.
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
    // Whether both refer to the same connector. Types are ignored, because in queries the type is a mask.
    bool names(const ConnectorId& other) const { return m_elementId == other.m_elementId && m_index == other.m_index; }
    bool operator==(const ConnectorId&) const = default;

    ElementId m_elementId;
    int m_index = -1;  // assigned by the element; not the position in the manager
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
    ADocument* getDocument() const;  // null while the owner isn't in a document

    ConnectorDomainType::Enum getDomainType() const;
    Err getCoordinateSystem(Trf* frame) const;
    Err getOrigin(XYZ* origin) const;
    Err setOrigin(const XYZ& origin);
    // Settles earlier calls (EarlierCalls.h). They may have given the element another type: returns false if this
    // connector has been deleted.
    bool outlastsEarlierCalls() const;
    Owner<ParameterValue> getParameterValue(ElementId param) const;  // null if no modifier has the parameter

    void addModifier_(Owner<ConnectorModifier>& modifier);
    void removeModifier(const ConnectorModifier* modifier);
    const OwnerArr<ConnectorModifier>& getModifiers() const { return m_modifiers; }

    // ---- Connections: both connectors store each other's id and type
    const Arr<ConnectorId>& getAllRefs() const { return m_refs; }
    // Moves this connector's element to the other. Err_AlreadyPresent if they are already joined; Err_InvalidInput if
    // they belong to the same element or to different domains. On a surface, each connection gets its own connector.
    Err addRef(Connector* other);
    void removeRef(const ConnectorId& other);
    void removeAllRefs(int types = ConnectorType::MaskAll);
    void forgetRef(const ConnectorId& other);  // on this side only, when the other one was deleted or reconnected

    // Converts a connector from an older document to the current form. Null if there is nothing to convert, or on
    // failure.
    virtual Owner<Connector> upgradeConnectorWithModifier() { return nullptr; }

    void fieldsReplaced_() override;

protected:
    Connector() = default;

private:
    friend class ConnectorManager;
    void nameRef(const ConnectorId& other);
    void makeRoomFor(const Element& joining);
    Connector* findOther(const ConnectorId& ref) const;  // null if it was deleted
    Connector* findSeatFor(const Connector& joining);

    Element* m_owner = nullptr;
    ConnectorType::Enum m_type = ConnectorType::End;
    int m_index = -1;
    OwnerArr<ConnectorModifier> m_modifiers;
    Arr<ConnectorId> m_refs;
};

// The first modifier of the given class, or null.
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
