// Makes a nested family of elements of the family that is edited, such as the legs of a table. Both belong to the
// caller's transaction.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

// The family is loaded; the elements stay. The id may be null.
Err createNewFamilyFromElements(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* familyId);
// An instance of it takes the place of the elements. All or nothing.
Err convertElementsToComponent(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* instanceId);
