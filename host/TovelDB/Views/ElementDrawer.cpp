#include "TovelDB/Views/ElementDrawer.h"

#include "TovelDB/Document/Element.h"

// There are so few that a list is the quickest.
ElementDrawer::Draw ElementDrawer::find(const Element& element) {
    const ARuntimeClass* ofElement = element.getRuntimeClass();
    for (const ElementDrawer* drawer : getAll())
        if (drawer->m_class == ofElement)
            return drawer->m_draw;
    return nullptr;
}
