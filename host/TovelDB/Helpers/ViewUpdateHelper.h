// Controls how an element's graphics in a view are created and updated.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/HelperFactory.h"

class DBView;
class GRep;

class ViewUpdateHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<ViewUpdateHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements without special rules.
    static Owner<ViewUpdateHelper> createHelper(Element* element);

    // Whether simplified graphics can be displayed until the real ones are created.
    virtual bool allowsDeferredGRep() const { return false; }
    virtual bool canGRepBeSimplified(const DBView*, double /*scale*/, double* /*size*/) const { return false; }
    virtual Owner<GRep> generateSimplifiedGRep(const DBView*, bool* visible) const;
};
