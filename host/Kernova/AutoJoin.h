// Joins driven curves that meet.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

// Looks at the given elements, or at all. Ends within the vertex tolerance of each other become one join; an end that
// lies on another curve, within half its width, is joined to that curve's side. Who is joined to is decided by the
// drivers: the higher priority first, then the lower id. Joins that exist keep their order; new members stand behind,
// lower ids first, but a curve stands before those that end on its side.
Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool = false);
