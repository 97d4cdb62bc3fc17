// Determines which elements an instance cuts, and manages the steps that cut them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class FamilyInstance;

// Adds the missing steps to the elements that the instance and its parts cut. Removes unjustified steps from
// `elements`, which includes former hosts. Does nothing for parts of another instance, because the outermost one does
// the cutting.
Err makeHosts2CutConsistent(ADocument* doc, FamilyInstance* instance, const kvo::Set<ElementId>& elements,
                            bool removalOnly = false);
// Called when an instance has been regenerated. Its type may have got new cuts in the same regeneration, or may be new
// itself. The steps for these cuts are added afterwards.
void followNewCutsOfType(const FamilyInstance* instance);
bool canInstanceCutHost(const FamilyInstance* instance, const Element* host);
// The walls that an architectural column is joined to (once per joint), and their coarse fill patterns, which the
// column adopts. Empty for other instances.
void getWallIdsCutByColumn(const FamilyInstance* column, Arr<ElementId>* ids);
void getCutWallCoarseFillPatternIds(const FamilyInstance* column, Arr<ElementId>* ids);
