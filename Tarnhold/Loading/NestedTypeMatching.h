// Matches the types of nested families in two versions of the outer family, which uses them in family type parameters.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyBase;

// For each value (a type or a reference to one), finds the type of the other family with the same full name, in a
// family of the same category. All others are returned in `unmatched`.
void matchNestedFamilyTypes(const ADocument* doc, const kvo::Set<ElementId>& values, const FamilyBase* winner,
                            kvo::Map<ElementId, ElementId>* winnerToValue, kvo::Set<ElementId>* unmatched);
