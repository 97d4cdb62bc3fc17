// Values computed for a connector: its system, its flow, and the position of elements on its duct or pipe. The base
// class is for ducts and pipes, which store the values of their connectors.
#pragma once

#include "TovelDB/Connectors/Connector.h"

class HylSystem;

// The result for one connector when a system was traversed. A section is the part between two branches.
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
    // ---- Values. The flags may be null; they are set if the value was specified for the connector or its system, and
    // not computed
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
    const Element* getSystem() const;  // in the connector's domain; null if it has none
    void setFlow(const HylSystem* system, const ConnectorFlow& flow) { setFlow_(system, flow); }  // null: no system
    void updateCalculatedParams() { updateCalculatedParamsImpl_(); }  // commits the computed values

    // ---- Elements on a curve. Positions are those of the element's connector, or of `point` if given
    // Finds the closest point on the curve. Err_TakeoffMoved: it would be beyond an end, so that end is returned.
    // Err_TakeoffNotPlaced: the element has no curve.
    Err findTakeoffPlacementPoint(const Connector* sitting, const Element* curve, XYZ* placement, XYZ* direction,
                                  const XYZ* point = nullptr) const;
    void postTakeoffPlacementPointWarning(const Connector* sitting) const;  // if it was moved to the closest end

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
    const ConnectorFlow* findFlow() const;  // null if the element isn't a duct or pipe
};
