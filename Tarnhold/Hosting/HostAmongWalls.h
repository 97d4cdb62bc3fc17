// Chooses the host of an insert that goes through several walls. The others are its extra hosts.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class FamilyInstance;

// Makes the preferred wall the host, otherwise the first one that completely contains the insert, otherwise one that it
// overlaps. The insert doesn't move. With `wouldChange`, only reports whether the host would change.
void updateMultiHostData(ADocument* doc, FamilyInstance* insert, ElementId preferredId = ElementId(),
                         bool* wouldChange = nullptr);
