// Names of elements: renaming, and finding a free name.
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
    // The helper for the element's class; the base's answers when nobody registered another.
    static Owner<NamingHelper> createHelper(Element* element);

    // A name that is found again in a list: something else than blanks, on one line.
    static bool isUsable(const AString& name);
    // Refuses what is no usable name.
    virtual Err setName(ADocument* doc, const AString& name);
    virtual bool isNameUnique(ADocument* doc, const AString& name) const;
    // Takes the name, or the name with the lowest number that makes it free.
    virtual Err setNameUnique(ADocument* doc, const AString& name);
    virtual AString uniqifyName(ADocument* doc, const AString& name) const;
    virtual void getNaturalName(const ADocument* doc, AString* name, bool flag) const;
    AString getNameForPick(const Pick& pick) const { return getNameForPick_(pick); }

protected:
    virtual AString getNameForPick_(const Pick& pick) const;
};
