// The face or line of a neighbour at which the user wants an end of framing to be cut off.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class FamilyInstance;

// Tells the user that the end cannot keep its reference to the element. Without `asWarning` with the way out.
Err postEndReferenceError(const FamilyInstance* inst, ElementId referenced, int end, bool asWarning);
