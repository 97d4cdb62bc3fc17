// Removes cycles from links that must not have any, such as links from groups to the groups that contain them. Damaged
// files may contain cycles.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <functional>

class AString;

// Cuts the link of the highest id in each cycle. Posts a single warning that describes the elements as `what`; returns
// false if there were no cycles.
bool cutLinkRings(const kvo::Map<ElementId, ElementId>& links, const std::function<void(ElementId)>& cut,
                  const AString& what);
