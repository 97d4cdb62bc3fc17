// Everything that a view shows of the model.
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
    SharedConst<GRep> m_grep;  // what the element or others keep is not copied
};

// By element id. Elements that are hidden or have nothing to show in the view are left out.
std::vector<ViewGraphics> collectViewGraphics(const DBView* view);

// For drawers of elements whose own graphics are lines: all that the view reaches of them.
SharedConst<GRep> drawLinesInReach(const Element& element, const DBView& view);

// For Element::generateGRep of what views cut: what the view leaves of the element's own graphics. Null when that is
// all, or when it shows nothing.
Owner<GRep> makeGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible);
// As it is kept for the next time.
SharedConst<GRep> getGraphicsCutByView(const Element* element, const DBView* view, bool* isVisible);

Owner<GRep> copyGraphics(const SharedConst<GRep>& graphics);  // null for none
