// Infinite or NaN values would spread to everything computed from them, and into the file. Since many operations accept
// numbers, commits check what was written.
#pragma once

#include "Ostrel/ElementId.h"

#include <vector>

class ADocument;

// The first element that contains such a number; an invalid id if there is none.
ElementId findElementWithBadNumber(const ADocument& doc, const std::vector<ElementId>& ids);
