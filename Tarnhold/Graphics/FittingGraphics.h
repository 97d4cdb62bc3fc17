// Fittings of ducts, pipes, trays and conduits are drawn by lines and symbols where a view shows little detail.
//
// Err_NotExpressible: the category is no fitting; Err_NotApplicable: the fitting is drawn like any other instance.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class DBView;
class FamilyInstance;
class GGroup;
class GRep;
class GenericCutterBase;
class Geometry;
class Trf;

// ---- Centre lines ----------------------------------------------------------------------------------------------
bool shouldDrawFittingCenterLine(const DBView* view, const FamilyInstance* fitting);
void addFittingCenterLineCurves(const DBView* view, const FamilyInstance* fitting, GGroup* graphics);
// What the cutter leaves of them; makes the graphics when there are none yet.
void cutFittingCenterLines(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics);

// ---- Plans -----------------------------------------------------------------------------------------------------
Err generateFittingPlanSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics);
bool isAnnotationDisplayed(const FamilyInstance& fitting);  // whether it is to have a symbol as large on every paper
Err generateAnnotationScaledFittingSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics);
// What makes that symbol of the fitting's own.
Err getAnnotationScaledSymbolTrf(const DBView* view, const FamilyInstance* fitting, Trf* trf);
// Turns the tags of electrical devices so that they can be read in a plan. Err_NotApplicable: they stay as
// they are.
Err maintainElectricalAnnotationOrientation(const DBView* view, const FamilyInstance* device, Trf* trf);

// ---- Solids ----------------------------------------------------------------------------------------------------
bool isConnectedBendFitting(const FamilyInstance* fitting);
bool fittingDrawsOwn3dGraphics(const DBView* view, const FamilyInstance* fitting);
void adjustFittingGeometryByConnectors(const DBView* view, const FamilyInstance* fitting, Geometry* solid);
void addBendFittingCutGRep(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics);
