// The height of an instance in the model, and of a column between its two levels.
#pragma once

class FamilyInstance;

// The height in the model, not above the instance's level.
double getHeightInModel(const FamilyInstance& instance);

// Whether the instance still has a height if its offset from the base (0) or top (1) level is changed to `offset`. If
// not, posts an error.
bool levelOffsetChangeIsValid(const FamilyInstance* instance, int end, double offset);
// Warns if the levels of a column have passed each other, so that its base is above its top.
void warnIfUpsideDown(const FamilyInstance* instance);
