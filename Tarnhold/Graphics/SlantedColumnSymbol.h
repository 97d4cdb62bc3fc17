// At coarse detail, a slanted column is a flat symbol at its intersection with the plan's cut plane, and with that of
// each plan region that it crosses.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class DBViewPlan;
class FamilyInstance;
class GCurve;
class GGroup;

bool hasSlantedColumnCoarseSymbol(const FamilyInstance* column, const DBViewPlan* view);
// Does nothing for other instances.
void addSlantedColumnCoarseSymbol(const FamilyInstance* column, GGroup* graphics, const DBViewPlan* view);
// The cross in the centre of the symbol, for dimensions and snapping: line 0 or 1 of one of its placements.
Err getSlantedColumnCenterLine(const FamilyInstance* column, const DBViewPlan* view, int placement, int line,
                               Owner<GCurve>* centerLine);
// Err_InvalidInput if this isn't a slanted column, or without a view.
Err computeSlantedColumnSymbolTrfs(const FamilyInstance* column, const DBViewPlan* view, const Trf& trf,
                                   Arr<Trf>* placements);
