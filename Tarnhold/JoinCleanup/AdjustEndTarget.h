// The faces at which an end stops that an AdjustEndGStep cleans up.
#pragma once

#include "JoinCleanup/JoinRecords.h"
#include "Ostrel/Owner.h"

class FamilyInstance;
class Geometry;
class Surface;

// For one of the first two who meet, against the other one. Err_NotApplicable: the end does not reach him.
Err buildFirstElementsTargetGeom(int index, const FamilyInstance* inst, int end, const Arr<OffsetEndInfo>& merged,
                                 Geometry* target, Arr<ShapeHandleForEndAdjust>* handles);
// A surface along the middle of a wall or beam, away from there by the recorded offset. The side is the one that the
// end comes from: 0 left, 1 right. Null for any others.
Owner<Surface> getJoinTargetSurface(const OffsetEndInfo& record, const Element* joined, int side);
// Adds the face, and the handle that moves it.
void buildSideJoinTargetFace(const FamilyInstance* inst, int end, ElementId joinedId, Owner<Surface> surface,
                             Geometry* target, Arr<ShapeHandleForEndAdjust>* handles);

double getHalfJoinWidth(const Element* element);  // of a wall or member; 0 for any others
// No end leaves the neighbour on the far side, nor stops before him.
double clampJoinOffset(double offset, double halfWidth);
// It hangs a little below the face.
ShapeHandleForEndAdjust makeEndHandle(const XYZ& point, const XYZ& direction, ElementId joinedId);
