// Creates parts from an element, which divide its solids for construction.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/HelperFactory.h"

class ADocument;

class DPartHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<DPartHelper>;
    using ElementHelper::ElementHelper;
    // Null for elements that can't have parts.
    static Owner<DPartHelper> createHelper(Element* element);
    static bool canCreateParts(const ADocument* doc, const HostOrLinkElementId& source);

    virtual bool canCreateParts_() const = 0;
    virtual void createPartMaker_(ADocument* doc, const HostOrLinkElementId& source) const = 0;
    virtual bool canBeDivided() const { return true; }
};
