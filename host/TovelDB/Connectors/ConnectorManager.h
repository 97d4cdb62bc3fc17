// The cell that holds the connectors of an element: where ducts, pipes and wires meet it.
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

    // ---- The connectors. Their positions run from 0; indices are numbers that stay with them
    // Makes the connectors that the element's type asks for; false when it asks for none.
    virtual bool createDefaultConnectors() { return false; }
    // Takes the connector over.
    virtual ConnectorId addConnector(Connector* connector, int index);
    Err removeConnector(const ConnectorId& id);  // with its connections; Err_NotFound when there is none
    void removeAt(int position);
    // The new one is where the old one was, with its index and its connections.
    void replaceAt(int position, Owner<Connector> connector);
    void upgradeConnectors();  // those that an older document holds
    int numConnectors() const { return m_connectors.size(); }
    Connector* getAt(int position) const;  // null when there is none
    // `types`: bits of ConnectorType. The connectors stay with the manager.
    void getConnectors(Arr<Connector*>* connectors, int types) const;
    Arr<Connector*> getConnectors(int types) const;
    Connector* getConnectorFromConnectorId(const ConnectorId& id) const;
    int connectorIdToIndex(const ConnectorId& id) const;  // the position; -1 when there is none

    // ---- Connections. `types` are those of the connectors on the other side
    // Where something is joined that comes to a connector: there, or at a place of its own on a surface, which is made
    // for it. Null when there is no room.
    virtual Connector* getSeatFor(const Connector& /*joining*/, Connector* connector) { return connector; }
    // Where the drawing of the element ends towards a connector, in a view that draws it smaller or larger than it is.
    virtual bool getDrawnPlace(const DBView& /*view*/, const Connector& /*connector*/, XYZ* /*place*/) const {
        return false;
    }
    bool isOccupied(int types) const;
    bool isOccupied(const ConnectorId& id, int types) const;
    void getConnectedObjects(const ConnectorId& id, Arr<ElementId>* elements, int types) const;
    Arr<ElementId> getConnectedObjects(int types) const;
    Connector* findConnectorWhereConnected(ElementId other, int types) const;  // the first; null without one
    ConnectorId findConnectorIdWhereConnected(ElementId other, int types) const;
    // Of a manager whose place this one takes: those that lead out of the given elements. Others lose what has no
    // connector here.
    void takeConnectionsOf(const ConnectorManager& former, const kvo::Set<ElementId>& inside);
    void removeAllConnections(int types);
    void removeAllConnections(const ConnectorId& id, int types);
    kvo::Set<ElementId> getPullers() const;  // who may take the element along when they move, near and far
    void getSystems(kvo::Set<ElementId>* systems) const;
    ElementId getSystemTypeId() const;  // -1 without a system that has one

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
    // Whatever is joined here notices the changes.
    void getNonDetermPropChildren(const Element* element, kvo::Set<ElementId>* children) const override;
    Err onFinishStep(Element* element) override;

protected:
    ConnectorManager() = default;

private:
    OwnerArr<Connector> m_connectors;
    OwnerArr<ConnectorManagerModifier> m_modifiers;
};
