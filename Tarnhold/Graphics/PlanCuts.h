// Common functions for drawing instances in plans and sections.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

class DBView;
class FamilyInstance;
class GRep;

// Cuts the graphics of the instance with the view's cutter. Returns null, with `visible` false, if nothing is left.
// `visible` may be null.
Owner<GRep> cutInstanceGRepByViewCutter(FamilyInstance* instance, const DBView* view, bool* visible,
                                        bool skipFabricationShape);

// Outside the range of a floor plan, only certain categories are displayed.
bool isCategoryShownInPlanProjection(const DBView* view, ElementId categoryId);
// In plans for their discipline, building services are also visible from below.
bool isMEPCategoryInMEPDisciplineView(const DBView* view, ElementId categoryId);
