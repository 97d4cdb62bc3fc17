// Lets an element of a linked document be copied and watched, so that the copy tells when its original has changed.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class Element;
class Pick;
class WatchElem;

class CopyWatchHelper {
public:
    virtual ~CopyWatchHelper() = default;
    virtual bool canBeUnwatched(const Element*) const { return true; }
    virtual bool canBeWatchingElement(const Element*) const { return true; }
    virtual void updateWatchingElementForWatchRemoval(Element*) const {}
    static bool canDeriveFromElement(const ADocument*, const ADocument*, ElementId) { return false; }
};
