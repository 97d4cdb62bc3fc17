// Framing, columns, foundations and masses keep data of their own with their instances; the modules that know them make it.
#pragma once

#include "Ostrel/ElementId.h"

class FamilyInstance;

// Instances of other categories keep what they have.
void createFamInstUserData(FamilyInstance* instance, ElementId categoryId);
