// Where the copy of a linked fixture goes: on a free face of its own, or at a height above a level.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class ADocument;
class Family;
class FamilyInstance;
class PointOnFaceDriver;

struct FixturePlacement {
    XYZ origin, direction;
    ElementId levelId;
    double height = 0.0;              // above the level
    Owner<PointOnFaceDriver> driver;  // null for families that stand on no face
};

// The link transform leads from the linked document to this one.
Err computeCopiedFixturePlacement(const ADocument* linked, const FamilyInstance& original, ADocument* doc,
                                  const Family& family, const Trf& link, FixturePlacement* placement);
// Of a component's x axis. In a mirrored link it looks the other way, and the copy has its other hand.
XYZ mapDirection(const Trf& link, const XYZ& direction);
// How a component of the family must be turned to look like the original.
Err getCopiedFixtureDirections(const FamilyInstance& original, const Family& family, const Trf& link, XYZ* direction,
                               XYZ* normal);
// A driver that holds a copy at a point, on no face.
Owner<PointOnFaceDriver> makeFreeDriver(const ADocument* doc, const XYZ& point, const XYZ& direction, const XYZ& normal,
                                        bool deleteWithHost);
