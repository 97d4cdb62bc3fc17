// Groups, rows and assemblies: their members go into design options and phases with them.
#pragma once

#include "Ostrel/Arr.h"

class Element;

// Of a whole that is in its document. Those that are no part of the building, such as sketches, are left out.
Arr<Element*> getMembersInBuilding(const Element& whole);
