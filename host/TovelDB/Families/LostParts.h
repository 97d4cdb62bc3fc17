// Warns about families that contain components of a shared family whose types are being deleted, because the components
// are deleted, too.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;

// The names of the affected families that are not deleted themselves.
std::vector<AString> findFamiliesThatLoseParts(const ADocument& doc, const kvo::Set<ElementId>& going);
void postLostPartsWarning(ADocument* doc, const std::vector<AString>& families);
