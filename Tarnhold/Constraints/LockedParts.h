// Places the nested parts of a family that are locked to each other.
#pragma once

class FamilyBase;

// Moves and stretches all parts at once so that their locks are satisfied. Their types must be up to date. Returns
// false if everything was in place.
bool placeLockedParts(const FamilyBase& family);
