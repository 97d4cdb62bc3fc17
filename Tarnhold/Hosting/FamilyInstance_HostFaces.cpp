// The faces that an insert makes in its host.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::getInsertionFacesForHost(Element*, Arr<Face*>*, Arr<const Face*>*, const XYZ*) const {
    notBuilt<void>("FamilyInstance::getInsertionFacesForHost");
    return Err_NotApplicable;
}
