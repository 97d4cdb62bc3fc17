// What family members of several kinds have in common when they add themselves to a family type.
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

// A member's solid as the type has it: bent when the type is. Null when it cannot be bent.
Owner<Geometry> copyForFamSym(const FamSymRegenArgs& args, const Geometry& solid);

// A solid, with what the plans' cut planes leave of it. Fails when it cannot be bent with its type.
Err addSolidToFamSym(FamSymRegenArgs* args, const Geometry& solid, const FamElemVisibility& visibility,
                     ElementId materialId, bool isNeverCut);

// A plane that instances can be dimensioned or aligned to. `tag`: of the member's planes, -1 when it is one itself.
void addRefPlaneToFamSym(FamSymRegenArgs* args, const Plane& plane, int refName, bool isReference, int tag = -1);

// A curve of the model, or a symbolic one that shows when its plane is looked at. Fails as a solid does.
Err addCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve, const FamElemVisibility& visibility,
                     const XYZ* symbolicNormal);

// A line of a profile family. What closes with it is a loop of the type's profile, each curve tagged with its member.
void addProfileCurveToFamSym(FamSymRegenArgs* args, const GCurve& curve);
