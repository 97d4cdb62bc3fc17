// Divides an element along its driving curve.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;

// The element keeps the first part of its curve; the copy takes the rest, and the joins at the far end. Both are joined
// where they part. Non-zero: both are as they were.
Err splitHorizAtRuntime(ADocument* doc, Element* element, Element* copy, double param, ElementId first,
                        ElementId second, const kvo::Map<GeomRef, GeomRef>& refs);
// Dimensions to a reference of the first column measure to that of the second from now on.
void remapDimRefs(ADocument* doc, const kvo::Map<GeomRef, GeomRef>& refs);
