// What is picked on an instance, and the planes of a type that its instances are measured by. The first reference faces
// of a type are those across its width: left, middle and right.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class FamilyInstance;
class GeomRef;
class Pick;
class Plane;

// Err_Failure, and null, when the type lacks the face or it is not plane. The plane is the type's.
Err getNthRefFacePlane(const FamilyInstance* instance, int index, const Plane** plane);
// A reference into an instance's type becomes one to an element, the type itself or the instance; others stay, and the
// result is false.
bool convertSymRefToInstRef(GeomRef& ref, ElementId elementId);
// The middle plane of an instance across its width, depth or height: axis 0, 1 or 2.
Err getCenterReference(const FamilyInstance* instance, int axis, GeomRef* ref);
bool isCenterReference(const FamilyInstance* instance, const GeomRef& ref);
Err getCenterReference(const Element* element, int axis, GeomRef* ref);  // Err_Failure for what is no instance
// Some members are held by their top instead of their middle.
Err getCenterOrTopReference(const FamilyInstance* instance, int axis, GeomRef* ref);
bool isCenterOrTopReference(const FamilyInstance* instance, const GeomRef& ref);
// Whether left and right are equally far from the middle; the width may be null.
bool areInstXRefsSymmAboutY(const FamilyInstance* instance, double* width = nullptr);
// The plane in which a wall's layers close round the instance, in the model.
void getClosurePlane(const FamilyInstance* instance, Plane* plane);

// The references of a column that leans: its lines are numbered, and have the ends 0 and 1. Outputs may be null.
int getSlantedColumnSnapRefTag();
bool isASlantedColumnSnapReference(const GeomRef& ref);
Err getSlantedColumnSnapRefInfo(const GeomRef& ref, int* number, int* end, bool warn);

// The references by which structural members are found in space.
bool isStruct3DSnappingPick(const Element* element, const Pick& pick);

// A face that keeps its distance from where the family has it. Outputs may be null: the reference, as picked and in the
// family; the distance; -1 when it counts the other way in the type.
bool isGeomRefHandlePick(const FamilyInstance* instance, const Pick& pick, GeomRef* ref = nullptr,
                         GeomRef* famRef = nullptr, double* offset = nullptr, int* flip = nullptr);
// A side that can be dragged, and its number in the type.
bool isHandlePick(const FamilyInstance* instance, const Pick& pick, int* handle = nullptr);
