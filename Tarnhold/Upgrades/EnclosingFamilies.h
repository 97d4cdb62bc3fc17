// The families that contain the element, at any depth.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

kvo::Set<ElementId> getFamilyIds(const Element& element);
