// While the user looks into an element, what stands on it is out of the way. Nothing here looks into elements yet.
#pragma once

#include "Ostrel/ElementId.h"

struct XRayContext {
    static bool isXRayingElement(ElementId) { return false; }
};
