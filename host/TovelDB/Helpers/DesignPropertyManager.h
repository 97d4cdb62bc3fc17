// What building systems keep with an element that they lay out, such as its centre line.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"

class DesignPropertyManager : public AObject {
    A_CLASS(DesignPropertyManager)
public:
    ~DesignPropertyManager() override;
    ElementId centerLineId() const { return m_centerLineId; }
    void setCenterLineId(ElementId id) { m_centerLineId = id; }

private:
    ElementId m_centerLineId;
};
