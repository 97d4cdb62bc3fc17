// Inserts in families that were drawn in place: a wall, floor or roof of its own shape holds doors and windows like any
// other.
#pragma once

#include "Ostrel/Arr.h"

class Atom;
class Element;
class FamilyInstance;
class InplaceInsertionHelper;
class Trf;

// Where an insert sits on such a host. A part has the place of the component around it; null for all others.
const InplaceInsertionHelper* getPlaceInShape(const FamilyInstance& insert);

// The transform of an insert in such a host or in a face wall, and what it depends on. Each may be null.
void computeFamInstTrf(const Element* host, const FamilyInstance* insert, bool flippedX, bool flippedY, Trf* trf,
                       Arr<Atom>* parents);

// Inserts in walls drawn in place once were turned round without their flips saying so. Gives them the flips that fit.
void fixInsertFlipsInInplaceWall(FamilyInstance* insert);
