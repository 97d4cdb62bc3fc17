// The face that carries an instance, such as a lamp on a ceiling or a sign on a wall, and whether the instance is still
// on it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class ADocument;
class Element;
class Face;
class FailureMessage;
class FamilyInstance;
class SketchPlane;
class Trf;
class TvlLinkInstance;

// Ledges and other components along a line. Their reference point on the plane is the centre of the line; for others it
// is the origin.
bool liesAlongLine(const FamilyInstance& instance);
XYZ getPlaceOnPlane(const FamilyInstance& instance);
// True for instances on faces. `topOrBottomOnly`: only on the top or bottom faces of floors, ceilings and roofs.
bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly);
bool isInstOriginOffHostFace(const FamilyInstance* instance);
// The wall, floor, ceiling or roof that the instance is hosted by or on whose face it is placed; none for instances on
// a plane. If the host no longer reaches the instance, the instance keeps its position, with a warning.
ElementId getCarryingHostId(const FamilyInstance* instance);
// The same for components that support an instance, such as the side of a column, a desk or a panel.
ElementId getCarryingComponentId(const FamilyInstance* instance);

// Moves an instance that was placed on a face to another point of that face. If the face was deleted, the point can be
// anywhere. Afterwards call `setRefDir` with the same direction, that of the X axis: it is stored relative to the face.
Err moveOnFace(FamilyInstance* instance, const XYZ& point, const XYZ& direction);

bool isOnPlane(const FamilyInstance& instance);
const SketchPlane* getWorkPlane(const FamilyInstance& instance);

// The owner of a work plane, possibly in a linked document, and the face that the plane is on.
struct WorkPlaneHost {
    const Element* element = nullptr;  // null for a free plane
    const ADocument* doc = nullptr;
    const TvlLinkInstance* link = nullptr;  // null in the instance's own document
    int geomTag = -1;
};
WorkPlaneHost getWorkPlaneHostInfo(const FamilyInstance& instance);
// `trf` maps the face's coordinates to the model's. Err_NotApplicable if the plane isn't that of a face in the
// instance's own document.
Err getHostFaceOfInst(const FamilyInstance& instance, const Face** face, Trf* trf);

// Whether the face no longer reaches the instance.
bool isBesideFace(const FamilyInstance& instance);
// Whether the column no longer reaches the instance, or no longer covers all of an instance that it covered completely.
bool isBeyondColumnHeight(const FamilyInstance& instance, const FamilyInstance& column);
Owner<FailureMessage> makeOutsideMessage(const FamilyInstance& instance);
