// Plain boxes that replace the sample walls, floors and roofs of families, and their openings.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;
class ExtrusionElem;
class Face;

struct HostReplacement {
    ExtrusionElem* form = nullptr;
    XYZ direction;  // of the extrusion
    double depth = 0.0;
    double base = 0.0;  // start of the extrusion along its axis
};

// Makes a box from an element's bounding box: downwards from the top of a roof, upwards from the bottom of a floor or
// ceiling, and through the thickness of a wall. Elements without thickness get the default depth and base. For an
// opening, pass the direction of its host.
Err makeExtrusionFromBBox(ADocument* doc, const Element* element, bool isVoid, double defaultDepth, double defaultBase,
                          const XYZ& direction, HostReplacement* replacement);

// The planar faces of elements, for redirecting references from a face of an old element to the new face in the same
// plane.
class PlanarFaces {
public:
    Err add(const Element* element);
    // The tag of a face in this plane, preferably with the same normal, otherwise with the opposite one; -1 if there is
    // none.
    int findMatchingFaceByPlane(ElementId id, const XYZ& normal, const XYZ& point) const;
    int findMatchingFaceOnElement(ElementId id, const Face& face) const;  // -1 also for non-planar faces

private:
    struct PlanarFace {
        int tag;
        XYZ normal, origin;
    };
    kvo::Map<ElementId, Arr<PlanarFace>> m_faces;
};
