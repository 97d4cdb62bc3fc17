// Instances that stand on the ground below them: site surfaces, floors, roofs.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

// Puts the instance on the surface under the point that is nearest to it in height, or on none. Must run outside a
// regeneration. Err_Failure when the instance is gone.
Err findSiteHostUnderPoint(ADocument* doc, ElementId instance, double x, double y, ElementId* host = nullptr);
