// Infinite values, and those that are no numbers, would spread to all that is computed from them, and into the file.
// Many operations take numbers; a commit looks once at what they have written.
#pragma once

#include "Ostrel/ElementId.h"

#include <vector>

class ADocument;

// The first of the elements that stores such a number; the invalid id when there is none.
ElementId findElementWithBadNumber(const ADocument& doc, const std::vector<ElementId>& ids);
