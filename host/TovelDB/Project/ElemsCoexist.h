// Whether two elements can exist at the same time: they aren't in different design options, and both exist in at least
// one phase.
#pragma once

class Element;

bool elemsCoexist(const Element* a, const Element* b);
// Whether the element may end at the other or be cut by it. An element of the main model may not if the other one
// belongs to a design option, which isn't always shown. Move it into the option, too.
bool mayRelyOn(const Element* element, const Element* other);
// Gives the element the same phases as the other.
void takePhasesOf(Element* element, const Element& other);
