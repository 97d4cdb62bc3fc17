/*
 * Finds the drawer for an element's runtime class and returns its result as shared graphics,
 * whichever of the two kinds of function the drawer holds.
 */
#include "TovelDB/Views/ElementDrawer.h"

#include "Ostrel/ARuntimeClass.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

// A linear search is fastest, because there are only a few.
const ElementDrawer* ElementDrawer::find(const Element& element) {
    const ARuntimeClass* ofElement = element.getRuntimeClass();
    for (const ElementDrawer* drawer : getAll())
        if (drawer->m_class == ofElement || (drawer->m_show && ofElement->isDerivedFrom(drawer->m_class)))
            return drawer;
    return nullptr;
}

SharedConst<GRep> ElementDrawer::draw(const Element& element, const DBView& view) const {
    // Without m_show, the new graphics pass from sole to shared ownership.
    return m_show ? m_show(element, view) : SharedConst<GRep>(m_draw(element, view).release());
}
