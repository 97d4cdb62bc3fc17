// Elements that follow another one at every turn, and mostly find that its change leaves them as they are, such as the
// parts of a component. They join a regeneration once the change has happened, and only if it concerns them. One object
// for each class, found from the class of the element that changes.
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

class Atom;
class Element;

class LateFollowers : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    // Whether a change of the atom may have any. All others join as soon as the change is to come.
    virtual bool mayExist(const Atom& changed, const Element& element) const = 0;
    virtual bool isLate(const Atom& changed, const Atom& step, const Element& follower) const = 0;
    // Whether the change, which has happened, matters to this one.
    virtual bool concerns(const Atom& changed, const Element& follower) const = 0;
};
