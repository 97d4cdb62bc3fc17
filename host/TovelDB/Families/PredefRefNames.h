// What the predefined references of families are called: "Left", "Strong reference".
#pragma once

#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/Enumerations.h"

ResourceId getResIdFromRefName(FamilyPredefRef::RefName name);  // invalid for one without a text
