// Computed values of a component's connector. Settings made by the user, on this connector or the one linked to it,
// take precedence over the stored values.
//
// An analysis can set new values at any time. They are visible immediately, but only stored at the end of the
// regeneration. Setters may return Err_NothingToChange.
#pragma once

#include "Connectors/PendingValue.h"
#include "Ductory/MEPConnectorCalculation.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"

// Holds the computed values of a connector in one class per domain. Most values exist twice: a
// setter puts a new one into a PendingValue, and commit() later moves it to the stored member at
// the end of the regeneration. Getters look at settings first, then at the pending value, then at
// the stored one. Ducts and pipes share this logic in a template that reaches the members of the
// domain class through self(). A domain overrides the setters it supports, and the rest report
// Err_NotImplemented.
class MEPFamilyConnectorDataModifier;

class MEPFamilyConnectorCalculation : public MEPConnectorCalculation {
    A_CLASS(MEPFamilyConnectorCalculation)
public:
    ConnectorDomainType::Enum getDomainType() const { return getDomainType_(); }
    double getVelocityPressureImpl() const { return m_velocityPressureImpl; }
    void setVelocityPressureImpl(double pressure) { m_velocityPressureImpl = pressure; }

    // Err_NotImplemented if the domain has no such value.
    virtual Err setSystemTypeCalculated(SystemClassification::Enum) { return Err_NotImplemented; }
    virtual Err setDirectionCalculated(FlowDirectionType::Enum) { return Err_NotImplemented; }
    virtual Err setSystemCalculated(const ElementId&) { return Err_NotImplemented; }
    virtual Err setLoadCalculated(const double&) { return Err_NotImplemented; }
    // Overridden for pipes but not for ducts. The shared setFlow_() calls it for both and ignores
    // the result, so for a duct the call ends here without effect.
    virtual Err setDemandCalculated(const double&) { return Err_NotImplemented; }
    virtual Err setSectionCalculated(int) { return Err_NotImplemented; }
    // Differs from the other setters: the override for ducts and pipes writes the stored value at
    // once, without a pending one.
    virtual Err setCoefficient(const double&) { return Err_NotImplemented; }
    virtual Err getCoefficientInternal(double&) const { return Err_NotImplemented; }

protected:
    virtual ConnectorDomainType::Enum getDomainType_() const = 0;
    // Callers must test for null. The getters then return Err_Failure, and the updates stop early.
    MEPFamilyConnectorDataModifier* getData() const;  // null, with a warning, if it is missing

    // `committed` is the stored value.
    template <class T>
    Err setPending(PendingValue<T>& pending, const T& value, const T& committed);
    // The result lets the caller limit its follow-up work to real changes, such as writing a
    // parameter of the element.
    template <class T>
    bool commit(PendingValue<T>& pending, T* committed, DesignPropertyManager::Quantity quantity);  // true if changed

private:
    // Used by pipes, which refresh it at the end of their update and return it from
    // getVelocityPressure_(). While it is still 0, a pressure drop can't be turned into a
    // coefficient. The duct class calculates its pressure on request instead.
    double m_velocityPressureImpl = 0.0;
};

// Keeps a system type and nothing else, so setting a direction, flow, system or section on it
// returns Err_NotImplemented.
class MEPFamilyConnectorCalculationCtc : public MEPFamilyConnectorCalculation {
    A_CLASS(MEPFamilyConnectorCalculationCtc)
public:
    MEPFamilyConnectorCalculationCtc() = default;
    explicit MEPFamilyConnectorCalculationCtc(SystemClassification::Enum systemType);
    Err setSystemTypeCalculated(SystemClassification::Enum type) override;

protected:
    Err onFinish_() override;
    Err getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined, bool withLinked) const override;
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::CableTrayConduit; }

private:
    PendingValue<SystemClassification::Enum> m_pendingSystemType;
    SystemClassification::Enum m_eSystemType = SystemClassification::Undefined;
};

// Keeps the id of a circuit. Because that is a reference to another element, the class also takes
// part in deletion and in the removal of references.
class MEPFamilyConnectorCalculationElectrical : public MEPFamilyConnectorCalculation {
    A_CLASS(MEPFamilyConnectorCalculationElectrical)
public:
    MEPFamilyConnectorCalculationElectrical() = default;
    explicit MEPFamilyConnectorCalculationElectrical(const ElementId& circuit) : m_idDownstreamCircuit(circuit) {}
    ElementId getCircuitDirectionCalculated() const;  // -1 without one
    Err setCircuitDirectionCalculated(const ElementId& circuit);

protected:
    void addDeletionParents_(kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) override;
    Err onFinish_() override;
    void onReferenceRemoved_(ElementId other) override;
    Err getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined, bool withLinked) const override;
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::Electrical; }

private:
    PendingValue<ElementId> m_pendingDownstreamCircuit;
    ElementId m_idDownstreamCircuit;
};

// Common to ducts and pipes. The values are members of the domain classes, because they are stored there.
template <class Self>
class MEPFamilyFlowCalculation : public MEPFamilyConnectorCalculation {
public:
    Err setSystemTypeCalculated(SystemClassification::Enum type) override;
    Err setDirectionCalculated(FlowDirectionType::Enum direction) override;
    Err setSystemCalculated(const ElementId& system) override;
    Err setLoadCalculated(const double& flow) override;
    Err setSectionCalculated(int section) override;
    // Takes effect immediately, so it must not be called from code that may not modify the
    // element.
    Err setCoefficient(const double& coefficient) override;

protected:
    void addDeletionParents_(kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) override;
    void onReferenceAdded_(const ConnectorId& other) override;
    void onReferenceRemoved_(ElementId other) override;
    // With storedOnly the connector's actual system is not consulted. The result can still be a
    // pending id, not just the committed one.
    Err getSystemCalculated_(ElementId& system, bool storedOnly, bool* determined) const override;
    // Passing `determined` changes the search as well as reporting on it: the type of the
    // connector's own system is then skipped.
    Err getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined, bool withLinked) const override;
    Err getDirectionCalculated_(FlowDirectionType::Enum& direction, bool* determined) const override;
    Err getLoadCalculated_(double& load, LoadConfiguration::Enum* configuration, double* flowFactor) const override;
    Err getSectionCalculated_(int& section, bool* determined) const override;
    Err getCoefficient_(double& coefficient) const override;
    // Entry point for the results of a system's calculation. It passes each part of the flow to
    // its setter and then updates the coefficient.
    void setFlow_(const HylSystem* system, const ConnectorFlow& flow) override;

    // Flow and section are left to the domain class, because a new flow has different consequences
    // for ducts and pipes.
    void commitSystem();  // type, direction and system
    // Keeps the old coefficient if a new one can't be determined.
    void updateCoefficient();

private:
    // The cast is valid only if Self is the class that derives from this template, as in the two
    // classes below. Any other argument would compile but lead to undefined behavior.
    Self& self() { return static_cast<Self&>(*this); }
    const Self& self() const { return static_cast<const Self&>(*this); }
};

// Adds what is specific to ducts: the loss methods, and a velocity pressure that depends on size,
// lining and flow.
class MEPFamilyConnectorCalculationHvac : public MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationHvac> {
    A_CLASS(MEPFamilyConnectorCalculationHvac)
public:
    MEPFamilyConnectorCalculationHvac() = default;
    MEPFamilyConnectorCalculationHvac(double flow, double coefficient, const ElementId& system,
                                      SystemClassification::Enum systemType, FlowDirectionType::Enum direction,
                                      int section);
    Err getCoefficientInternal(double& coefficient) const override;

protected:
    Err getVelocityPressure_(double& pressure) const override;
    void updateCalculatedParamsImpl_() override;
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::Hvac; }

private:
    // The shared template reads and writes the private members below through self().
    friend class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationHvac>;
    // The pending values are not in the list of stored fields, so whatever is not committed is not
    // saved.
    PendingValue<double> m_pendingFlow;
    PendingValue<FlowDirectionType::Enum> m_pendingDirection;
    PendingValue<SystemClassification::Enum> m_pendingSystemType;
    PendingValue<ElementId> m_pendingSystemId;
    PendingValue<int> m_pendingSection;
    // Has no pending counterpart, see setCoefficient().
    double m_dCoefficient = 0.0;
    double m_dFlow = 0.0;
    // Bidirectional stands for a direction that is still open, and it is never reported as
    // determined when it comes from here.
    FlowDirectionType::Enum m_eDirection = FlowDirectionType::Bidirectional;
    SystemClassification::Enum m_eSystemType = SystemClassification::Undefined;
    // Invalid while the connector has no system. The flow is then not written to the element's
    // parameter.
    ElementId m_idSystem;
    int m_nSection = 0;
};

// Adds the demand in fixture units and the actual flow that results from flow and demand.
class MEPFamilyConnectorCalculationPiping : public MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationPiping> {
    A_CLASS(MEPFamilyConnectorCalculationPiping)
public:
    MEPFamilyConnectorCalculationPiping() = default;
    MEPFamilyConnectorCalculationPiping(double flow, double demand, double coefficient, const ElementId& system,
                                        SystemClassification::Enum systemType, FlowDirectionType::Enum direction,
                                        int section);
    Err setDemandCalculated(const double& demand) override;
    Err getCoefficientInternal(double& coefficient) const override;

protected:
    Err getDemandCalculated_(double& demand, bool* determined) const override;
    Err getVelocityPressure_(double& pressure) const override;
    Err getActualFlow_(double& flow) const override;
    void updateCalculatedParamsImpl_() override;
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::Piping; }

private:
    friend class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationPiping>;
    // Works on the stored members, so the pending type, system, demand and flow must be committed
    // first.
    double computeActualFlow() const;

    PendingValue<double> m_pendingDemand;
    PendingValue<double> m_pendingFlow;
    PendingValue<FlowDirectionType::Enum> m_pendingDirection;
    PendingValue<SystemClassification::Enum> m_pendingSystemType;
    PendingValue<ElementId> m_pendingSystemId;
    PendingValue<int> m_pendingSection;
    // Derived from the other values during the update. It has no setter and is not a constructor
    // argument, so it is 0 until then.
    double m_dActualFlow = 0.0;
    double m_dCoefficient = 0.0;
    double m_dDemand = 0.0;
    double m_dFlow = 0.0;
    FlowDirectionType::Enum m_eDirection = FlowDirectionType::Bidirectional;
    SystemClassification::Enum m_eSystemType = SystemClassification::Undefined;
    ElementId m_idSystem;
    int m_nSection = 0;
};
