// Takes a sketch to another plane.
#pragma once

#include "Kernova/Datums/PlaneRef.h"

class Sketch;

// Writes the reference of the plane in which a sketch is drawn. The plane stays where it is.
class SketchPlanePlaneRefWriteAccess {
public:
    static Err setPlaneRefOfAssociatedSketchPlane(Sketch* sketch, Owner<PlaneRef> ref);
};

// Whether the curves can go to the plane: they keep their place in its frame, and go with the sketch plane.
Err moveSketchCurvesToPlaneRef4export(Sketch* sketch, const PlaneRef& ref);
