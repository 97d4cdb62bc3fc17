// Creates the additional data of framing, column, foundation and mass instances. The data classes belong to other
// modules, which create them here on request.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class FamilyInstance;

bool hasDataOfItsCategory(const FamilyInstance& instance);
// Leaves instances of other categories unchanged.
void createFamInstUserData(FamilyInstance* instance, ElementId categoryId);
// Call this after the category of an in-place family has changed: its instance becomes a mass or stops being one. Runs
// as a separate change.
void resynchFamInstUserData(ADocument* doc, ElementId familyId);
