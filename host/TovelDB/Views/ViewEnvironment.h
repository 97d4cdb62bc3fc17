// The work plane of a view, and the transform from the model to its paper.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ADocument;
class DBView;
class GView;
class Trf;

// The view's current sketch plane; -1 if it has none. `modelPlane` requests a plane of the model.
ElementId getCurSketchPlaneIdInEnv(const ADocument* doc, const DBView* view, bool modelPlane = true);
// Falls back to the plane of the view's level, which is created if necessary.
ElementId getCurOrDefaultSketchPlaneIdInEnv(ADocument* doc, const DBView* view, bool = true, bool = false,
                                            bool = false);
// Projects a direction onto the plane of the view and normalises it. False if it is perpendicular to the plane.
bool getSketchGridOrCalloutXVecProjection(const DBView* view, const GView*, const XYZ& direction, bool,
                                          XYZOut projected);

namespace DBViewTransformUtils {
// From the model to the view's frame, in feet on paper.
Trf getGlobalToViewFrameTrfWithViewScale(const DBView* view);
}  // namespace DBViewTransformUtils
