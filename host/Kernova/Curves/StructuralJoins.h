// Joins framing with what carries it. Which ends fit, and how the solids are cleaned up, the family module knows.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class CDAutoJoin;
class Element;

// Beams, braces, columns and foundations.
bool isStructuralMember(const Element& element);

// For the changed elements, after their curves were joined. `joins`: what is new among those.
void joinStructure(ADocument* doc, const Arr<ElementId>& changed, const Arr<CDAutoJoin>& joins);
