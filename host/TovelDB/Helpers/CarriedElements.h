// What stands on the faces of others, such as lamps and signs on walls, and the lamp on a desk that stands on a slab.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class Element;
class MovePickPredicate;
class Trf;

// Without what is among the given elements itself, or in a group that is. Rows see to what is theirs. Members of groups
// are held by these, unless the groups go along.
enum class MembersOfGroups { Stay, GoAlong };
std::vector<Element*> findWhatStandsOn(ADocument* doc, const kvo::Set<ElementId>& carriers,
                                       MembersOfGroups members = MembersOfGroups::Stay);

// Groups whose members all hang on what was moved, such as windows in a wall, have moved with it, and are notified.
void letGroupsFollowCarriers(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& trf);

// What lies in planes on walls, ceilings or components that the open transactions have deleted, and on which. It has
// stayed where it was.
kvo::Map<ElementId, ElementId> findWhatLostItsCarrier(const ADocument& doc);
