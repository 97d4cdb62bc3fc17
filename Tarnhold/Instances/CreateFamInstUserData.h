// Framing, columns, foundations and masses keep data of their own with their instances; the modules that know them make
// it.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class FamilyInstance;

bool hasDataOfItsCategory(const FamilyInstance& instance);
// Instances of other categories keep what they have.
void createFamInstUserData(FamilyInstance* instance, ElementId categoryId);
// After a family drawn in place got another category: its instance becomes a mass, or is none any more. A change of its
// own.
void resynchFamInstUserData(ADocument* doc, ElementId familyId);
