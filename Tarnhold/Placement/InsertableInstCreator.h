// Places an instance that has lost its host, for instance after pasting, into another host at a point.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class FamilyInstance;
class FindNewHostArgs;

struct InsertableInstCreator {
    // Returns Err_Failure and changes nothing if there is no other host at the point. Prefers the source host. `args`
    // are those of the paste operation. `args` and `viewDirection` may be null.
    static Err placeAnInstance(const double* point, ADocument* doc, ElementId levelId, FamilyInstance* instance,
                               ElementId sourceHostId, bool useDefaultElevation, FindNewHostArgs* args,
                               const double* viewDirection);
};
