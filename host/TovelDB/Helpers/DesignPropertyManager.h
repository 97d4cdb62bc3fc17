// What building systems keep with an element that they lay out, such as its centre line.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"

class DesignPropertyManager : public AObject {
    A_CLASS(DesignPropertyManager)
public:
    ~DesignPropertyManager() override;
    ElementId centerLineId() const { return m_centerLineId; }
    void setCenterLineId(ElementId id) { m_centerLineId = id; }
    // Left empty when the systems have no name of their own for the element.
    virtual void getName(AString* /*name*/) const {}

private:
    ElementId m_centerLineId;
};
