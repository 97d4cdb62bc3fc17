// What stands in or on something else is built no earlier than that, and demolished with it.
#pragma once

class Element;

// False where the two are never there together: nothing can be reconciled then.
bool canFollowPhasesOf(const Element& host, const Element& element);
// Moves the phase in which the element is built, or the one in which it is demolished, into those of its host. What was
// demolished, or built later, only because its host was comes back with that.
void followPhaseOf(const Element& host, Element* element, bool ofCreation);
