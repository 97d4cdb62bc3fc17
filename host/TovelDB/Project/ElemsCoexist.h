// Whether two elements can stand side by side: neither belongs to another design option than the other, and there is a
// phase in which both are there.
#pragma once

class Element;

bool elemsCoexist(const Element* a, const Element* b);
