// Helper for moving loaded families to separate content documents.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class AString;

// Reports the families as corrupt and offers to delete them. False if none of them exists any more.
bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds, const AString& text);
