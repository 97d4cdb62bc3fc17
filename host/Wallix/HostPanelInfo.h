// A wall that fills a cell of a curtain grid, and the panel in whose stead it stands. No wall does here.
#pragma once

#include "Ostrel/ElementId.h"

class HostPanelInfo {
public:
    ElementId getPanelId_() const { return ElementId(); }
};
