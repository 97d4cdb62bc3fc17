// What goes along when elements are moved: the members of a row or an assembly, the points on which a component stands,
// the openings that were drawn for a floor; then also what belongs to those.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;

kvo::Set<ElementId> withPlacingElements(const ADocument* doc, const kvo::Set<ElementId>& ids);
// Groups take their members along.
kvo::Set<ElementId> withMembersOfGroups(const ADocument* doc, const kvo::Set<ElementId>& ids);
// Of a component that was drawn in place; -1 for others.
ElementId getInPlaceFamilyId(const Element& component);
