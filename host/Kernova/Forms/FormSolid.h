// How the steps that make forms end.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class Geometry;

// Shows the solid as the element's own. When it could not be made, that is reported, and the last good one stays.
Err setFormSolid(Element* element, Err made, Owner<Geometry> solid);
void reportFormFailure(ADocument* doc, ElementId form);
