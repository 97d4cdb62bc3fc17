// The display names of the predefined references, such as "Left" or "Strong reference".
#pragma once

#include "Kernova/Datums/FamilyPredefRef.h"
#include "Ostrel/ResourceId.h"

ResourceId getResIdFromRefName(FamilyPredefRef::RefName name);  // invalid if there is no text for it
