// Instances that are built from a type which is none of theirs, or is gone. Only damage brings that about: such an
// instance is given its own type again.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ControlledConstDocAccess;
class ControlledDocAccess;
class FamilyInstance;

// Writes a line to the dump about an instance that has one.
bool hasGhostSlave(const ControlledConstDocAccess& doc, const FamilyInstance* instance);
// Looks at the instances in the contents of one family. True when some were repaired, and when the id is no family's.
bool checkAndRepairGhostSlavesInFamily(const ControlledDocAccess& doc, ElementId familyId);

// Looks at every instance of the document, and tells the journal and the dump. True when there was nothing to repair.
bool checkAndRepairGhostSlaves(ADocument* doc);
// Only the given instances; all of the document for null. True when some were repaired.
bool repairGhostSlavesOfInstances(ADocument* doc, const Arr<ElementId>* ids);
// For merges of what others have changed: looks before them, when it is made, and after them, when it goes.
Owner<kvo::Closure0<void>> makeGhostSlaveFamSymChecker(ADocument* doc);
