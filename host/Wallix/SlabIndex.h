// Finds floors, ceilings and roofs by their place, and asks only those around it.
#pragma once

#include "Ostrel/Arr.h"

class ADocument;
class SketchedHost;
struct XYZ;

// Those whose box has the point in plan, in ascending order.
Arr<const SketchedHost*> findSlabsAt(const ADocument* doc, const XYZ& point);
