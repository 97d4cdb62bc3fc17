// Finds the planes and levels of a family, and the dimensions that may tie them. Most dimensions hold an outline to a
// plane, which ties nothing: those are left out, as one regeneration goes through all others several times.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;

const kvo::Set<ElementId>& findPlanesAndTies(const ADocument* doc, ElementId familyId);
