// For a wall that fills a cell of a curtain grid: the panel that it replaces, and the host of the grid.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"

class HostPanelInfo : public AObject {
    A_CLASS(HostPanelInfo)
public:
    HostPanelInfo(ElementId panelId, ElementId carrierId) : m_panelId(panelId), m_carrierId(carrierId) {}
    ElementId getPanelId_() const { return m_panelId; }
    ElementId getCarrierId() const { return m_carrierId; }

private:
    HostPanelInfo() = default;

    ElementId m_panelId;
    ElementId m_carrierId;
};
