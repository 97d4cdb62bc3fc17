// The cell that holds an element's connectors: the points where ducts, pipes and wires connect to it.
#pragma once

#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManagerModifier.h"
#include "TovelDB/Document/CellInterface.h"

class DBView;

class ConnectorManager : public CellInterface {
    A_CLASS(ConnectorManager)
public:
    explicit ConnectorManager(Element* element) { setElement_(element); }
    ~ConnectorManager() override;

    // ---- Connectors. Positions are consecutive from 0; indices are permanent numbers
    // Creates the connectors that the element's type defines; false if it defines none.
    virtual bool createDefaultConnectors() { return false; }
    // Takes ownership of the connector.
    virtual ConnectorId addConnector(Connector* connector, int index);
    Err removeConnector(const ConnectorId& id);  // and its connections; Err_NotFound if it doesn't exist
    void removeAt(int position);
    // The new connector takes over the position, index and connections of the old one.
    void replaceAt(int position, Owner<Connector> connector);
    void upgradeConnectors();  // converts connectors from older documents
    int numConnectors() const { return m_connectors.size(); }
    Connector* getAt(int position) const;  // null if there is none
    // `types`: bits of ConnectorType. The manager keeps ownership.
    void getConnectors(Arr<Connector*>* connectors, int types) const;
    Arr<Connector*> getConnectors(int types) const;
    Connector* getConnectorFromConnectorId(const ConnectorId& id) const;
    int connectorIdToIndex(const ConnectorId& id) const;  // the position; -1 if there is none

    // ---- Connections. `types` refers to the connectors on the other side
    // The connector that `joining` is actually connected to: `connector` itself, or on a surface one created for it.
    // Null if there is no room.
    virtual Connector* getSeatFor(const Connector& /*joining*/, Connector* connector) { return connector; }
    // The point where the element's drawing ends towards a connector, in a view that draws it smaller or larger than
    // its real size.
    virtual bool getDrawnPlace(const DBView& /*view*/, const Connector& /*connector*/, XYZ* /*place*/) const {
        return false;
    }
    bool isOccupied(int types) const;
    bool isOccupied(const ConnectorId& id, int types) const;
    void getConnectedObjects(const ConnectorId& id, Arr<ElementId>* elements, int types) const;
    Arr<ElementId> getConnectedObjects(int types) const;
    Connector* findConnectorWhereConnected(ElementId other, int types) const;  // the first; null if there is none
    ConnectorId findConnectorIdWhereConnected(ElementId other, int types) const;
    // Takes over the connections of a manager that this one replaces, except those to elements in `inside`. Where no
    // connector here matches, the other element is disconnected.
    void takeConnectionsOf(const ConnectorManager& former, const kvo::Set<ElementId>& inside);
    void removeAllConnections(int types);
    void removeAllConnections(const ConnectorId& id, int types);
    void getSystems(kvo::Set<ElementId>* systems) const;
    ElementId getSystemTypeId() const;  // -1 if no system has a type

    const OwnerArr<ConnectorManagerModifier>& getModifiers() const { return m_modifiers; }
    void addModifier_(Owner<ConnectorManagerModifier>& modifier);

    void fieldsReplaced_() override;

    // ---- CellInterface
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    bool propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                       int mode) const override;
    // Connected elements are notified of changes.
    void getNonDetermPropChildren(const Element* element, kvo::Set<ElementId>* children) const override;
    Err onFinishStep(Element* element) override;

protected:
    ConnectorManager() = default;

private:
    OwnerArr<Connector> m_connectors;
    OwnerArr<ConnectorManagerModifier> m_modifiers;
};
