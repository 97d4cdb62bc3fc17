// Lines that are almost but not exactly parallel to an axis. They are usually drawn by mistake and lead to corners that
// don't close.
#pragma once

class Element;
class GCurve;

// Warns the user if the element was drawn like that and its driver defines a message. Moving it doesn't repeat the
// warning.
void warnOfInaccurateCurve(const Element* element, const GCurve* before = nullptr);
