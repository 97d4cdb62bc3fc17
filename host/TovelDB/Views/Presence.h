// Whether an element is there in a phase, or in a view: in its phase, and in the design options that it shows. Of each
// set of options a view shows one beside the main model: the primary one, until another is chosen.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class DBView;
class Element;

struct Presence {
    enum Enum : int { There = 0, NotYetBuilt = 1, Demolished = 2, InOtherOption = 3 };
};

// From the phase in which it is built until that in which it is demolished. Without a phase all is there.
Presence::Enum getPresence(const Element& element, ElementId phaseId);
Presence::Enum getPresence(const DBView& view, const Element& element);

ElementId getShownOption(const DBView& view, ElementId optionSetId);
Err showOption(DBView* view, ElementId optionId);
