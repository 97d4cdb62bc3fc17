// Moves elements that follow another without being attached to it, such as a footing with its column. Members of groups
// can't move individually; their group moves if all of its members would move in the same way.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"

class ADocument;
class Element;

class DependentGroups {
public:
    // The outermost group that contains the element but not the leader; -1 if the element can move individually.
    static ElementId findGroup(const Element& element, const Element& leader);
    // False if the element can move individually.
    bool take(const Element& element, const Element& leader, const Trf& way);
    void move(ADocument* doc) const;

private:
    kvo::Map<ElementId, kvo::Map<ElementId, Trf>> m_ways;  // by group and member
};
