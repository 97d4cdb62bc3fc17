// The planes of a type that its instances are measured by. The first reference faces of a type stand across its width:
// left, middle and right.
#pragma once

#include "Ostrel/Err.h"

class FamilyInstance;
class Plane;

// 1, and null, when the type lacks the face or it is not plane. The plane is the type's.
Err getNthRefFacePlane(const FamilyInstance* instance, int index, const Plane** plane);
// Whether left and right are equally far from the middle; the width may be null.
bool areInstXRefsSymmAboutY(const FamilyInstance* instance, double* width = nullptr);
// The plane in which a wall's layers close round the instance, in the model.
void getClosurePlane(const FamilyInstance* instance, Plane* plane);
