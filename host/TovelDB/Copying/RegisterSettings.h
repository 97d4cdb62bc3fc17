// Settings that users change on a single element, such as its type, sizes and orientation. Copies in a row keep those
// that were set on them. Members of a group are always alike and reject them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class Element;

// Parameters, and settings without a parameter. Files contain both.
using SettingNames = kvo::Set<ElementId>;

namespace Setting {
inline constexpr ElementId Type{-2}, Host{-3}, Phases{-4}, Position{-5}, FlippedX{-6}, FlippedY{-7}, StartJoin{-8},
    EndJoin{-9}, Height{-10},  // of a wall, or of a slab above its level
    Option{-11},               // design option
    Size{-12},                 // of a pipe, duct or tray
    Base{-13},                 // height of a wall's base above its level
    Use{-14},                  // whether a floor is load-bearing
    Unlocked{-15},             // panels and mullions with another type than their grid requires
    Cuts{-16},                 // what a component cuts, such as a worktop
    Level{-17};                // of a pitched roof
}

class RegisterSettings : public Registered<RegisterSettings> {
public:
    // `other` is the original of `own`, or a former state of it.
    struct Comparison {
        const Element& other;
        const Element& own;
        const kvo::Map<ElementId, ElementId>& twins;  // maps counterparts of `other` to those of `own`
        double rise = 0.0;                            // how much the row raises `own` above its level
        ElementId twinOf(ElementId id) const {
            const ElementId* twin = kvo::find(twins, id);
            return twin ? *twin : id;
        }
    };
    using Compare = void (*)(const Comparison& comparison, SettingNames* differing);
    // Copies the named settings. If the family of `to` has the parameter under another id, that becomes its name.
    using Copy = void (*)(const Element& from, Element* to, SettingNames* names);
    explicit RegisterSettings(Compare compare, Copy copy = nullptr) : m_compare(compare), m_copy(copy) {}

    static SettingNames findDifferences(const Comparison& comparison);
    static void copy(const Element& from, Element* to, SettingNames* names);

private:
    Compare m_compare;
    Copy m_copy;  // null if the setting can't be copied
};
