// Planes that came along with copies, and what they stand on in the target.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FindNewHostArgs;
class SketchPlane;

// A plane on a placeholder goes over to what stands for that, and else stays where it is, on nothing. Err_Failure when
// it is not in the document.
Err findNewHostForSketchPlane(SketchPlane* plane, ADocument* doc, const kvo::Set<ElementId>& dummies,
                              FindNewHostArgs* args);
