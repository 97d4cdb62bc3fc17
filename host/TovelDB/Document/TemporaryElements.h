// Switches elements between transient and permanent.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;

struct TemporaryElements {
    // Transient elements are regenerated, but not saved or undone. Elements made permanent are treated as newly added.
    static void setTemporary(ADocument* doc, const Arr<ElementId>& ids, bool temporary);
    static void setTemporary(ADocument* doc, ElementId id, bool temporary);
};
