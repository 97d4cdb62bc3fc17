/*
 * Searches the document's views by type, direction and id, and separates view types that show the
 * model from the rest.
 */
#include "TovelDB/Views/FindViews.h"

#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"

#include <cmath>

ElementId findDBViewByDir(const ADocument* doc, ViewType::Enum type, const XYZ& direction,
                          const kvo::Set<ElementId>& used) {
    for (const DBView* view : doc->getAllDBViews()) {
        XYZ towardsEye;
        view->getViewDirections(nullptr, nullptr, &towardsEye);
        if (view->getViewType() == type && !used.count(view->getId()) && vecAlmostEqual(towardsEye, direction))
            return view->getId();
    }
    return ElementId();
}

ViewFamily::Enum getDefaultPlanlikeViewFamily(const ADocument*) { return ViewFamily::FloorPlan; }

bool isNonModelView(const DBView* view, const void*) {
    // A null view counts as ViewType::None and so as non-model, which lets isVerticalModelView
    // return before it would use the pointer.
    switch (view ? view->getViewType() : ViewType::None) {
        case ViewType::FloorPlan:
        case ViewType::CeilingPlan:
        case ViewType::Section:
        case ViewType::ThreeD:
            return false;
        default:
            return true;
    }
}

bool isVerticalModelView(const DBView* view) {
    if (isNonModelView(view))
        return false;
    XYZ towardsEye;
    view->getViewDirections(nullptr, nullptr, &towardsEye);
    // The direction must be level: (1, 0, 0) passes, (0, 0, 1) doesn't.
    return std::abs(towardsEye.z) <= kVecTolerance;
}
