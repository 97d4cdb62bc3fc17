// The layers of a host where a view cuts it.
#pragma once

#include "Ostrel/Owner.h"

class Face;
class HostObj;

// A face for each layer, in their order; null for one that the cut does not meet. None for round walls and sloping
// roofs, which are drawn as one.
OwnerArr<Face> divideIntoLayers(const HostObj& host, const Face& cut);
