// Cuts the graphics of an instance as a view does, and gives the new faces their material, pattern and line style.
#pragma once

#include "Ostrel/Owner.h"

class DBView;
class FamilyInstance;
class GRep;
class GenericCutterBase;

// Null when nothing is left to show.
Owner<GRep> cutGRepWithFaceFinisher(const FamilyInstance& instance, const DBView* view, const GenericCutterBase& cutter,
                                    const GRep* grep);
