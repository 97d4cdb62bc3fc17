/*
 * Finds the element by trying one relation after another and stopping at the first that applies:
 * the owner of a railing support, the stored host, the host of the divided surface under a tile
 * pattern, and finally whatever carries the work plane. An invalid id means that nothing suitable
 * was found.
 */
#include "Hosting/PhasedHost.h"

#include "Adaptive/TilePatternTileFamRef.h"
#include "Hosting/CarryingFaces.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/HostObj.h"

ElementId findPhasedHostId(const FamilyInstance& instance) {
    if (FamilyUtil::isRailingSupport(&instance))
        return instance.getOwnerElemId();
    const ElementId hostId = instance.getHostId();
    const ADocument* doc = instance.getDocument();
    if (hostId.isValid() || !doc)
        return hostId;
    if (ElementId surfaceId; isTilePatternFamRef(instance.getFamilyRef(0), &surfaceId)) {
        const auto* surface = doc->getElementAs<DividedSurface>(surfaceId);
        return surface ? surface->getHostId() : ElementId();
    }
    const auto* plane = doc->getElementAs<SketchPlane>(instance.getSketchPlaneIdAny());
    // A face needs a work-plane-based instance with a point-on-face driver or a sketch plane.
    // Failing that, an instance along a line takes the element that its sketch plane refers to.
    const bool isOnFace = instance.isWorkPlaneBasedInst() && (instance.getPointOnFaceDriver() || plane);
    const Element* carrier = isOnFace                           ? doc->getElement(instance.getWorkPlaneRefId())
                             : plane && liesAlongLine(instance) ? plane->getRefElem_()
                                                                : nullptr;
    // Work planes may also refer to datums, so the carrier counts only if it is a host object or
    // another instance.
    return asKindOf<HostObj>(carrier) || asKindOf<FamilyInstance>(carrier) ? carrier->getId() : ElementId();
}
