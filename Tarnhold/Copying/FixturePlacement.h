// Computes the placement of a linked fixture's copy: on its own free face, or at a height above a level.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class ADocument;
class FamilyInstance;
class FamilySymbol;
class PointOnFaceDriver;

// The rotation and flips that make a component look like the original.
struct FixtureTurn {
    XYZ direction;  // of its X axis
    XYZ normal;     // of the face that it is placed on
    bool isFlippedX = false, isFlippedY = false;
};

struct FixturePlacement {
    XYZ origin;
    FixtureTurn turn;
    ElementId levelId;
    double height = 0.0;              // above the level
    Owner<PointOnFaceDriver> driver;  // null for families that aren't placed on faces
};

// The original's position on the face of its host, in the linked document.
XYZ getPointOnHost(const FamilyInstance& original);
// `link` transforms from the linked document to this one.
Err computeCopiedFixturePlacement(const ADocument* linked, const FamilyInstance& original, ADocument* doc,
                                  const FamilySymbol& type, const Trf& link, FixturePlacement* placement);
// The orientation for a component of this type.
Err getCopiedFixtureTurn(const FamilyInstance& original, const FamilySymbol& type, const Trf& link, FixtureTurn* turn);
// A driver that keeps a copy at a point without a face.
Owner<PointOnFaceDriver> makeFreeDriver(const ADocument* doc, const XYZ& point, const FixtureTurn& turn,
                                        bool deleteWithHost);
