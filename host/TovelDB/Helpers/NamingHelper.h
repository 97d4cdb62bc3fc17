// Renames elements and finds unused names.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "TovelDB/Document/HelperFactory.h"

class ADocument;
class Pick;

class NamingHelper : public ElementHelper {
public:
    using FactorySlot = HelperFactorySlot<NamingHelper>;
    using ElementHelper::ElementHelper;
    // The helper registered for the element's class, or the base implementation.
    static Owner<NamingHelper> createHelper(Element* element);

    // A usable name is a single line that isn't blank.
    static bool isUsable(const AString& name);
    // Rejects unusable names.
    virtual Err setName(ADocument* doc, const AString& name);
    virtual bool isNameUnique(ADocument* doc, const AString& name) const;
    // Sets the name, adding the lowest number that makes it unique if necessary.
    virtual Err setNameUnique(ADocument* doc, const AString& name);
    virtual AString uniqifyName(ADocument* doc, const AString& name) const;
    virtual void getNaturalName(const ADocument* doc, AString* name, bool) const;
    AString getNameForPick(const Pick& pick) const { return getNameForPick_(pick); }

protected:
    virtual AString getNameForPick_(const Pick& pick) const;
};
