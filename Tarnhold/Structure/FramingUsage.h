// What the usage of a structural member follows from, as long as nobody has chosen one.
#pragma once

#include "Ostrel/Arr.h"

class Atom;
class FamilyInstance;

// The ends of the member, and the usage and the ends of what carries it.
void addUsageAtoms(const FamilyInstance& member, Arr<Atom>* atoms);
