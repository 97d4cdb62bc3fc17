// Whether two elements can stand side by side: neither belongs to another design option than the other, and there is a
// phase in which both are there.
#pragma once

class Element;

bool elemsCoexist(const Element* a, const Element* b);
// Whether the element may end at the other or be cut by it. An element of the main model may not if the other one
// belongs to a design option, which isn't always shown. Move it into the option, too.
bool mayRelyOn(const Element* element, const Element* other);
// Builds and demolishes the element with the other.
void takePhasesOf(Element* element, const Element& other);
