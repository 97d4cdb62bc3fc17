// What the dimensions of a sketch refer to outside it, such as planes, parts and other outlines.
#pragma once

#include "Ostrel/ElementId.h"

#include <vector>

class Dimension;
class Element;
class Ref;
class Sketch;

struct OutsideRef {
    const Ref* ref;
    const Element* element;  // may be null
    const Dimension* dimension;
};
std::vector<OutsideRef> listOutsideRefs(const Sketch& sketch);

// The sketch that positions a line or a form; -1 if there is none.
ElementId findSketchOf(const Element* element);
