// Divides the cut face of a host into its layers.
#pragma once

#include "Ostrel/Owner.h"

class CurveLoop;
class DBView;
class ElementId;
class Face;
class HostObj;
class VWall;

// One face per layer, in order; null for layers that the cut misses. Empty if the host has no layers.
OwnerArr<Face> divideIntoLayers(const HostObj& host, const Face& cut);

// The pattern of the whole cut: that of the type for coarse views, otherwise that of the core. If neither has one, the
// outputs are unchanged.
void findPatternOfCut(const HostObj& host, const DBView& view, ElementId* pattern, int* color);

// The strip between two distances to the right of the wall's curve, at a height. It extends beyond both ends of the
// wall. Null if the wall is too tightly curved.
Owner<CurveLoop> makeStripOutline(const VWall& wall, double from, double to, double z);
