// Moves a sketch to another plane.
#pragma once

#include "Kernova/Datums/PlaneRef.h"

class Sketch;

// Changes the reference of a sketch's plane without moving the plane.
class SketchPlanePlaneRefWriteAccess {
public:
    static Err setPlaneRefOfAssociatedSketchPlane(Sketch* sketch, Owner<PlaneRef> ref);
};

// Whether the curves can be moved to the plane. They keep their position in its frame and move together with the sketch
// plane.
Err moveSketchCurvesToPlaneRef4export(Sketch* sketch, const PlaneRef& ref);
