// What the predefined references of families are called: "Left", "Strong reference".
#pragma once

#include "Kernova/Datums/FamilyPredefRef.h"
#include "Ostrel/ResourceId.h"

ResourceId getResIdFromRefName(FamilyPredefRef::RefName name);  // invalid for one without a text
