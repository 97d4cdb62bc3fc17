// Whom the ends of framing meet, for the choice of the steps that keep them there.
#pragma once

class FamilyInstance;

// The neighbour lies in another plane, or in one that follows from its line. End -1: at any end.
bool isJoinedToBeamInOtherPlane(const FamilyInstance* inst, int end);
// Two braces that hold each other: neither follows the other.
bool hasMutuallyAttachedBraceAtEnd(const FamilyInstance* brace, int end);
