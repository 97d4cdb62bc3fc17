// The cell that holds the connectors of an element: where ducts, pipes and wires meet it.
#pragma once

#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Document/CellInterface.h"

class ConnectorManager : public CellInterface {
    A_CLASS(ConnectorManager)
public:
    ~ConnectorManager() override;

    // Makes the connectors that the element's type asks for; false when it asks for none.
    virtual bool createDefaultConnectors() { return false; }
    // Takes the connector over.
    virtual ConnectorId addConnector(Connector* connector, int index);

    int numConnectors() const { return m_connectors.size(); }
    Connector* getAt(int position) const;  // null when there is none
    // `types`: bits of ConnectorType. The connectors stay with the manager.
    void getConnectors(Arr<Connector*>* connectors, int types) const;
    virtual void getSystems(kvo::Set<ElementId>*) const {}
    // `types` are those of the connectors on the other side.
    bool isOccupied(const ConnectorId& id, int types) const;
    void getConnectedObjects(const ConnectorId& id, Arr<ElementId>* elements, int types) const;
    // What the element's place depends on because of its connectors.
    virtual void getComputeTrfParents(Arr<Atom>*) const {}
    virtual void addModifier_(Owner<ConnectorModifier>&) {}  // takes it over where modifiers are kept

protected:
    ConnectorManager() = default;
    explicit ConnectorManager(Element* element) { setElement_(element); }

private:
    OwnerArr<Connector> m_connectors;
};
