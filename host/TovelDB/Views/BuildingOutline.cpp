/*
 * Measures the building in a view by joining the boxes of its model elements. A Keeper on the
 * stack makes repeated calls of get for the same view reuse one result on its thread; without one,
 * each call measures again.
 */
#include "TovelDB/Views/BuildingOutline.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Presence.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>

namespace {

// The innermost Keeper of this thread; the others are linked through m_outer.
thread_local BuildingOutline::Keeper* s_keeper = nullptr;

// A wall may extend to walls built in later phases than the view's; ignore these extensions.
Outline withoutReach(const Element& element, const Outline& box) {
    const CurveDriver* driver = element.getCurveDriver();
    if (!driver || !driver->isJoinedPerPhase())
        return box;
    const Outline own = DocumentJoinHandler::getPlace(element);
    XYZ min = box.getMin(), max = box.getMax();
    // Only x and y are limited; the height stays that of the box. If the box reaches from 0 to 30
    // in x but the wall's own place ends at 20, the result ends at 20.
    for (const int axis : {0, 1}) {
        min.data()[axis] = std::max(min.data()[axis], own.getMin().data()[axis]);
        max.data()[axis] = std::min(max.data()[axis], own.getMax().data()[axis]);
    }
    return Outline(min, max);
}

Outline measure(const DBView& view) {
    const ADocument& doc = *view.getDocument();
    Outline building;
    for (const ElementId id : doc.getAllElementIds()) {
        const Element* element = doc.getElement(id);
        Outline box;
        if (!element || asKindOf<ElementType>(element) || element->isElementViewSpecific() ||
            element->getFamilyId() != doc.getOwnerFamilyId() || getPresence(view, *element) != Presence::There ||
            !element->getBBox(&box))
            continue;
        const CategoryInfo* category = getCategoryInfo(&doc, element->getCategoryId());
        if (category && category->m_type == CategoryType::Model)
            building.addOutline(withoutReach(*element, box));
    }
    return building;
}

}  // namespace

// Keepers nest like a stack, so they must be destroyed in reverse order of their creation.
BuildingOutline::Keeper::Keeper() : m_outer(s_keeper) { s_keeper = this; }
BuildingOutline::Keeper::~Keeper() { s_keeper = m_outer; }

Outline BuildingOutline::get(const DBView& view) {
    if (!s_keeper)
        return measure(view);
    // One view is remembered at a time, by address. Changes to the document go unnoticed while the
    // same view is asked for.
    if (s_keeper->m_view != &view) {
        // The view is set last, so that an exception in measure can't leave it paired with the
        // outline of another view.
        s_keeper->m_outline = measure(view);
        s_keeper->m_view = &view;
    }
    return s_keeper->m_outline;
}
