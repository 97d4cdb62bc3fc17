// The order in which the detail of a view is drawn: what was drawn first lies at the back. Nobody can change it here.
#pragma once
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Element;

class DrawOrderMgr {
public:
    // Lines, symbols and filled areas in a plane; solids hide each other by where they are.
    static bool isElemOrderable(const Element* element);

    // From back to front. `firstInFront`: the index of the first that is not sent behind the model.
    void sortDetailElements(Arr<ElementId>* elements, int* firstInFront) const;
};
