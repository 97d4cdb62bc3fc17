// Elements that name another one above them, as groups name the group around them, must never come back to themselves.
// In a damaged file they may.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <functional>

class AString;

// Cuts the link of the highest id in every ring, so that all chains end. Warns once, naming what is linked; false when
// there was no ring.
bool cutLinkRings(const kvo::Map<ElementId, ElementId>& links, const std::function<void(ElementId)>& cut,
                  const AString& what);
