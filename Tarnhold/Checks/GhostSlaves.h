// Repairs instances whose computed type is missing or belongs to another master. This happens only in damaged
// documents.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class ControlledConstDocAccess;
class ControlledDocAccess;
class FamilyInstance;

// Also writes a line about the instance to the dump.
bool hasGhostSlave(const ControlledConstDocAccess& doc, const FamilyInstance* instance);
// Checks the instances in the contents of one family. True if some were repaired, or if the id isn't a family.
bool checkAndRepairGhostSlavesInFamily(const ControlledDocAccess& doc, ElementId familyId);

// Checks every instance of the document and reports to the journal and the dump. True if nothing needed repair.
bool checkAndRepairGhostSlaves(ADocument* doc);
// Checks only the given instances, or the whole document if `ids` is null. True if some were repaired.
bool repairGhostSlavesOfInstances(ADocument* doc, const Arr<ElementId>* ids);
// For merging changes of other users: checks before the merge, when it is created, and afterwards, when it is
// destroyed.
Owner<kvo::Closure0<void>> makeGhostSlaveFamSymChecker(ADocument* doc);
