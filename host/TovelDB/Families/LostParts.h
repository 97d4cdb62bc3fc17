// Families may have components of shared families in them. When the types of these are deleted, the parts go with them,
// and whoever deletes should know.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;

// The names of those that stay.
std::vector<AString> findFamiliesThatLoseParts(const ADocument& doc, const kvo::Set<ElementId>& going);
void tellOfLostParts(ADocument* doc, const std::vector<AString>& families);
