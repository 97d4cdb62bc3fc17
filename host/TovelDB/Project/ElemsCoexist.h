// Whether two elements can stand side by side: neither belongs to another design option than the other, and there is a
// phase in which both are there.
#pragma once

class Element;

bool elemsCoexist(const Element* a, const Element* b);
// Whether the element may end at the other or be cut by it. One of the main model may not where the other belongs to an
// option: that is not always shown.
bool mayRelyOn(const Element* element, const Element* other);
// Builds and demolishes the element with the other.
void takePhasesOf(Element* element, const Element& other);
