// The tracker of a type, which knows its slaves.
#include "Types/FamilySymbol.h"

bool FamilySymbol::needsFamilySlaveTracker() const { return false; }

ElementId FamilySymbol::attachFamilySlaveTrackerIfNeeded(ADocument*) { return ElementId(); }
