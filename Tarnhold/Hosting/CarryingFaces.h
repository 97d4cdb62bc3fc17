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

// Ledges and the like. They stand on their plane with the middle of their line, others with their origin.
bool liesAlongLine(const FamilyInstance& instance);
XYZ getPlaceOnPlane(const FamilyInstance& instance);
// Instances on faces; with the flag only those on upper or lower faces of floors, ceilings and roofs.
bool needsPositionCheckWRTHost(const FamilyInstance* instance, bool topOrBottomOnly);
bool isInstOriginOffHostFace(const FamilyInstance* instance);
// The wall, floor, ceiling or roof that carries the instance, hung from it or on one of its faces; none for what stands
// on a plane. Where the host has ended before the instance, this keeps its place, and a warning says so.
ElementId getCarryingHostId(const FamilyInstance* instance);
// The same for the sides of a column, and for a desk or a panel.
ElementId getCarryingComponentId(const FamilyInstance* instance);

bool isOnPlane(const FamilyInstance& instance);
const SketchPlane* getWorkPlane(const FamilyInstance& instance);

// What a work plane belongs to, perhaps in a linked document, and its face there.
struct WorkPlaneHost {
    const Element* element = nullptr;  // null for a free plane
    const ADocument* doc = nullptr;
    const TvlLinkInstance* link = nullptr;  // null in the instance's own document
    int geomTag = -1;
};
WorkPlaneHost getWorkPlaneHostInfo(const FamilyInstance& instance);
// The transform leads from the face's coordinates to the model's. Err_NotApplicable when the plane is not that of a
// face in the instance's own document.
Err getHostFaceOfInst(const FamilyInstance& instance, const Face** face, Trf* trf);

// The face has ended before the instance, or lies beside all of it.
bool isBesideFace(const FamilyInstance& instance);
// The column has ended before the instance, or before a part of one that it carried whole.
bool isLeftByColumn(const FamilyInstance& instance, const FamilyInstance& column);
Owner<FailureMessage> makeOutsideMessage(const FamilyInstance& instance);
