// Shows the layers of a wall on the cut faces of a column in that wall.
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

// Transforms the cut faces of an element to model coordinates. Faces from the type of an instance are cut in type
// coordinates.
Trf getTrfOfCutFaces(const Element& element);
// Continues the host's patterns on those faces. Null if the host has none.
Owner<FillPatternPlacerBase> createCutPatternPlacer(const HostObj& host, const Element& element);

// Divides the face into regions for the layers. Err_NotApplicable: no host layer reaches the face, which stays
// unchanged.
Err finishCutFaceWithHostLayers(const Element* element, const DBView* view, Face* face, ElementId layerMaterial);
