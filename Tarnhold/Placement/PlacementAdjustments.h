// What fits an instance to its host: inserts sit on a chord of a round wall, free components take the height and the
// slope of what lies below them. FamilyInstance::computeTrf puts these together.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Trf.h"

class FamilyInstance;
class HostObj;
class VWall;

struct InstanceAxes {
    XYZ x, y, z, origin;

    Trf getTrf() const { return Trf(x, y, z, origin); }
};

// The point on the curve of the wall where an insert stands, and how it is turned there besides following the curve.
void computeArcWallInsertTrf(const FamilyInstance* instance, const VWall* wall, double typeOriginX, bool handFlip,
                             XYZ* origin, Trf* correction);
// The places across the type's width of its left, middle and right reference; 0 where there is none.
void getRefFaceXPositions(const FamilyInstance* instance, double (&x)[3]);
// The width of what the type cuts out. Fails on curved outlines unless arcs are allowed.
Err getCutsXExtent(const FamilyInstance* instance, bool allowArcs, double* min, double* max);
// Heights of free components that stand on a level or on what is below them.
void adjustOriginToLevelAndHost(const FamilyInstance* instance, bool mirrored, bool postFailure, InstanceAxes* axes);
// Turns the axes, whose z is `up`, to the normal of a host, and puts the type's origin on the target.
void alignAxesToHostNormal(const XYZ& up, const XYZ& hostNormal, const XYZ& typeOrigin, const XYZ& target,
                           bool mirrored, InstanceAxes* axes);
// From the coordinates of the family to where the instance shows it. A flipped one has a mirrored type.
Trf getShownPlace(const FamilyInstance& instance);
// The point whose placement has made the present transform: the type's origin, whose height counts only where the type
// was drawn on a face.
XYZ getPlacedPoint(const FamilyInstance& instance);
// Points of what the instance, if it stood as the transform says, would cut out of the host.
void getInsertTestPoints(const FamilyInstance* instance, const HostObj* host, const Trf* trial, Arr<XYZ>* points);
