// Switches elements between transient and permanent.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;

struct TemporaryElements {
    // Transient elements regenerate but are neither saved nor undone. Made permanent, they count as added now.
    static void setTemporary(ADocument* doc, const Arr<ElementId>& ids, bool temporary);
    static void setTemporary(ADocument* doc, ElementId id, bool temporary);
};
