// The face that two members share whose ends meet.
#pragma once

#include "JoinCleanup/JoinRecords.h"
#include "Kernova/Curves/MiterCorners.h"

class FamilyInstance;
class Geometry;

// The corners of the joint: both points, one after the other. Err_SquareCutWanted: there is no such face.
Err getMiterCornerPoints(const FamilyInstance* inst, int end, const FamilyInstance* other, int otherEnd,
                         double (&corners)[6]);
// Adds the face to the target. Where the members are to be cut square, it is the end of the member.
Err buildEndJoinTargetFace(int index, const FamilyInstance* inst, int end, EndInfoListRef records, Geometry* target,
                           int otherIndex);
