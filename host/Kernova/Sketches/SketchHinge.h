// The hinge about which the plane of a sketch rotates, because an angle moves it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

#include <optional>

class VarSketch;
struct XYZ;

struct SketchHinge {
    double position;        // along the direction asked for
    Arr<ElementId> planes;  // move with the hinge
};
std::optional<SketchHinge> findHinge(const VarSketch& sketch, const XYZ& dir);
