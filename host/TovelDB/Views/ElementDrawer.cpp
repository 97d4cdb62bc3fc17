#include "TovelDB/Views/ElementDrawer.h"

#include "TovelDB/Document/Element.h"

#include <vector>

static std::vector<const ElementDrawer*>& getDrawers() {
    static std::vector<const ElementDrawer*> s_drawers;
    return s_drawers;
}

ElementDrawer::ElementDrawer(const ARuntimeClass* ofClass, Draw draw) : m_class(ofClass), m_draw(draw) {
    getDrawers().push_back(this);
}
ElementDrawer::~ElementDrawer() { std::erase(getDrawers(), this); }

// There are so few that a list is the quickest.
ElementDrawer::Draw ElementDrawer::find(const Element& element) {
    const ARuntimeClass* ofElement = element.getRuntimeClass();
    for (const ElementDrawer* drawer : getDrawers())
        if (drawer->m_class == ofElement)
            return drawer->m_draw;
    return nullptr;
}
