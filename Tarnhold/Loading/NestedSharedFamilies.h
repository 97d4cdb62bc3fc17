// Shared families nested in a loaded one become families of the host. If the host already has a family with the same
// name, the two are merged.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Family;
class LoadFamAuxData;

// The nested families are among the `numElements` ids that start with the loaded family's. The options may be null.
// Appends the resulting families. Err_Failure if one of them doesn't fit, or if the user declines.
Err mergeNestedSharedFamilies(ADocument* doc, Family* loadedFamily, int numElements, LoadFamAuxData* options,
                              Arr<ElementId>* remaining);
