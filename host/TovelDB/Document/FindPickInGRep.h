// Finds what was picked in the graphics of an element.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class GNode;
class GRep;
class GeomRef;
class GView;
class DBView;
class Pick;
class Trf;

// The nodes from the graphics down to the picked one, and the way from its coordinates to those of the element; both
// may be null. False when it is not there. Only with the flag picks inside what instances show of their types are
// found.
bool findPickInGRep(const GRep* grep, const Pick& pick, bool insideInstances, const DBView* view, const GView*,
                    Arr<const GNode*>* path, Trf* trf);

// The picked face, edge or curve, by the reference that the element has made of the pick; see getGNodeFromGeomRef.
const GNode* getGNodeFromPick(const ADocument* doc, const Pick& pick, const GeomRef& ref, ElementId = ElementId(),
                              Trf* trf = nullptr);
