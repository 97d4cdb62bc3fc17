// Finds walls that are directly next to each other: an insert in one of them also cuts the others.
#pragma once

#include "Ostrel/Arr.h"

#include <functional>

class ADocument;
class GCurve;
class VWall;

// Parallel lines or concentric arcs.
bool areParallel(const GCurve& a, const GCurve& b);

// The parallel walls that overlap this one in height and either touch its side or continue it at an end. Sorted by id.
Arr<VWall*> findNeighborWalls(ADocument* doc, const VWall* wall);
// These walls, their neighbours and so on, as long as `accepts` permits. Sorted by id, without the wall itself.
Arr<VWall*> findAllParallelNbrs(ADocument* doc, const VWall* wall,
                                const std::function<bool(const VWall&)>& accepts = nullptr);
