// What plans and sections have in common when they draw an instance.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

class DBView;
class FamilyInstance;
class GRep;

// The graphics of the instance as the view's cutter leaves them; null, and not visible, when nothing is left. The flag
// may be null.
Owner<GRep> cutInstanceGRepByViewCutter(FamilyInstance* instance, const DBView* view, bool* visible,
                                        bool skipFabricationShape);

// Beyond the range of a floor plan only some kinds of components are drawn.
bool isCategoryShownInPlanProjection(const DBView* view, ElementId categoryId);
// Building services also show from below in the plans of their disciplines.
bool isMEPCategoryInMEPDisciplineView(const DBView* view, ElementId categoryId);
