// Sketches that do not lie in one plane. There are none yet.
#pragma once

class Element;

struct NPS {
    static bool isNonPlanarSketch(const Element* /*element*/) { return false; }
};
