// Edits the driving curve of any kind of element.
#pragma once
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class Element;
class Trf;

// Each function asks the element for its curve driver and passes the edit on. A null element or
// one without a driver gives Err_NotApplicable.
struct CDUtil {
    static Err setLineEnds(Element* element, const XYZ& start, const XYZ& end);
    static Err setLineEnd(Element* element, int end, const XYZ& point);
    static Err setCurveEndParams(Element* element, double start, double end);
    static Err moveCurve(Element* element, const XYZ& vector);
    static Err transformCurve(Element* element, const Trf& trf);
};
