// Takes a sketch to another plane.
#pragma once

#include "Kernova/Datums/PlaneRef.h"

class Sketch;

// Writes the reference of the plane in which a sketch is drawn.
class SketchPlanePlaneRefWriteAccess {
public:
    static Err setPlaneRefOfAssociatedSketchPlane(Sketch* sketch, Owner<PlaneRef> ref);
};

// The curves keep their place in the plane's frame. Non-zero, and nothing has moved, when the reference is lost.
Err moveSketchCurvesToPlaneRef4export(Sketch* sketch, const PlaneRef& ref);
