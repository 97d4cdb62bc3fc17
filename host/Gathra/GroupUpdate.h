// Brings groups in line with another one of their type: one that was modified, or the one from which they are placed.
// Existing members keep their ids. Members of inner groups are updated with all others, because these may host them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class ElementGroup;

struct GroupChanges {
    kvo::Map<ElementId, const Element*> former;  // changed elements as they were when the groups matched
    kvo::Set<int> unchanged;                     // indices of members whose twins needn't be updated
    // Members that need a host and find none are refused in new groups, and left out of others.
    bool areGroupsNew = false;
};

// Gives other elements on a plane of the group their own one: the plane moves with the group and is deleted with it.
// Signs that were added to a wall of the group may be in it, too.
void leavePlaneToMembers(ADocument* doc, ElementId planeId, const kvo::Set<ElementId>& members);

Err updateGroups(const Arr<ElementGroup*>& groups, const ElementGroup& source, const GroupChanges& changes);
