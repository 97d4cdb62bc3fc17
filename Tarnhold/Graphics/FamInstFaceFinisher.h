// Cuts the graphics of an instance as required by a view, and assigns material, pattern and line style to the new
// faces.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class FamilyInstance;
class GRep;
class GenericCutterBase;

// Null if nothing is left to display.
Owner<GRep> cutGRepWithFaceFinisher(const FamilyInstance& instance, const DBView* view, const GenericCutterBase& cutter,
                                    const GRep* grep);
