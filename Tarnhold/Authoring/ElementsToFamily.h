// Turns elements of the family being edited into a nested family, such as the legs of a table. Both functions run in
// the caller's transaction.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

// Creates and loads the family, and keeps the elements. The id may be null.
Err createNewFamilyFromElements(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* familyId);
// Replaces the elements by an instance of it. All or nothing. Refused in families of curtain panels, whose content
// can't be copied into other families.
Err convertElementsToComponent(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* instanceId);
