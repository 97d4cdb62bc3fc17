// Geometry that inserts need from hosts with a custom shape (in-place families and face walls): the face that the
// insert is on, and the thickness of the host there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class Element;
class Geometry;
class Trf;
struct UV;

// The transform of an in-place host, even if it was moved and not regenerated yet. The faces of other hosts are in
// model coordinates.
Trf getTrfOfShape(const Element* host);

// The last face hit by a ray from the point, or without a direction the face nearest to the point; -1 if there is none.
// Skips `excluded`. `fullIntersection`: only hits inside the boundary of a face count, not those in openings.
int getFaceIdForInsert(const Element* host, const XYZ& point, const XYZ* direction, UV* uv = nullptr, int excluded = -1,
                       bool fullIntersection = false);

// The element's solid that contains the face; null if none does.
const Geometry* getGeometryWithGivenFaceId(const Element* element, int faceId);

// Inserts in walls face horizontally, even if the wall is sloping. Does nothing for other hosts and for vertical
// directions.
void makeDirHorizontalForWallInsert(const Element* host, XYZ* direction);

// Measured along the normal of the host, over all cuts of the insert's type, or at its position if it has none.
struct InsertHostWidths {
    double narrow = 0.0;  // thickness that the host has everywhere
    double wide = 0.0;    // from its outermost to its innermost point
    double offset = 0.0;  // from the centre of `narrow` to the type's origin
    double depth = 0.0;   // from the face that the insert faces to its outline; 0 if it doesn't cut anything
};
// For the insert at its current position, or as placed by `trf`. Err_InvalidInput for other kinds of hosts, Err_Failure
// if the host can't be measured; `widths` is then unchanged.
Err getInsertHostWidths(const Element* host, ElementId insertId, InsertHostWidths* widths, const Trf* trf = nullptr,
                        bool flipped = false);
