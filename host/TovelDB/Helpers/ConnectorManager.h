// The cell that holds the connectors of an element: where ducts, pipes and wires meet it. The base has none.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class Connector;
class ConnectorId;
class ConnectorModifier;

class ConnectorManager : public CellInterface {
    A_CLASS(ConnectorManager)
public:
    ~ConnectorManager() override;

    // Makes the connectors that the element's type asks for; false when it asks for none.
    virtual bool createDefaultConnectors() { return false; }

    virtual int numConnectors() const { return 0; }
    virtual Connector* getAt(int /*index*/) const { return nullptr; }
    // `types`: bits of ConnectorType. The connectors stay with the manager.
    virtual void getConnectors(Arr<Connector*>*, int /*types*/) const {}
    virtual void getSystems(kvo::Set<ElementId>*) const {}
    virtual bool isOccupied(const ConnectorId&, int /*types*/) const { return false; }
    virtual void getConnectedObjects(const ConnectorId&, Arr<ElementId>*, int /*types*/) const {}
    // What the element's place depends on because of its connectors.
    virtual void getComputeTrfParents(Arr<Atom>*) const {}
    virtual void addModifier_(Owner<ConnectorModifier>&) {}  // takes it over where modifiers are kept

protected:
    ConnectorManager() = default;
    explicit ConnectorManager(Element* element) { setElement_(element); }
};
