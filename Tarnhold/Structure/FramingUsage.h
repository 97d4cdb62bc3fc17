// What the default usage of a structural member depends on.
#pragma once

#include "Ostrel/Arr.h"

class Atom;
class FamilyInstance;

// The ends of the member, and the usage and ends of its supports.
void addUsageAtoms(const FamilyInstance& member, Arr<Atom>* atoms);
