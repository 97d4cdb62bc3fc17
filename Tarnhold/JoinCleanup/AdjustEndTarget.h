// The faces that cut off an end cleaned up by an AdjustEndGStep.
#pragma once

#include "JoinCleanup/JoinRecords.h"
#include "Ostrel/Owner.h"

class FamilyInstance;
class Geometry;
class Surface;

// For the first two members of a joint, against each other. Err_NotApplicable if the end doesn't reach the other.
Err buildFirstElementsTargetGeom(int index, const FamilyInstance* inst, int end, const Arr<OffsetEndInfo>& merged,
                                 Geometry* target, Arr<ShapeHandleForEndAdjust>* handles);
// A surface along the centre of a wall or beam, moved by the recorded offset. `side` is the side that the end comes
// from: 0 left, 1 right. Null for other elements.
Owner<Surface> getJoinTargetSurface(const OffsetEndInfo& record, const Element* joined, int side);
// Adds the face, and the control that moves it.
void buildSideJoinTargetFace(const FamilyInstance* inst, int end, ElementId joinedId, Owner<Surface> surface,
                             Geometry* target, Arr<ShapeHandleForEndAdjust>* handles);

double getHalfJoinWidth(const Element* element);  // for walls and members; otherwise 0
// Keeps the end from stopping outside the neighbour, on either side.
double clampJoinOffset(double offset, double halfWidth);
// The control is placed half a foot below the point.
ShapeHandleForEndAdjust makeEndHandle(const XYZ& point, const XYZ& direction, ElementId joinedId);
