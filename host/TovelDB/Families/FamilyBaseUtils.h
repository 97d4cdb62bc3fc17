// Texts about families for developers.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ADumpContext;
class Element;

// Id, class and the family that the element belongs to.
AString dbgElementAndMembershipInfoStrForVQTS(const Element* element);

namespace FamilyBaseUtils {
// Each family with the number of its members, and the families nested in it.
void printFamilyStructure(const ADocument* doc, const kvo::Set<ElementId>& familyIds, ADumpContext& out);
}  // namespace FamilyBaseUtils
