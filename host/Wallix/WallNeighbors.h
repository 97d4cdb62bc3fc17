// Walls that stand side by side as one: an insert in one of them also goes through the others.
#pragma once

#include "Ostrel/Arr.h"

#include <functional>

class ADocument;
class GCurve;
class VWall;

// Lines beside each other, or parts of circles round one centre.
bool areParallel(const GCurve& a, const GCurve& b);

// The walls that are parallel to this one, overlap it in height, and touch it face to face or go on where it ends. By
// id.
Arr<VWall*> findNeighborWalls(ADocument* doc, const VWall* wall);
// These, their neighbours and so on, as far as the test lets through. By id, without the wall itself.
Arr<VWall*> findAllParallelNbrs(ADocument* doc, const VWall* wall,
                                const std::function<bool(const VWall&)>& accepts = nullptr);
