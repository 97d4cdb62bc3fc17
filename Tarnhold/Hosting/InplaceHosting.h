// Places inserts in walls, floors and roofs with a custom shape, which are families drawn in place.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/Arr.h"

class Atom;
class Element;
class FamilyInstance;
class InplaceInsertionHelper;
class Trf;

// The kind of host that an in-place family is for its inserts.
FamHost::FamilyHosts getHostTypeForFamilyInstance(const Element* host);
bool insertInInplaceHostUsesAssocLevel(FamHost::FamilyHosts hostType, const FamilyInstance* instance);

// The insert's position on such a host. A part uses the position of the component that contains it. Null for all other
// instances.
const InplaceInsertionHelper* getPlaceInShape(const FamilyInstance& insert);

// The transform of an insert in such a host or in a face wall, and the atoms that it depends on. Either output may be
// null.
void computeFamInstTrf(const Element* host, const FamilyInstance* insert, bool flippedX, bool flippedY, Trf* trf,
                       Arr<Atom>* parents);

// Inserts in walls drawn in place used to be rotated without their flips being updated. Sets the flips that match the
// transform.
void fixInsertFlipsInInplaceWall(FamilyInstance* insert);
