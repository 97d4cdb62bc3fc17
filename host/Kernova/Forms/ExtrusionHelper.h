// Common access to elements that are extruded from a sketch: family forms, floors and ceilings.
#pragma once
#include "Ostrel/Owner.h"

class Face;
class Sketch;
class Surface;

class ExtrusionHelper {
public:
    virtual ~ExtrusionHelper() = default;

    virtual Sketch* getSketch() const = 0;
    virtual double getEndParam(int end) const = 0;      // 0: start, 1: end, measured along the sketch normal
    virtual const Face* getEndFace(int end) const = 0;  // null before the first regeneration
    virtual Owner<Surface> getSketchSurface() const = 0;
};
