// Descriptions of families for debugging.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ADumpContext;
class Element;

// The element's id, class and family.
AString dbgElementAndMembershipInfoStrForVQTS(const Element* element);

namespace FamilyBaseUtils {
// Prints each family with its number of members and its nested families.
void printFamilyStructure(const ADocument* doc, const kvo::Set<ElementId>& familyIds, ADumpContext& out);
}  // namespace FamilyBaseUtils
