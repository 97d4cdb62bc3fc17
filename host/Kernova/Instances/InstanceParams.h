// Helpers for parameters that all kinds of instances have.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class Element;
class ParameterValue;

// Detects elements whose host has been deleted or no longer reaches them.
struct OrphanedElementUtil {
    static bool isOrphanedElement(const Element* element);
};

// The type parameter as text. Setting it assigns the type with that name.
struct ElemTypeLabelUtil {
    static Owner<ParameterValue> getParameterValue(const Element* element);
    static Err setParameterValue(Element* element, const ParameterValue* value);
};

// Lengthens the driving curve at its end.
Err changeCurveInElem(double by, Element* element, const Element* atEnd = nullptr);
