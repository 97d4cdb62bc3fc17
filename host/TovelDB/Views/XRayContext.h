// Whether the user is looking into an element on screen, which hides everything attached to it. Never the case in this
// host.
#pragma once

#include "Ostrel/ElementId.h"

struct XRayContext {
    static bool isXRayingElement(ElementId) { return false; }
};
