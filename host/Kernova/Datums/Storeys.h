// What is repeated higher up, by a group or an array, stands on the levels there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Trf;

// For the levels of some elements those on which their twins stand. Originals may have gone over to others meanwhile:
// `former` has them as they were when their twins were like them.
using LevelPartners = kvo::Map<ElementId, ElementId>;
LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former);

// From one level to another. 0 when one of them is none.
double getRise(const ADocument& doc, ElementId from, ElementId to);

// As transformTwins. What stands on a level goes over to the one that lies as much higher, if there is one, and keeps
// its height above it. Where twins have a level, they stay on that, wherever it is by now, and as much above it as
// told. Refused, with a reason, for new walls where there is no level: they can't stand above theirs.
Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const Trf& trf,
                      const LevelPartners& partners = {}, double aboveLevels = 0.0);
