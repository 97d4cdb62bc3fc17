// Whether an element exists in a phase or is visible in a view, which depends on the view's phase and design options.
// For each set of options, a view shows one in addition to the main model: the primary option, unless another one is
// selected.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class DBView;
class Element;

struct Presence {
    enum Enum : int { There = 0, NotYetBuilt = 1, Demolished = 2, InOtherOption = 3 };
};

// An element exists from the phase in which it is built until the one in which it is demolished. Without a phase, all
// elements exist.
Presence::Enum getPresence(const Element& element, ElementId phaseId);
Presence::Enum getPresence(const DBView& view, const Element& element);

ElementId getShownOption(const DBView& view, ElementId optionSetId);
Err showOption(DBView* view, ElementId optionId);
