// A column that stands in a wall shows the wall's layers where a view cuts it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class DBView;
class Element;
class Face;
class Geometry;

// Err_NotApplicable: no layer of a host reaches the face, which stays as it is.
Err finishCutFaceWithHostLayers(const Element* element, const DBView* view, Geometry* geometry, Face* face,
                                ElementId layerMaterial);
