// A system of ducts or pipes, or a circuit: what belongs to it, and what feeds it. Its members are joined to its one
// logical connector.
//
// What flows through ducts and pipes follows each change of what they join (SystemFlows.h). The system says so when it
// can't be calculated: without a source, and where they form a ring.
//
// A power circuit has a voltage and a number of poles (HYL_ELEC_VOLTAGE, HYL_ELEC_NUMBER_OF_POLES). It takes those of
// its first member, and members whose family leaves them open follow it.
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
    // That of the source, too: from there the system finds all that is connected. Err_InvalidInput for another domain.
    Err addMember(Connector* connector);
    // What feeds the system: a panel, a boiler, a fan. It cannot be taken out.
    ElementId getSourceId() const { return m_sourceId; }
    void setSourceId(ElementId id);
    bool isSource(ElementId id) const { return id.isValid() && id == m_sourceId; }
    bool isPowerCircuit() const;
    bool isAsyncSolved() const { return false; }  // flows are there as soon as they are set

    enum class FlowState : int { Known, NoSource, Ring };  // NoSource: members are connected, and nothing feeds them
    FlowState getFlowState() const { return m_flowState; }
    double getFlow() const { return m_flow; }                             // of all its consumers
    const Arr<ElementId>& getElementIds() const { return m_elementIds; }  // that its source reaches, ascending
    void updateFlows();

    // The systems that an element feeds, and those that it belongs to.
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
