// The work plane of an element, for every class that has one.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

class WorkPlaneInterface {
public:
    // True with the id of the sketch plane (-1: none yet) for an element that is drawn or placed on one.
    static bool hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool forWrite = false);

    // Puts the element on another sketch plane; it keeps its place in the plane's frame. 7: it has no work plane.
    static Err setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void* filter = nullptr);
};
