// The work plane of an element, for every class that has one.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class PlaneValidator;
class Sketch;

class WorkPlaneInterface {
public:
    // True with the id of the sketch plane (-1: none yet) for an element that is drawn or placed on one.
    static bool hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool forWrite = false);

    // Whether a set of elements can go to another sketch plane together: `all` of them have one, and `allowed` to leave
    // it. The validator tells which planes will do for every one. Non-zero when one of them has no place in any plane.
    static Err getAllowSketchPlaneChangeInfo(const ADocument* doc, const Sketch* sketch, const kvo::Set<ElementId>& ids,
                                             bool* all, bool* allowed, bool, Owner<PlaneValidator>* validator, bool);

    // Puts the element on another sketch plane; it keeps its place in the plane's frame. Err_NotApplicable: it has no
    // work plane.
    static Err setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void* filter = nullptr);
};
