#include "TovelDB/Views/ElementDrawer.h"

#include "Ostrel/ARuntimeClass.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/Element.h"

// There are so few that a list is the quickest.
const ElementDrawer* ElementDrawer::find(const Element& element) {
    const ARuntimeClass* ofElement = element.getRuntimeClass();
    for (const ElementDrawer* drawer : getAll())
        if (drawer->m_class == ofElement || (drawer->m_show && ofElement->isDerivedFrom(drawer->m_class)))
            return drawer;
    return nullptr;
}

SharedConst<GRep> ElementDrawer::draw(const Element& element, const DBView& view) const {
    return m_show ? m_show(element, view) : SharedConst<GRep>(m_draw(element, view).release());
}
