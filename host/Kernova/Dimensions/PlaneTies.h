// An index of the planes and levels of each family, and of the dimensions that may constrain them to each other. Most
// dimensions only connect an outline with a plane. They are left out, because each regeneration goes through the others
// several times.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

const kvo::Set<ElementId>& findPlanesAndTies(const ADocument* doc, ElementId familyId);
