// Groups, arrays and assemblies, whose members always have the same design option and phases.
#pragma once

#include "Ostrel/Arr.h"

class Element;

// The members of an element in a document, except those that aren't part of the building, such as sketches.
Arr<Element*> getMembersInBuilding(const Element& whole);
