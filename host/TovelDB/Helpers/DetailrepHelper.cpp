#include "TovelDB/Helpers/DetailrepHelper.h"

#include "Formex/CurveLoop.h"
#include "Pictal/GInstance.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

namespace {

double getNearestOf(const GRep& graphics, const XYZ& towardsEye) {
    Outline box;
    GOutliner::computeOutline(&graphics, &box);
    double nearest = 0.0;
    for (int axis = 0; axis < 3; ++axis)
        nearest += std::max(towardsEye[axis] * box.getMin()[axis], towardsEye[axis] * box.getMax()[axis]);
    return nearest;
}

// Sections and ceiling plans flip a profile when they show the element from behind. This undoes the flip, so that the
// sides stay in place and the profile is drawn as seen from its front.
Trf putBack(const Trf& turned, const Element& element, const DBView& view, const XYZ& towardsEye) {
    Trf own, sides, front;
    element.getInstanceTrf(&own);
    const ViewType::Enum kind = view.getViewType();
    if (kind == ViewType::CeilingPlan || (kind == ViewType::Section && vecDot(own.getZ(), towardsEye) < 0.0))
        sides.setMirrorTrf({}, own.getX());
    if (vecDot(turned.getZ(), towardsEye) < 0.0)
        front.setMirrorTrf({}, {0, 0, 1});
    return sides * turned * front;
}

}  // namespace

void DetailrepHelper::addDetailForCustomProfile(const DBView* view, GRep* graphics, const Element* element) const {
    if (!graphics || graphics->numSubNodes() == 0 || !hasCustomProfile(element, view))
        return;
    OwnerArr<CurveLoop> loops;
    Trf trf;
    const Element* source = element;
    if (getCustomProfilePlacement(element, view, &loops, &trf, &source) || loops.empty() || !source->getGRep())
        return;
    XYZ towardsEye;
    view->getViewDirections(nullptr, nullptr, &towardsEye);
    if (!vecsAreParallel(trf.getZ(), towardsEye))
        return;  // seen from its side, a profile is a line
    trf = putBack(trf, *element, *view, towardsEye);
    // Place it in front of the geometry it represents, which would otherwise hide it.
    const XYZ place = loops[0]->getCurve(0)->getEnd(0);
    trf.setOrigin(trf.getOrigin() + place +
                  (getNearestOf(*graphics, towardsEye) - vecDot(place, towardsEye)) * towardsEye);
    if (replacesOwnGeometry())
        graphics->clear();
    graphics->attachSubNode(new GInstance(InstanceInfo(element->getDocument(), source->getId(), trf)));
}
