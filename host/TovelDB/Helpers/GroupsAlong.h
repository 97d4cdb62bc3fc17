// What goes along with something that nothing ties it to, such as a footing with its column. In a group it can't go by
// itself; the group does, when all that it moves would go the same way.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

class ADocument;
class Element;

class GroupsAlong {
public:
    // The outermost group that holds the element and not its leader; -1 when it may go by itself.
    static ElementId findGroup(const Element& element, const Element& leader);
    // False when it may go by itself.
    bool take(const Element& element, const Element& leader, const Trf& way);
    void move(ADocument* doc) const;

private:
    kvo::Map<ElementId, kvo::Map<ElementId, Trf>> m_ways;  // of members, by their groups
};
