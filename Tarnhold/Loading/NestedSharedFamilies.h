// Shared families that are nested in a loaded one arrive as families of the host. Where it has one of the same name,
// the two become one.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Family;
class LoadFamAuxData;

// The arrivals are among the ids that follow the loaded family's, as many as the count says with its own. The options
// may be null. Appends the families that remain. Err_Failure when one of them does not fit, or the user declines.
Err mergeNestedSharedFamilies(ADocument* doc, Family* loadedFamily, int numElements, LoadFamAuxData* options,
                              Arr<ElementId>* remaining);
