// Finds references in the target document for sketch planes that were copied with elements.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FindNewHostArgs;
class SketchPlane;

// If the plane is on a placeholder, moves it to the element that replaces the placeholder, or else makes it a free
// plane in the same position. Err_Failure if the plane isn't in the document.
Err findNewHostForSketchPlane(SketchPlane* plane, ADocument* doc, const kvo::Set<ElementId>& dummies,
                              FindNewHostArgs* args);
