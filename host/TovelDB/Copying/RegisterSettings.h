// Settings that users change on a single element, apart from its position: type, sizes, values, orientation. A copy in
// an array keeps its own settings. Members of a group are always alike and reject them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class Element;

class RegisterSettings : public Registered<RegisterSettings> {
public:
    // Finds settings that `own` has and `original` doesn't, and applies them to a third element if there is one. `own`
    // and `original` refer to their own counterparts; `twins` maps between them.
    struct Comparison {
        const Element& original;
        const Element& own;
        const kvo::Map<ElementId, ElementId>& twins;
        bool hasDefaultHost = false;  // its host was not chosen by the user
        bool wasLeftAlone = false;    // didn't move with anything, so its position was set, too
        double rise = 0.0;            // how much it was raised above its level automatically
        ElementId twinOf(ElementId id) const {
            const ElementId* twin = kvo::find(twins, id);
            return twin ? *twin : id;
        }
    };
    using TakeOver = bool (*)(const Comparison& comparison, Element* target);
    explicit RegisterSettings(TakeOver takeOver) : m_takeOver(takeOver) {}

    static bool areOthers(const Comparison& comparison);
    static void takeOver(const Comparison& comparison, Element* target);

private:
    TakeOver m_takeOver;
};
