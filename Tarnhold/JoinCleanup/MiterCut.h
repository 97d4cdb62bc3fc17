// The shared face of two members that meet end to end.
#pragma once

#include "JoinCleanup/JoinRecords.h"
#include "Kernova/Curves/MiterCorners.h"

class FamilyInstance;
class Geometry;

// The two corners of the mitre, as x, y, z each. Err_SquareCutWanted if there is no such face.
Err getMiterCornerPoints(const FamilyInstance* inst, int end, const FamilyInstance* other, int otherEnd,
                         double (&corners)[6]);
// Adds the face to the target. If the members must be cut square, it is the end face of the member.
Err buildEndJoinTargetFace(int index, const FamilyInstance* inst, int end, EndInfoListRef records, Geometry* target,
                           int otherIndex);
