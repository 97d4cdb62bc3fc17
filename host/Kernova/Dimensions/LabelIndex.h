// An index of the elements that each parameter labels.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Dimensions and arrays.
const kvo::Set<ElementId>& findLabeledBy(const ADocument* doc, ElementId paramId);
