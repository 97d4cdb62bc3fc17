// Instances placed on the ground below them: site surfaces, floors and roofs.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

// Hosts the instance on the surface that is closest in height to its position at this point, if any. Must not be called
// during regeneration. Err_Failure if the instance no longer exists.
Err findSiteHostUnderPoint(ADocument* doc, ElementId instance, double x, double y, ElementId* host = nullptr);
