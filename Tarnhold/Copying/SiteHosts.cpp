// Instances that stand on the ground below them: site surfaces, floors, roofs.
#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/GLine.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"

void FamilyInstance::postPlacementCallback() const { notBuilt<void>("FamilyInstance::postPlacementCallback"); }

Err getHostElevationAtPoint(const FamilyInstance* instance, ElementId hostId, bool postFailure, XYZ* point, XYZ* normal) {
    const ADocument* doc = instance->Element::getADocument();
    const Element* host = doc && hostId.isValid() ? doc->getElement(hostId) : nullptr;
    XYZ hit, up;
    if (!intersectHostWithRay(host, GLine::unbounded(*point, {0, 0, 1}), &hit, &up)) {
        const DLLAccess_Terrane* site = DLLAccess_Terrane::getInstance();
        if (postFailure && site && site->isSurface(host))
            instance->postPlacementCallback();
        return Err_Failure;
    }
    *point = hit;
    if (normal)
        *normal = up;
    return Err_Success;
}
