// Lines and symbols for fittings of ducts, pipes, trays and conduits in views with coarser detail.
//
// Err_NotExpressible: the category isn't a fitting; Err_NotApplicable: the fitting is drawn like any other instance.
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
// Adds the part that the cutter keeps. Creates the graphics if there are none yet.
void cutFittingCenterLines(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics);

// ---- Plans -----------------------------------------------------------------------------------------------------
Err generateFittingPlanSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics);
bool isAnnotationDisplayed(const FamilyInstance& fitting);  // whether it has a symbol with a fixed size on paper
Err generateAnnotationScaledFittingSymbol(const DBView* view, const FamilyInstance* fitting, GGroup* graphics);
// The transform from the fitting's own graphics to this symbol.
Err getAnnotationScaledSymbolTrf(const DBView* view, const FamilyInstance* fitting, Trf* trf);
// Rotates the tags of electrical devices so that they are readable in a plan. Err_NotApplicable if they stay unchanged.
Err maintainElectricalAnnotationOrientation(const DBView* view, const FamilyInstance* device, Trf* trf);

// ---- Solids ----------------------------------------------------------------------------------------------------
bool isConnectedBendFitting(const FamilyInstance* fitting);
bool fittingDrawsOwn3dGraphics(const DBView* view, const FamilyInstance* fitting);
void adjustFittingGeometryByConnectors(const DBView* view, const FamilyInstance* fitting, Geometry* solid);
void addBendFittingCutGRep(const DBView* view, const FamilyInstance* fitting, const GenericCutterBase* cutter,
                           Owner<GRep>* graphics);
