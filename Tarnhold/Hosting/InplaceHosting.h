// Inserts in families that were drawn in place: a wall, floor or roof of its own shape holds doors and windows like any other.
#pragma once

#include "Ostrel/Arr.h"

class Atom;
class Element;
class ElementId;
class Family;
class FamilyInstance;
class FamilyRef;
class Trf;

// The transform of an insert, or what it depends on.
void computeFamInstTrf(const Element* host, const FamilyInstance* insert, bool flippedX, bool flippedY, Trf* trf,
                       Arr<Atom>* parents);
// The reference to such a host that the type of an insert keeps; the caller's.
FamilyRef* makeInplaceFamHostSymRef(const Family* family, ElementId hostId, ElementId insertId);
