// Inserts can't be built before their host, and are demolished with it.
#pragma once

class Element;

// False if the two never exist at the same time, so that their phases can't be adjusted.
bool canFollowPhasesOf(const Element& host, const Element& element);
// Adjusts the phase in which the element is created, or the one in which it is demolished, to those of its host.
// Earlier adjustments are undone when the host's phases allow it.
void followPhaseOf(const Element& host, Element* element, bool ofCreation);
