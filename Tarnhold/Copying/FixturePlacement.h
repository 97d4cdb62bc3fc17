// Where the copy of a linked fixture goes: on a free face of its own, or at a height above a level.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class ADocument;
class FamilyInstance;
class FamilySymbol;
class PointOnFaceDriver;

// How a component must be turned and flipped to look like the original.
struct FixtureTurn {
    XYZ direction;  // of its x axis
    XYZ normal;     // of the face on which it stands
    bool isFlippedX = false, isFlippedY = false;
};

struct FixturePlacement {
    XYZ origin;
    FixtureTurn turn;
    ElementId levelId;
    double height = 0.0;              // above the level
    Owner<PointOnFaceDriver> driver;  // null for families that stand on no face
};

// Where the original stands on the face of its host, in the linked document.
XYZ getPointOnHost(const FamilyInstance& original);
// The link transform leads from the linked document to this one.
Err computeCopiedFixturePlacement(const ADocument* linked, const FamilyInstance& original, ADocument* doc,
                                  const FamilySymbol& type, const Trf& link, FixturePlacement* placement);
// Of a component of the type.
Err getCopiedFixtureTurn(const FamilyInstance& original, const FamilySymbol& type, const Trf& link, FixtureTurn* turn);
// A driver that holds a copy at a point, on no face.
Owner<PointOnFaceDriver> makeFreeDriver(const ADocument* doc, const XYZ& point, const FixtureTurn& turn,
                                        bool deleteWithHost);
