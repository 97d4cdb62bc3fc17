// Elements that depend on another one but are rarely affected by its changes, such as the parts of a component. They
// only join a regeneration after the change, and only if it affects them. There is one object per class, looked up by
// the class of the changed element.
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

class Atom;
class Element;

class DeferredFollowers : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    // Whether a change to the atom can have late followers. All others join before the change has happened.
    virtual bool mayExist(const Atom& changed, const Element& element) const = 0;
    // Whether the step can wait, if its element is a late follower.
    virtual bool mayWait(const Atom& step, const Element& follower) const = 0;
    virtual bool isLate(const Atom& changed, const Element& follower) const = 0;
    // Whether the completed change affects this late follower.
    virtual bool concerns(const Atom& changed, const Element& follower) const = 0;
};
