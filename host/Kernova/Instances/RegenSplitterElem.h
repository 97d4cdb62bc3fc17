// Between a host and what stands in it there could be an element that splits their regeneration. There is none here, so
// every id stands for itself.
#pragma once
#include "Ostrel/ElementId.h"

class ADocument;
class Element;

struct RegenSplitterElem {
    static ElementId getHostIfNeeded(const Element*, ElementId stored) { return stored; }
    static ElementId getSplitterIfNeeded(const Element*, ElementId host) { return host; }
};
