#pragma once

class Element;

// Whether two elements can stand side by side: neither belongs to another design option than the other, and there is a
// phase in which both are there.
bool elemsCoexist(const Element* a, const Element* b);
