// References picked on instances, and the planes of a type by which its instances are measured. The first three
// reference faces of a type are left, centre and right.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class FamilyInstance;
class GeomRef;
class Pick;
class Plane;

// Returns Err_Failure and null if the type doesn't have the face or it isn't planar. The type owns the plane.
Err getNthRefFacePlane(const FamilyInstance* instance, int index, const Plane** plane);
// Converts a reference into an instance's type to one on the given element, which can be the type or the instance.
// Returns false and leaves `ref` unchanged if it is another kind of reference.
bool convertSymRefToInstRef(GeomRef& ref, ElementId elementId);
// The centre plane of an instance across its width, depth or height (axis 0, 1 or 2).
Err getCenterReference(const FamilyInstance* instance, int axis, GeomRef* ref);
bool isCenterReference(const FamilyInstance* instance, const GeomRef& ref);
Err getCenterReference(const Element* element, int axis, GeomRef* ref);  // Err_Failure if it isn't an instance
// Some members are positioned by their top instead of their centre.
Err getCenterOrTopReference(const FamilyInstance* instance, int axis, GeomRef* ref);
bool isCenterOrTopReference(const FamilyInstance* instance, const GeomRef& ref);
// Whether left and right are equally far from the centre. `width` may be null.
bool areInstXRefsSymmAboutY(const FamilyInstance* instance, double* width = nullptr);
// The plane at which the wall's layers wrap round the instance, in model coordinates.
void getClosurePlane(const FamilyInstance* instance, Plane* plane);

// References of a slanted column: each line has a number and the ends 0 and 1. Outputs may be null.
int getSlantedColumnSnapRefTag();
bool isASlantedColumnSnapReference(const GeomRef& ref);
Err getSlantedColumnSnapRefInfo(const GeomRef& ref, int* number, int* end, bool warn);

// Whether the pick is a reference used to snap to structural members in 3D.
bool isStruct3DSnappingPick(const Element* element, const Pick& pick);

// Whether the pick is a face that can be offset from its position in the family. Outputs may be null: `ref` is the
// picked reference, `famRef` the one in the family, and `flip` is -1 if the type measures `offset` in the opposite
// direction.
bool isGeomRefHandlePick(const FamilyInstance* instance, const Pick& pick, GeomRef* ref = nullptr,
                         GeomRef* famRef = nullptr, double* offset = nullptr, int* flip = nullptr);
// Whether the pick is a draggable side. `handle` is its index in the type.
bool isHandlePick(const FamilyInstance* instance, const Pick& pick, int* handle = nullptr);
