// Lines that are almost, but not quite, along an axis: drawn so by mistake, they make corners that do not close.
#pragma once

class Element;
class GCurve;

// Tells the user when the element was drawn so, and its driver has a word for it. Moves bring no second one.
void warnOfInaccurateCurve(const Element* element, const GCurve* before = nullptr);
