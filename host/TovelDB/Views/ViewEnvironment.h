// Where a view draws: its work plane, and the way from the model to its paper.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ADocument;
class DBView;
class GView;
class Trf;

// The sketch plane in which the view draws; -1 when it has none. With the flag a plane of the model is asked for.
ElementId getCurSketchPlaneIdInEnv(const ADocument* doc, const DBView* view, bool modelPlane = true);
// The same, else the plane of the view's level, which is made when it is missing.
ElementId getCurOrDefaultSketchPlaneIdInEnv(ADocument* doc, const DBView* view, bool = true, bool = false,
                                            bool = false);
// A direction as the view's grid shows it: its part in the plane of the view, as a unit vector. False when nothing is
// left of it.
bool getSketchGridOrCalloutXVecProjection(const DBView* view, const GView*, const XYZ& direction, bool,
                                          XYZOut projected);

namespace DBViewTransformUtils {
// From the model to the view's frame, where 1 is a foot of paper.
Trf getGlobalToViewFrameTrfWithViewScale(const DBView* view);
}  // namespace DBViewTransformUtils
