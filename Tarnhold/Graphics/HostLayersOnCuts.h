// A column that stands in a wall shows the wall's layers where a view cuts it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class DBView;
class Element;
class Face;
class FillPatternPlacerBase;
class HostObj;
class Trf;

// Leads from the faces that a view cuts of an element to the model: what an instance shows of its type is cut in the
// type's coordinates.
Trf getTrfOfCutFaces(const Element& element);
// Continues the patterns of the host on those faces. Null when the host has none of its own.
Owner<FillPatternPlacerBase> createCutPatternPlacer(const HostObj& host, const Element& element);

// The layers become regions of the face. Err_NotApplicable: no layer of a host reaches it, and it stays as it is.
Err finishCutFaceWithHostLayers(const Element* element, const DBView* view, Face* face, ElementId layerMaterial);
