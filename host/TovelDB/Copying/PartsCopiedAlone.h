// Parts of components are copied with their whole, as they stand where that says.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Those of the elements whose whole is not copied with them.
kvo::Set<ElementId> findPartsCopiedAlone(const ADocument& doc, const Arr<ElementId>& ids);
bool refusePartsCopiedAlone(ADocument* doc, const Arr<ElementId>& ids);  // true when there are any: a message says so
