// What users set on a single element, beside the place where it stands: its type, its sizes and values, the side that
// it turns to. A copy in an array keeps what was set on it. Members of a group are alike, and refuse it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class Element;

class RegisterSettings : public Registered<RegisterSettings> {
public:
    // Finds out whether something is set on an element and not on its original, and gives that to a third one, if there
    // is one. Both may name what the twins stand for, each its own.
    struct Comparison {
        const Element& original;
        const Element& own;
        const kvo::Map<ElementId, ElementId>& twins;
        bool isWhereBrought = false;  // then nobody has chosen another host for it
        bool wasLeftAlone = false;    // nothing took it along: where it stands has been set, too
        double rise = 0.0;            // by which it is higher above its level without anybody's doing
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
