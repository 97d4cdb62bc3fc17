// The families in whose contents the element is, at whatever depth.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

kvo::Set<ElementId> getFamilyIds(const Element& element);
