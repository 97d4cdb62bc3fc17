// While something is dragged or placed, the document can be in a mode that lasts until it is let go. There is none:
// drags are ordinary changes.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

class TempModeInfo {
public:
    ElementId getElementId() const { return ElementId(); }  // what is dragged
};

inline const TempModeInfo* getTempModeInfo(const ADocument*) { return nullptr; }
