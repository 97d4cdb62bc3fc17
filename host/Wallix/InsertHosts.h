// Which walls, floors and ceilings an insert touches besides the one that it stands in, and what must follow when that
// changes.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/GeomRef.h"

class ADocument;
class Element;
class Grid;
class HostObj;
class InsertableInst;
class Instance;
class VWall;

// Whether the opening of the insert, or what is seen of it when it has none, has a part in the wall, or lies between
// its ends, its bottom and its top.
bool instanceOverlapsWall(const Instance* insert, const VWall* wall);
bool instanceWithinWall(const Instance* insert, const VWall* wall);
// Whether the opening of a window or a door reaches beyond the wall in which it stands, at an end, above or below, and
// beyond all others through which it goes. False for what lies wholly beside it.
bool insertJutsOut(const InsertableInst& insert, const VWall& wall);
// Whether another wall ends on the side of this one where the insert has its opening.
bool endsInOpening(const VWall& other, int end, const InsertableInst& insert, const VWall& wall);
// Two inserts that can't have any part of their openings in common.
bool areFarApart(const Element* a, const Element* b);
// Of one type, in the same heights, and walls parallel: an insert can go over from one to the other.
bool hostsAreSimilar(const HostObj* first, const HostObj* second, bool = false);
// The same place on the new wall's curve, and whether that runs the other way.
double findEquivInsertParam(const VWall* oldHost, double param, const VWall* newHost, bool* reversed);
bool isThinCeiling(const HostObj* host);  // a ceiling without thickness

// An insert also goes through infills: those of its host that fill what was the hole of another insert there are added.
// One that it takes away as a whole is still its host.
void addInfillToInsertHostsIfNeeded(const HostObj* host, const Instance* insert, kvo::Set<ElementId>* hosts);
bool cutoutEliminatesInfill(const HostObj* infill, ElementId insertId);
// One warning for each host and insert while nothing is cut; withdrawn when something is.
void updateInsertHostWarning(ADocument* doc, ElementId hostId, ElementId insertId, bool cutsNothing);

void getAllGrids(const ADocument* doc, int options, Arr<const Grid*>* grids);
// The lines of the walls of a level, or of one wall. They stay where they are when a wall gets thicker.
void getRefsToWalls(const ADocument* doc, ElementId wallId, ElementId levelId, Arr<GeomRef>* refs);
// A reference to a face or an edge of an element, also when its graphics are those of its type.
GeomRef getGeomRefForGeomTagMaybeShared(const Element* element, int tag);

// With the holes that were cut into walls, floors and roofs, such as skylights: these belong to their hosts.
Arr<ElementId> withOpenings(const ADocument& doc, const Arr<ElementId>& ids);
// Also with the doors and whatever else stands in them, and with the rows that these are in.
Arr<ElementId> withInserts(const ADocument& doc, const Arr<ElementId>& ids);
