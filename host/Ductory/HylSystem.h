// A duct or pipe system, or an electrical circuit, with its members and its source. The members are connected to its
// only logical connector.
//
// Flows in ducts and pipes are updated whenever connected elements change (SystemFlows.h). If they can't be calculated,
// because there is no source or because of a loop, the system reports this.
//
// A power circuit has a voltage and a number of poles (HYL_ELEC_VOLTAGE, HYL_ELEC_NUMBER_OF_POLES). They are taken from
// its first member, and members without fixed values adopt them.
#pragma once

#include "TovelDB/Connectors/ConnectorEnumerations.h"
#include "TovelDB/Document/Element.h"

class Connector;

class HylSystem : public Element {
    A_CLASS(HylSystem)
public:
    HylSystem(ADocument* doc, ConnectorDomainType::Enum domain, SystemClassification::Enum classification,
              const AString& name);
    ~HylSystem() override;

    ConnectorDomainType::Enum getDomain() const { return m_domain; }
    SystemClassification::Enum getClassification() const { return m_classification; }
    // The source must be added, too, because the connected elements are found from there. Err_InvalidInput for another
    // domain, and Err_NotFound if an earlier call has removed the connector.
    Err addMember(Connector* connector);
    // The element that supplies the system, such as a panel, boiler or fan. It can't be removed.
    ElementId getSourceId() const { return m_sourceId; }
    void setSourceId(ElementId id);
    bool isSource(ElementId id) const { return id.isValid() && id == m_sourceId; }
    bool isPowerCircuit() const;
    bool isAsyncSolved() const { return false; }  // flows are updated immediately

    enum class FlowState : int { Known, NoSource, Ring };  // NoSource: there are members, but no source
    FlowState getFlowState() const { return m_flowState; }
    double getFlow() const { return m_flow; }                             // total of all consumers
    const Arr<ElementId>& getElementIds() const { return m_elementIds; }  // reached from its source, in ascending order
    void updateFlows();

    // The systems supplied by an element, and those that it belongs to.
    static Arr<ElementId> getDependentSystems(const ConnectorManager& connectors);
    static Arr<ElementId> getParentSystems(const ConnectorManager& connectors);

    // Element
    const AString& getName(AString* name) const override;
    void onSetName(const AString& name) override;
    const ConnectorManager* getConnectorManager() const override;
    ConnectorManager* getConnectorManagerForWrite() override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;
    bool isParameterModifiableImpl(ElementId paramId) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    HylSystem() = default;

private:
    bool isCircuitParam(ElementId param) const;
    bool carriesFlow() const;
    Arr<ElementId> getFlowParams() const;
    bool lacksSource(bool hasSource) const;
    void postFlowState() const;

    ConnectorDomainType::Enum m_domain = ConnectorDomainType::Undefined;
    SystemClassification::Enum m_classification = SystemClassification::Undefined;
    AString m_name;
    ElementId m_sourceId;
    Owner<ConnectorManager> m_oConnectors;
    Arr<ElementId> m_elementIds;
    FlowState m_flowState = FlowState::Known;
    double m_flow = 0.0, m_fixtureUnits = 0.0;
};
