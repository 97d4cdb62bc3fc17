/*
 * Supplies the answers for elements without a work plane of their own: no hosts, and no plane
 * beyond an existing parameter. A subclass overrides the virtual ones, while the choice of the
 * first host is a static function.
 */
#include "TovelDB/Helpers/SketchHelper.h"

#include "Formex/Plane.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Helpers/OpeningAccessHelper.h"

A_CLASS_DEF(SketchHelper, AObject, A_KIND_ONLY)
A_CLASS_DEF(OpeningAccessHelper, AObject, A_KIND_ONLY)

SketchHelper::~SketchHelper() = default;
OpeningAccessHelper::~OpeningAccessHelper() = default;

// Leaves the plane output untouched.
bool SketchHelper::hasOrCanHaveWorkPlaneParam(ElementId* planeId, Owner<Plane>*, bool) const {
    return hasWorkPlaneParam(planeId);
}

Err SketchHelper::getHostsForWorkplaneViewerImpl(Arr<ElementId>* ids, Arr<GeomRef>* refs, PrimaryHostLocation*) const {
    ids->clear();
    refs->clear();
    return Err_Success;
}

Err SketchHelper::findPrimaryHostForWorkplaneViewerUtil(const Arr<ElementId>& ids, const Arr<GeomRef>& refs,
                                                        PrimaryHostLocation* primary) {
    if (ids.empty() && refs.empty())
        return Err_Failure;
    // With two ids and three refs the index is 2, the first reference; with two ids and no refs it
    // is 0.
    primary->index = refs.empty() ? 0 : ids.size();
    return Err_Success;
}
