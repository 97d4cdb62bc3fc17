// The layers of a host where a view cuts it.
#pragma once

#include "Ostrel/Owner.h"

class CurveLoop;
class DBView;
class ElementId;
class Face;
class HostObj;
class VWall;

// A face for each layer, in their order; null for one that the cut does not meet. None for hosts that have no layers.
OwnerArr<Face> divideIntoLayers(const HostObj& host, const Face& cut);

// How the cut as a whole is hatched: as the type says for coarse views, else as the core. The outputs stay where
// neither has a pattern.
void findPatternOfCut(const HostObj& host, const DBView& view, ElementId* pattern, int* color);

// What lies between two distances to the right of the wall's curve, at a height. It goes on beyond both ends of the
// wall. Null for walls that turn too sharply.
Owner<CurveLoop> makeStripOutline(const VWall& wall, double from, double to, double z);
