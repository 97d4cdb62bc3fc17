// Parameters that instances of all kinds have, and what is behind them.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class Element;
class ParameterValue;

// An element whose host is gone, or does not reach it any more.
struct OrphanedElementUtil {
    static bool isOrphanedElement(const Element* element);
};

// The type as a text; writing it gives the element the type of that name.
struct ElemTypeLabelUtil {
    static Owner<ParameterValue> getParameterValue(const Element* element);
    static Err setParameterValue(Element* element, const ParameterValue* value);
};

// Makes the driving curve longer by so much, at its end.
Err changeCurveInElem(double by, Element* element, const Element* atEnd = nullptr);
