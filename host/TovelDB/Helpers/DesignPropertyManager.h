// Data that building systems store with the elements they lay out, such as the centre line.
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
    // Leaves `name` empty if the systems have no special name for the element.
    virtual void getName(AString* /*name*/) const {}
    virtual int getFlags() const { return 0; }
    virtual void onConnectorValueChanged(const ConnectorId&, Quantity) {}

private:
    ElementId m_centerLineId;
};
