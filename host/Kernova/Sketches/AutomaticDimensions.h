// Automatic dimensions measure whatever no other dimension determines in a sketch, each from the nearest parallel plane
// or wall face. They are weak: the curves follow all others first.
#pragma once

#include "Ostrel/Err.h"

class FamilyBase;
class SketchEquations;
class VarSketch;

// Deletes those that have become redundant, and adds missing ones. `areMoved` if curves may be closer to other planes
// than before. `equations` are those of the sketch, still without any dimension.
Err updateAutomaticDimensions(const VarSketch& sketch, const FamilyBase& family, bool areMoved,
                              SketchEquations* equations);
