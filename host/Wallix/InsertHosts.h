// Which walls, floors and ceilings an insert touches besides the one that it stands in, and what must follow when that
// changes.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Grid;
class HostObj;
class Instance;
class VWall;

// The box of the insert against the wall's length, height and thickness.
bool instanceOverlapsWall(const Instance* insert, const VWall* wall);
bool instanceWithinWall(const Instance* insert, const VWall* wall);
// Parallel, of one type, and as high.
bool hostsAreSimilar(const HostObj* first, const HostObj* second, bool = false);
// The same place on the new wall's curve, and whether that runs the other way.
double findEquivInsertParam(const VWall* oldHost, double param, const VWall* newHost, bool* reversed);
bool isThinCeiling(const HostObj* host);  // a ceiling without thickness

// A host whose inserts go in a later phase fills their holes from then on. The second tells that an infill has nothing
// to fill, because another cut takes it away.
Err addInfillToInsertHostsIfNeeded(ADocument* doc, HostObj* host, const Instance* insert);
bool cutoutEliminatesInfill(const HostObj* infill, ElementId insertId);
// One warning for each host and insert while nothing is cut; withdrawn when something is.
void updateInsertHostWarning(ADocument* doc, ElementId hostId, ElementId insertId, bool cutsNothing);

void getAllGrids(const ADocument* doc, int options, Arr<const Grid*>* grids);
// The sides of the walls of a level, or of one wall.
void getRefsToWalls(const ADocument* doc, ElementId wallId, ElementId levelId, Arr<GeomRef>* refs);
// A reference to a face or an edge of an element, also when its graphics are those of its type.
GeomRef getGeomRefForGeomTagMaybeShared(const Element* element, int tag);

// Prepares the solid that an insert takes away for a quicker cut. There is no such way.
inline bool extractAcceleratedComplexCutData(const Element* /*host*/, int /*cut*/, const void* /*step*/,
                                             void* /*args*/) {
    return false;
}
