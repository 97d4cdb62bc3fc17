// Finds everything that moves with the given elements: members of arrays and assemblies, the points that position a
// component, openings drawn for a floor, and whatever depends on these.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;

kvo::Set<ElementId> withPlacingElements(const ADocument* doc, const kvo::Set<ElementId>& ids);
// Adds the members of groups, which move with their group.
kvo::Set<ElementId> withMembersOfGroups(const ADocument* doc, const kvo::Set<ElementId>& ids);
// The family of an in-place component; -1 for others.
ElementId getInPlaceFamilyId(const Element& component);
