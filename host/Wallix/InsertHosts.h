// Finds the walls, floors and ceilings that an insert touches besides its own host, and updates whatever depends on
// them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;
class Grid;
class HostObj;
class InsertableInst;
class Instance;
class Trf;
class VWall;

// Whether the insert's opening (or its graphics if it has none) overlaps the wall, or is completely between its ends,
// bottom and top.
bool instanceOverlapsWall(const Instance* insert, const VWall* wall);
bool instanceWithinWall(const Instance* insert, const VWall* wall);
// Whether the opening of a window or door extends beyond the end, top or bottom of its wall, and isn't covered by other
// walls that it cuts. False if the insert is completely outside the wall.
bool insertJutsOut(const InsertableInst& insert, const VWall& wall);
// Whether another wall ends on the side of this one, at the insert's opening.
bool endsInOpening(const VWall& other, int end, const InsertableInst& insert, const VWall& wall);
// Whether the openings of two inserts can't possibly overlap.
bool areFarApart(const Element* a, const Element* b);
// Whether an insert can be moved from one to the other: same type, same heights and parallel walls.
bool hostsAreSimilar(const HostObj* first, const HostObj* second, bool = false);
// The corresponding position on the new wall's curve. `reversed` is set if that has the opposite direction.
double findEquivInsertParam(const VWall* oldHost, double param, const VWall* newHost, bool* reversed);
// If the transform is a mirroring, flips the inserts that follow the wall but are neither among the moved elements nor
// members of moved groups. Call this before the wall is transformed.
Err mirrorInsertsWithWall(const VWall& wall, const Trf& trf, const kvo::Set<ElementId>& moved,
                          Arr<Atom>* atoms = nullptr);
bool isThinCeiling(const HostObj* host);  // a ceiling without thickness

// Adds infills to an insert's hosts: those in the same host that fill the former hole of another insert at its
// position. An infill that the insert removes completely still counts as its host.
void addInfillToInsertHostsIfNeeded(const HostObj* host, const Instance* insert, kvo::Set<ElementId>* hosts);
bool cutoutEliminatesInfill(const HostObj* infill, ElementId insertId);
// Posts one warning per host and insert as long as nothing is cut; removes it otherwise.
void updateInsertHostWarning(ADocument* doc, ElementId hostId, ElementId insertId, bool cutsNothing);

void getAllGrids(const ADocument* doc, int options, Arr<const Grid*>* grids);
// References to the location lines of one wall or of all walls on a level. They don't move when a wall becomes thicker.
void getRefsToWalls(const ADocument* doc, ElementId wallId, ElementId levelId, Arr<GeomRef>* refs);
// A reference to a face or edge of an element, which may use the graphics of its type.
GeomRef getGeomRefForGeomTagMaybeShared(const Element* element, int tag);

// Adds the openings cut into walls, floors and roofs, for example for skylights, because they belong to their hosts.
Arr<ElementId> withOpenings(const ADocument& doc, const Arr<ElementId>& ids);
// Also adds doors and all other inserts, and the rows whose members are then complete.
Arr<ElementId> withInserts(const ADocument& doc, const Arr<ElementId>& ids);
