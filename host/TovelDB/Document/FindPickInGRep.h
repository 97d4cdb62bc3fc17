// Finds the picked part in an element's graphics.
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

// `path` receives the nodes from the root to the picked one, and `trf` the transform from its coordinates to the
// element's; both may be null. False if it isn't found. `insideInstances` also searches the type graphics displayed by
// instances.
bool findPickInGRep(const GRep* grep, const Pick& pick, bool insideInstances, const DBView* view, const GView*,
                    Arr<const GNode*>* path, Trf* trf);

// The picked face, edge or curve. `ref` is the element's reference for the pick; see getGNodeFromGeomRef.
const GNode* getGNodeFromPick(const ADocument* doc, const Pick& pick, const GeomRef& ref, ElementId = ElementId(),
                              Trf* trf = nullptr);
