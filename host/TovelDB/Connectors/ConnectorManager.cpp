#include "TovelDB/Connectors/ConnectorManager.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(ConnectorManager, CellInterface, A_ABSTRACT)
A_FIELDS(ConnectorManager, 1, A_F(m_connectors))

ConnectorManager::~ConnectorManager() = default;

ConnectorId ConnectorManager::addConnector(Connector* connector, int index) {
    preTouchElement();
    connector->m_index = index;
    m_connectors.append(connector);
    return connector->connectorId();
}

Connector* ConnectorManager::getAt(int position) const {
    return position >= 0 && position < m_connectors.size() ? m_connectors[position] : nullptr;
}

void ConnectorManager::getConnectors(Arr<Connector*>* connectors, int types) const {
    for (Connector* connector : m_connectors)
        if (connector->connectorType() & types)
            connectors->append(connector);
}

void ConnectorManager::getConnectedObjects(const ConnectorId& id, Arr<ElementId>* elements, int types) const {
    for (const Connector* connector : m_connectors)
        if (connector->connectorId() == id)
            for (const ConnectorId& other : connector->getAllRefs())
                if ((other.m_type & types) && getDocument_()->getElement(other.m_elementId))
                    elements->append(other.m_elementId);
}

bool ConnectorManager::isOccupied(const ConnectorId& id, int types) const {
    Arr<ElementId> elements;
    getConnectedObjects(id, &elements, types);
    return !elements.empty();
}
