// Fits instances to their hosts: inserts are placed on a chord of a round wall, free components follow the height and
// slope of what is below them. FamilyInstance::computeTrf combines these functions.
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

// Returns the insert's point on the wall's curve, and the rotation needed in addition to following the curve.
void computeArcWallInsertTrf(const FamilyInstance* instance, const VWall* wall, double typeOriginX, bool handFlip,
                             XYZ* origin, Trf* correction);
// The x coordinates of the type's left, centre and right references; 0 for missing ones.
void getRefFaceXPositions(const FamilyInstance* instance, double (&x)[3]);
// The width of the type's cuts. Fails on curved outlines unless `allowArcs` is set.
Err getCutsXExtent(const FamilyInstance* instance, bool allowArcs, double* min, double* max);
// Adjusts the height of free components to their level or to what is below them.
void adjustOriginToLevelAndHost(const FamilyInstance* instance, bool mirrored, bool postFailure, InstanceAxes* axes);
// Rotates the axes so that z, which is `up`, matches the host's normal, and puts the type's origin at `target`.
void alignAxesToHostNormal(const XYZ& up, const XYZ& hostNormal, const XYZ& typeOrigin, const XYZ& target,
                           bool mirrored, InstanceAxes* axes);
// The transform from family coordinates to the displayed position. Takes into account that a flipped instance uses a
// mirrored type.
Trf getShownPlace(const FamilyInstance& instance);
// The placement point that results in the current transform: the type's origin. Its height only counts if the type was
// drawn on a face.
XYZ getPlacedPoint(const FamilyInstance& instance);
// Points of the cut-out that the instance would make in the host if it were placed at `trial`.
void getInsertTestPoints(const FamilyInstance* instance, const HostObj* host, const Trf* trial, Arr<XYZ>* points);
