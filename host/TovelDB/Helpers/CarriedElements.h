// Finds elements attached to the faces of others, such as lamps and signs on walls, or a lamp on a desk that is on a
// slab.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class Element;
class MovePickPredicate;
class Trf;

// Skips the given elements and members of given groups. Skips members of arrays, because arrays place them. Members of
// other groups are held in place, unless their groups move, too.
enum class MembersOfGroups { Stay, GoAlong };
std::vector<Element*> findAttachedElements(ADocument* doc, const kvo::Set<ElementId>& carriers,
                                           MembersOfGroups members = MembersOfGroups::Stay);

// Moves groups whose members all depend on the moved elements, such as windows in a wall.
void moveDependentGroups(ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& trf);

// Maps the elements on planes that were on walls, ceilings or components deleted in the open transactions to those
// deleted elements. They haven't moved.
kvo::Map<ElementId, ElementId> findElementsOfDeletedHosts(const ADocument& doc);
