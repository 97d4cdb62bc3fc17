// Divides an element along its driving curve.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;

// The element keeps the first part of its curve, up to `place` (between 0 and 1). The copy, which is already in the
// document, gets the rest and its joins. Both are joined where they were split, and dimensions are updated with `refs`.
// If a part would be too short, returns an error and changes nothing.
Err splitHorizAtRuntime(ADocument* doc, Element* element, Element* copy, double place, ElementId = ElementId(),
                        ElementId = ElementId(), const kvo::Map<GeomRef, GeomRef>& refs = {});

// Redirects dimensions from the references in the first column to those in the second. For a curve, this affects
// dimensions to its far end.
void remapDimRefs(ADocument* doc, const kvo::Map<GeomRef, GeomRef>& refs);
