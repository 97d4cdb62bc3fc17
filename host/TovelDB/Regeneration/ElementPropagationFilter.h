// Prevents changes to elements of one class from spreading to classes that don't need them. There is one object per
// class, looked up by the class of the changed element.
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

class ARuntimeClass;
class Atom;
class Element;

class PropagationFilter : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual bool allowsPropagation(const Atom& changed, const ARuntimeClass* dependantClass) const = 0;
    virtual bool isUsed() const = 0;  // if not, everything is propagated
};

class ElementPropagationFilter : public PropagationFilter {
public:
    // Registered for the class until it is destroyed.
    explicit ElementPropagationFilter(const ARuntimeClass* elementClass);
    ~ElementPropagationFilter() override;
    // Whether the change can currently affect this element. Only called if its class can be affected.
    virtual bool concerns(const Atom& /*changed*/, const Element& /*dependant*/) const { return true; }
    static const ElementPropagationFilter* find(const ARuntimeClass* elementClass);
};
