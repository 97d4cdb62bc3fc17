// Puts an instance that has lost its host, as a pasted one does, into another host at a point.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class FamilyInstance;
class FindNewHostArgs;

struct InsertableInstCreator {
    // Err_Failure, and nothing changed, when there is no other host at the point. The source host is preferred; the
    // arguments are those of the paste. These and the direction from which the host is looked at may be null.
    static Err placeAnInstance(const double* point, ADocument* doc, ElementId levelId, FamilyInstance* instance,
                               ElementId sourceHostId, bool useDefaultElevation, FindNewHostArgs* args,
                               const double* viewDirection);
};
