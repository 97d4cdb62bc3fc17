// What is computed for a connector: the system that it belongs to, what flows through it, and where what sits on its
// duct or pipe has its place. The base is that of ducts and pipes, which keep the values of their connectors.
#pragma once

#include "TovelDB/Connectors/Connector.h"

class HylSystem;

// What the walk through a system has found for one connector. A section reaches from one branch to the next.
struct ConnectorFlow {
    A_RECORD(ConnectorFlow)
public:
    FlowDirectionType::Enum direction = FlowDirectionType::Bidirectional;
    double flow = 0.0, fixtureUnits = 0.0;
    int section = 0;
    bool operator==(const ConnectorFlow&) const = default;
};

class MEPConnectorCalculation : public ConnectorModifier {
    A_CLASS(MEPConnectorCalculation)
public:
    // ---- Values. The flags may be null; they tell that a value was set at the connector or by its system, not
    // computed
    Err getSystemTypeCalculated(SystemClassification::Enum& type, bool* determined, bool withLinkedSystem) const {
        return getSystemTypeCalculated_(type, determined, withLinkedSystem);
    }
    Err getSystemCalculated(ElementId& system, bool storedOnly, bool* determined = nullptr) const {
        return getSystemCalculated_(system, storedOnly, determined);
    }
    Err getDirectionCalculated(FlowDirectionType::Enum& direction, bool* determined = nullptr) const {
        return getDirectionCalculated_(direction, determined);
    }
    Err getLoadCalculated(double& load, LoadConfiguration::Enum* configuration = nullptr,
                          double* flowFactor = nullptr) const {
        return getLoadCalculated_(load, configuration, flowFactor);
    }
    Err getDemandCalculated(double& fixtureUnits, bool* determined = nullptr) const {
        return getDemandCalculated_(fixtureUnits, determined);
    }
    Err getSectionCalculated(int& section, bool* determined = nullptr) const {
        return getSectionCalculated_(section, determined);
    }
    Err getCoefficient(double& coefficient) const { return getCoefficient_(coefficient); }
    Err getVelocityPressure(double& pressure) const { return getVelocityPressure_(pressure); }
    Err getActualFlow(double& flow) const { return getActualFlow_(flow); }
    const Element* getSystem() const;  // of the connector's domain; null when it belongs to none
    void setFlow(const HylSystem* system, const ConnectorFlow& flow) { setFlow_(system, flow); }  // null: of none
    void updateCalculatedParams() { updateCalculatedParamsImpl_(); }  // what was computed becomes what holds

    // ---- What sits on a curve. The place is that of the sitting connector, or of a point given instead
    // The foot on the curve. Err_TakeoffMoved: the nearest end, since the foot lies beyond it. Err_TakeoffNotPlaced:
    // the element has no curve.
    Err findTakeoffPlacementPoint(const Connector* sitting, const Element* curve, XYZ* placement, XYZ* direction,
                                  const XYZ* point = nullptr) const;
    void postTakeoffPlacementPointWarning(const Connector* sitting) const;  // it had to move to the nearest end

protected:
    virtual Err getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined, bool withLinked) const;
    virtual Err getSystemCalculated_(ElementId& system, bool storedOnly, bool* determined) const;
    virtual Err getDirectionCalculated_(FlowDirectionType::Enum& direction, bool* determined) const;
    virtual Err getLoadCalculated_(double& load, LoadConfiguration::Enum* configuration, double* flowFactor) const;
    virtual Err getDemandCalculated_(double& fixtureUnits, bool* determined) const;
    virtual Err getSectionCalculated_(int& section, bool* determined) const;
    virtual Err getCoefficient_(double&) const { return Err_NotFound; }
    virtual Err getVelocityPressure_(double& pressure) const;
    virtual Err getActualFlow_(double& flow) const;
    virtual void setFlow_(const HylSystem* system, const ConnectorFlow& flow);
    virtual void updateCalculatedParamsImpl_() {}

private:
    const ConnectorFlow* findFlow() const;  // null without a duct or pipe
};
