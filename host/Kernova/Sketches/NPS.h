// Sketches that do not lie in one plane. Here each has a plane.
#pragma once

class Element;

struct NPS {
    static bool isNonPlanarSketch(const Element* /*element*/) { return false; }
};
