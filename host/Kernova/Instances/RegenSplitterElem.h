// The application can split the regeneration between a host and its inserts with an extra element. This isn't supported
// here, so every id represents itself.
#pragma once
#include "Ostrel/ElementId.h"

class ADocument;
class Element;

struct RegenSplitterElem {
    static ElementId getHostIfNeeded(const Element*, ElementId stored) { return stored; }
    static ElementId getSplitterIfNeeded(const Element*, ElementId host) { return host; }
};
