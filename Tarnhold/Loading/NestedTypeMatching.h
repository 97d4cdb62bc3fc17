// Types of nested families, which the family-type parameters of the outer one take as values, in two versions of it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyBase;

// Finds for each value, a type or what stands for one, its like among those of the other family: of the same full name,
// in a family of the same kind. The rest is unmatched.
void matchNestedFamilyTypes(const ADocument* doc, const kvo::Set<ElementId>& values, const FamilyBase* winner,
                            kvo::Map<ElementId, ElementId>* winnerToValue, kvo::Set<ElementId>* unmatched);
