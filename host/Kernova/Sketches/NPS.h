// Non-planar sketches. They are not supported: every sketch has a plane.
#pragma once

class Element;

struct NPS {
    static bool isNonPlanarSketch(const Element* /*element*/) { return false; }
};
