// Helpers for family members that add their geometry to a family type.
#pragma once
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class FamElemVisibility;
class FamSymRegenArgs;
class GCurve;
class Geometry;
class Plane;
struct XYZ;

// A copy of the member's solid, bent if the type is bent. Null if it can't be bent.
Owner<Geometry> copyForFamSym(const FamSymRegenArgs& args, const Geometry& solid);

// Adds a solid and the parts of it that remain at the cut planes of plans. Fails if the type is bent and the solid
// can't be.
Err addSolidToFamSym(FamSymRegenArgs* args, const Geometry& solid, const FamElemVisibility& visibility,
                     ElementId materialId, bool isNeverCut);

// Adds a plane to which instances can be dimensioned or aligned. `tag` identifies one of the member's planes; -1 if the
// member itself is the plane.
void addRefPlaneToFamSym(FamSymRegenArgs* args, const Plane& plane, int refName, bool isReference, int tag = -1);

// Adds a model curve, or a symbolic one that is only visible perpendicular to its plane. Fails if the type is bent and
// the curve can't be.
Err addCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve, const FamElemVisibility& visibility,
                     const XYZ* symbolicNormal);

// Adds a line of a profile family. Closed outlines become loops of the type's profile; each curve is tagged with its
// member.
void addProfileCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve);
