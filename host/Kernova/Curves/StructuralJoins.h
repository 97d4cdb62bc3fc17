// Joins framing with its supports. The family module decides which ends fit and how solids are cleaned up.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class CDAutoJoin;
class Element;

// True for beams, braces, columns and foundations.
bool isStructuralMember(const Element& element);

// Joins the changed elements. Call this after their curves have been joined; `joins` are the new joins from that step.
void joinStructure(ADocument* doc, const Arr<ElementId>& changed, const Arr<CDAutoJoin>& joins);
