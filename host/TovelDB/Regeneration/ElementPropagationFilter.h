// Keeps changes of one class of elements from spreading to classes that need not follow: one object for each class,
// found from the class of the element that changed.
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

class ARuntimeClass;
class Atom;
class Element;

class PropagationFilter : public DetachedVirtualSlot {
public:
    using DetachedVirtualSlot::DetachedVirtualSlot;
    virtual bool allowsPropagation(const Atom& changed, const ARuntimeClass* dependantClass) const = 0;
    // 2: the filter is asked; 0: everything spreads.
    virtual int getFilterMode() const = 0;
};

class ElementPropagationFilter : public PropagationFilter {
public:
    // Registers itself for the class, and leaves when destroyed.
    explicit ElementPropagationFilter(const ARuntimeClass* elementClass);
    ~ElementPropagationFilter() override;
    // Whether the change can matter to this one, as things are now. Only asked where its class can be affected.
    virtual bool concerns(const Atom& /*changed*/, const Element& /*dependant*/) const { return true; }
    static const ElementPropagationFilter* find(const ARuntimeClass* elementClass);
};
