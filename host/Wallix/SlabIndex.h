// A spatial index of floors, ceilings and roofs.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class SketchedHost;
struct XYZ;

// The slabs whose box contains the point in plan, in ascending order.
Arr<const SketchedHost*> findSlabsAt(const ADocument* doc, const XYZ& point);
