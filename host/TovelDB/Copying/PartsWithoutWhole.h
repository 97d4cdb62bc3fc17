// Prevents parts of components from being copied without the component, unless the part allows it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

// The parts among the elements whose component isn't copied with them.
kvo::Set<ElementId> findPartsWithoutWhole(const ADocument& doc, const Arr<ElementId>& ids);
bool refusePartsWithoutWhole(ADocument* doc, const Arr<ElementId>& ids);  // true, with a message, if there are any
