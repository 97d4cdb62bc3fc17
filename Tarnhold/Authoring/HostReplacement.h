// Plain boxes that take the place of the walls, floors and roofs in which families were drawn, and of the holes in
// these.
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
    XYZ direction;  // in which it is extruded
    double depth = 0.0;
    double base = 0.0;  // where it starts, along its axis
};

// The box of what an element looks like: downwards from the top of a roof, upwards from the bottom of floors and
// ceilings, and through a wall. An element that has no thickness gets the default one, and starts at the default base.
// For holes, the direction that is given is that of their host.
Err makeExtrusionFromBBox(ADocument* doc, const Element* element, bool isVoid, double defaultDepth, double defaultBase,
                          const XYZ& direction, HostReplacement* replacement);

// The plane faces of elements, for what referred to a face of an old element: it finds the one in the same plane.
class PlanarFaces {
public:
    Err add(const Element* element);
    // The tag of a face that looks the same way or, without such, the other way; -1 when none lies in the plane.
    int findMatchingFaceByPlane(ElementId id, const XYZ& normal, const XYZ& point) const;
    int findMatchingFaceOnElement(ElementId id, const Face& face) const;  // -1 also for faces that are not plane

private:
    struct PlanarFace {
        int tag;
        XYZ normal, origin;
    };
    kvo::Map<ElementId, Arr<PlanarFace>> m_faces;
};
