// Collects the graphics that a view shows.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"
#include "Pictal/GRep.h"

#include <vector>

class DBView;
class Element;

struct ViewGraphics {
    ElementId m_elementId;
    SharedConst<GRep> m_grep;  // shared with the element's own graphics where possible
};

// In order of element id. Hidden elements and those without graphics in the view are left out.
std::vector<ViewGraphics> collectViewGraphics(const DBView* view);

// For drawers of elements whose own graphics are lines: those within the range of the view.
SharedConst<GRep> drawLinesInReach(const Element& element, const DBView& view);

// For Element::generateGRep of elements that views can cut: the remaining part of the element's own graphics. Null if
// nothing is cut off or the element isn't visible.
Owner<GRep> makeGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible);
// The same, but cached.
SharedConst<GRep> getGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible);

Owner<GRep> copyGraphics(const SharedConst<GRep>& graphics);  // null if there are none
