// Helps while loaded families get content documents of their own.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class AString;

// Reports the families as corrupt and offers to delete them. False when none of them exists any more.
bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds, const AString& text);
