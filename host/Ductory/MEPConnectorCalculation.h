// What is computed for a connector: the system that it belongs to, what flows through it, and where what sits on its
// duct or pipe has its place. The base has no values of its own.
#pragma once

#include "TovelDB/Connectors/Connector.h"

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
    Err getCoefficient(double& coefficient) const { return getCoefficient_(coefficient); }
    Err getVelocityPressure(double& pressure) const { return getVelocityPressure_(pressure); }
    Err getActualFlow(double& flow) const { return getActualFlow_(flow); }
    const Element* getSystem() const;  // of the connector's domain; null when it belongs to none
    void updateCalculatedParams() { updateCalculatedParamsImpl_(); }  // what was computed becomes what holds

    // ---- What sits on a curve. The place is that of the sitting connector, or of a point given instead
    // 0: the foot on the curve. 14: the nearest end, since the foot lies beyond it. 27: the element has no curve.
    Err findTakeoffPlacementPoint(const Connector* sitting, const Element* curve, XYZ* placement, XYZ* direction,
                                  const XYZ* point = nullptr) const;
    void postTakeoffPlacementPointWarning(const Connector* sitting) const;  // it had to move to the nearest end

protected:
    virtual Err getSystemTypeCalculated_(SystemClassification::Enum&, bool*, bool) const { return Err_NotFound; }
    virtual Err getSystemCalculated_(ElementId&, bool, bool*) const { return Err_NotFound; }
    virtual Err getDirectionCalculated_(FlowDirectionType::Enum&, bool*) const { return Err_NotFound; }
    virtual Err getLoadCalculated_(double&, LoadConfiguration::Enum*, double*) const { return Err_NotFound; }
    virtual Err getDemandCalculated_(double&, bool*) const { return Err_NotFound; }
    virtual Err getSectionCalculated_(int&, bool*) const { return Err_NotFound; }
    virtual Err getCoefficient_(double&) const { return Err_NotFound; }
    virtual Err getVelocityPressure_(double&) const { return Err_NotFound; }
    virtual Err getActualFlow_(double&) const { return Err_NotFound; }
    virtual void updateCalculatedParamsImpl_() {}
};
