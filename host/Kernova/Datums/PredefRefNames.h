// What the predefined references of families are called: "Left", "Strong reference".
#pragma once

#include "Ostrel/ResourceId.h"
#include "Kernova/Datums/FamilyPredefRef.h"

ResourceId getResIdFromRefName(FamilyPredefRef::RefName name);  // invalid for one without a text
