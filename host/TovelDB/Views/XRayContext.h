// While the user looks into an element on the screen, what stands on it is out of the way. Without a screen, nobody
// does.
#pragma once

#include "Ostrel/ElementId.h"

struct XRayContext {
    static bool isXRayingElement(ElementId) { return false; }
};
