// What is repeated higher up, by a group or an array, stands on the levels there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Trf;

// As transformTwins. What stands on a level goes over to the one that lies as much higher, if there is one, and keeps
// its height above it.
Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf);
