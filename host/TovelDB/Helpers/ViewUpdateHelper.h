// How an element's graphics in a view are made and renewed.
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
    // Null for elements that follow the general rules.
    static Owner<ViewUpdateHelper> createHelper(Element* element);

    // Simplified graphics may stand in for the real ones, which are made later.
    virtual bool allowsDeferredGRep() const { return false; }
    virtual bool canGRepBeSimplified(const DBView*, double /*scale*/, double* /*size*/) const { return false; }
    virtual Owner<GRep> generateSimplifiedGRep(const DBView*, bool* visible) const;
};
