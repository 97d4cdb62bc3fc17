// The drawing order of detail elements in a view: elements drawn first are at the back. The order can't be changed.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Element;

class DrawOrderMgr {
public:
    // True for lines, symbols and filled regions in a plane. Solids hide each other by position instead.
    static bool isElemOrderable(const Element* element);

    // Sorts from back to front. `firstInFront` is the index of the first element in front of the model.
    void sortDetailElements(Arr<ElementId>* elements, int* firstInFront) const;
};
