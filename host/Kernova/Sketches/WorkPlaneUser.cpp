/*
 * Ties elements to their work plane when they are moved, pasted or copied. Both helpers ask the
 * element's sketch helper for the plane's id, while the free functions work on planes that the
 * caller has already looked up.
 */
#include "Kernova/Sketches/WorkPlaneUser.h"

#include "TovelDB/Document/ADocument.h"

bool WorkPlaneUserMoveHelper::shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                                       SuppressGenTrfArgs* args) const {
    const ElementId planeId = getElement()->getSketchHelper()->getWorkPlaneElementId();
    const auto* plane = getElement()->getDocument()->getElementAs<SketchPlane>(planeId);
    return plane && plane->getMotion(moved, *args) != SketchPlane::Motion::Stays;
}

void WorkPlaneUserPasteHelper::addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs&) const {
    ids->insert(getElement()->getSketchHelper()->getWorkPlaneElementId());
}

Trf getPlaceInPlane(const Trf& place, const SketchPlane* from, const SketchPlane* to) {
    // Goes out through one frame and back through the other: x = 5 in a plane with its origin at
    // 10 is 15 outside, hence x = 3 in a coplanar plane with its origin at 12.
    return from != to && sketchPlanesPlanesAreSame(from, to) ? to->getFrame().invert() * from->getFrame() * place
                                                             : place;
}

void addCopiedPlane(const SketchPlane* plane, const kvo::Set<ElementId>& copied, kvo::Set<ElementId>* children) {
    if (plane && copied.count(plane->getRefElemId_()))
        children->insert(plane->getId());
}
