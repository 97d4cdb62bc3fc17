// At coarse detail a leaning column is a flat symbol where it meets the cut plane of the plan, and that of each plan
// region that it crosses.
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
// Adds nothing for any other instance.
void addSlantedColumnCoarseSymbol(const FamilyInstance* column, GGroup* graphics, const DBViewPlan* view);
// The cross in the middle of the symbol, to which dimensions and snaps refer: line 0 or 1 at one of its places.
Err getSlantedColumnCenterLine(const FamilyInstance* column, const DBViewPlan* view, int placement, int line,
                               Owner<GCurve>* centerLine);
// Err_InvalidInput: this is no leaning column, or there is no view.
Err computeSlantedColumnSymbolTrfs(const FamilyInstance* column, const DBViewPlan* view, const Trf& trf,
                                   Arr<Trf>* placements);
