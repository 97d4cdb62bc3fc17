// Finds what a parameter labels, and asks nothing else.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Dimensions and arrays.
const kvo::Set<ElementId>& findLabeledBy(const ADocument* doc, ElementId paramId);
