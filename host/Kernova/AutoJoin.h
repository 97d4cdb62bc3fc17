// Joins the ends of driven curves that meet.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

// The ends of the given elements, or of all, are joined to every end of the same kind of element that lies within the
// vertex tolerance. Joins that exist keep their order; new members stand behind, lower ids first.
Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool = false);
