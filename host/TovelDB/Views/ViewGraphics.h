// Everything that a view shows of the model.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Pictal/GRep.h"

#include <vector>

class DBView;

struct ViewGraphics {
    ElementId m_elementId;
    Owner<GRep> m_grep;
};

// By element id. Elements that are hidden or have nothing to show in the view are left out.
std::vector<ViewGraphics> collectViewGraphics(const DBView* view);
