// What inserts need to know of a host that has a shape of its own: a family drawn in place, or a face wall. On which of
// its faces they sit, and how thick it is there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class Element;
class Geometry;
class Trf;
struct UV;

// Where a host drawn in place stands, also before it is regenerated after a move. Other hosts have their faces in the
// coordinates of the model.
Trf getTrfOfShape(const Element* host);

// The face that a ray from the point meets last, or, without a direction, the one nearest to the point; -1 when there
// is none. `excluded` is left out. Only within the bounds of faces with the flag, otherwise also where something was
// cut out of them.
int getFaceIdForInsert(const Element* host, const XYZ& point, const XYZ* direction, UV* uv = nullptr, int excluded = -1,
                       bool fullIntersection = false);

// The solid of an element that has the face; null when none has.
const Geometry* getGeometryWithGivenFaceId(const Element* element, int faceId);

// Inserts in walls look straight ahead, however the wall leans. For other hosts, and straight up and down, nothing
// changes.
void makeDirHorizontalForWallInsert(const Element* host, XYZ* direction);

// Measured along the normal of the host, over all that the type of the insert cuts out, or where it sits.
struct InsertHostWidths {
    double narrow = 0.0;  // what the host has everywhere
    double wide = 0.0;    // from its outermost to its innermost point
    double offset = 0.0;  // from the middle of the narrow band to the type's origin
    double depth = 0.0;   // of the insert's outline below the face that it looks out of; 0 for one that cuts nothing
};
// The insert as it stands, or as the transform would place it. Err_InvalidInput when the host is of another
// kind, Err_Failure when it cannot be measured; then nothing is written.
Err getInsertHostWidths(const Element* host, ElementId insertId, InsertHostWidths* widths, const Trf* trf = nullptr,
                        bool flipped = false);
