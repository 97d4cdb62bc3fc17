#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

// The families in whose contents the element stands, at whatever depth.
kvo::Set<ElementId> getFamilyIds(const Element& element);
