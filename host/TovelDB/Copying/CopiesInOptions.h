// The design options of copies.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;

// Moves copies to the active option. If a host in the main model was copied with the elements of several options, such
// as a wall with a different window in each, these stay in their options. If the host is now in an option itself, those
// of the others would never exist together with it, so they are deleted.
void moveCopiesToActiveOption(ADocument* doc, const Arr<ElementId>& copies);
