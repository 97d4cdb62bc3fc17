// Divides an element along its driving curve.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;

// The element keeps the first part of its curve, up to a place between 0 and 1; the copy, which is in the document,
// takes the rest, with what is joined there. Both are joined where they part, and dimensions follow the map. Non-zero,
// and nothing has changed, when a part would be too short.
Err splitHorizAtRuntime(ADocument* doc, Element* element, Element* copy, double place, ElementId = ElementId(),
                        ElementId = ElementId(), const kvo::Map<GeomRef, GeomRef>& refs = {});

// Dimensions to a reference of the first column measure to that of the second from now on; for a curve those to its far
// end.
void remapDimRefs(ADocument* doc, const kvo::Map<GeomRef, GeomRef>& refs);
