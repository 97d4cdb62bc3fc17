// What building systems keep with an element that they lay out, such as its centre line.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

class ConnectorId;

class DesignPropertyManager : public AObject {
    A_CLASS(DesignPropertyManager)
public:
    enum class Quantity { SystemClassification, System, Flow, Demand, Section, Direction, Circuit };

    ~DesignPropertyManager() override;
    virtual ElementId centerLineId() const { return m_centerLineId; }
    void setCenterLineId(ElementId id) { m_centerLineId = id; }
    // Left empty when the systems have no name of their own for the element.
    virtual void getName(AString* /*name*/) const {}
    virtual int getFlags() const { return 0; }
    virtual void onConnectorValueChanged(const ConnectorId&, Quantity) {}

private:
    ElementId m_centerLineId;
};
