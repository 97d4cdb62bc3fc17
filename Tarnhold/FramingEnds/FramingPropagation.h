// Queries about the neighbours of framing, used to choose the steps that keep ends joined.
#pragma once

class FamilyInstance;

// Whether a neighbour is in another plane, or in one computed from its line. `end`: -1 for both ends.
bool isJoinedToBeamInOtherPlane(const FamilyInstance* inst, int end);
// Whether the brace and another one are attached to each other. Neither then follows the other.
bool hasMutuallyAttachedBraceAtEnd(const FamilyInstance* brace, int end);
