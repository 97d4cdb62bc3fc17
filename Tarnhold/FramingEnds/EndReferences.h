// End references: the face or line of a neighbour that the user picked to cut off an end of framing.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class FamilyInstance;

// Reports that the end can't keep its reference to the element. Unless `asWarning`, the message offers a resolution.
Err postEndReferenceError(const FamilyInstance* inst, ElementId referenced, int end, bool asWarning);
