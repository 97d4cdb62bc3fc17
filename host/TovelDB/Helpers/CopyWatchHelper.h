// Lets an element monitor an element of a linked document and report changes to it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class Element;
class Pick;
class WatchElem;

// A class that overrides nothing can't watch anything, because canWatchPickInternal() returns
// false by default.
class CopyWatchHelper {
public:
    virtual ~CopyWatchHelper() = default;
    virtual bool canBeWatchingElement(const Element*) const { return true; }
    // The rule for the watched pick is asked only after the element itself has been accepted.
    bool canWatchPick(const Element* element, const Pick* watched) const {
        return canBeWatchingElement(element) && canWatchPickInternal(element, watched);
    }
    // Doesn't ask canWatchPick() itself. By default no rules are added and the result is success.
    Err addWatchRules(const Element* element, const Pick* watched, WatchElem* watch) const {
        return addWatchRulesInternal(element, watched, watch);
    }
    virtual void updateWatchingElementForWatchRemoval(Element*, const WatchElem*) const {}

protected:
    virtual bool canWatchPickInternal(const Element*, const Pick*) const { return false; }
    virtual Err addWatchRulesInternal(const Element*, const Pick*, WatchElem*) const { return Err_Success; }
};
