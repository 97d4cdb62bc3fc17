// Access to the work plane of any element that has one.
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
    // Returns true if the element is drawn or placed on a sketch plane, and the plane's id (-1 if not set yet).
    static bool hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool forWrite = false);

    // Whether a set of elements can be moved to another sketch plane together: `all` is set if each has a sketch plane,
    // `allowed` if each may leave it. The validator accepts planes suitable for all of them. Returns an error if one of
    // them can't be in a plane.
    static Err getAllowSketchPlaneChangeInfo(const ADocument* doc, const Sketch* sketch, const kvo::Set<ElementId>& ids,
                                             bool* all, bool* allowed, bool, Owner<PlaneValidator>* validator, bool);

    // Moves the element to another sketch plane, keeping its position relative to the plane's frame. Err_NotApplicable
    // if it has no work plane.
    static Err setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void* filter = nullptr);
};
