/*
 * Looks for a new reference in a fixed order: the element that the placeholder was mapped to, then
 * its original parent in the same document, used as a datum plane or else through its geometry,
 * and at last a free plane in the present frame. A plane that isn't on a placeholder is left as it
 * is.
 */
#include "Kernova/Pasting/SketchPlaneHosts.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"

Err findNewHostForSketchPlane(SketchPlane* plane, ADocument* doc, const kvo::Set<ElementId>& dummies,
                              FindNewHostArgs* args) {
    if (!plane || doc->getElement(plane->getId()) != plane)
        return Err_Failure;
    const ElementId old = plane->getRefElemId_();
    if (!dummies.count(old))
        return Err_Success;
    ElementId found = args->getMappedId(old);
    if (!found.isValid())
        found = args->getSameDocOriginalParentId(old, true);
    if (const auto* datum = doc->getElementAs<DatumPlane>(found); datum && !dummies.count(found))
        return plane->replacePlaneRefPreservingTrf(newOnDatumPlaneRef(datum));
    const GeomRef* ref = plane->getRestrictedPlaneRefAccess().getPlaneRef()->getDefiningGeomRef();
    if (ref && found.isValid() && !dummies.count(found)) {
        GeomRef onFound = *ref;
        onFound.setElementId(found);
        // Zero means success, so a failed replacement falls through to the free plane.
        if (!plane->replacePlaneRefPreservingTrf(newGeomOnPlaneRef(onFound)))
            return Err_Success;
    }
    return plane->replacePlaneRefPreservingTrf(Owner<PlaneRef>(new DummyPlaneRef(plane->getFrame())));
}
