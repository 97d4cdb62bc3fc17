// Instances that are built from a type which is none of theirs, or is gone. Only damage brings that about: such an
// instance is given its own type anew.
#pragma once

#include "Ostrel/ElementId.h"

class ControlledConstDocAccess;
class ControlledDocAccess;
class FamilyInstance;

// Writes a line to the dump about an instance that has one.
bool hasGhostSlave(const ControlledConstDocAccess& doc, const FamilyInstance* instance);
// Looks at the instances in the contents of one family. True when some were repaired, and when the id is no family's.
bool checkAndRepairGhostSlavesInFamily(const ControlledDocAccess& doc, ElementId familyId);
