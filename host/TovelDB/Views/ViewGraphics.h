// Everything that a view shows of the model.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Pictal/GRep.h"

#include <vector>

class DBView;
class Element;

struct ViewGraphics {
    ElementId m_elementId;
    Owner<GRep> m_grep;
};

// By element id. Elements that are hidden or have nothing to show in the view are left out.
std::vector<ViewGraphics> collectViewGraphics(const DBView* view);

// For drawers of elements whose own graphics are lines: all that the view reaches of them.
Owner<GRep> drawLinesInReach(const Element& element, const DBView& view);

// For Element::generateGRep of what views cut: what the view leaves of the element's own graphics. Null when that is
// all, or when it shows nothing.
Owner<GRep> makeGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible);
