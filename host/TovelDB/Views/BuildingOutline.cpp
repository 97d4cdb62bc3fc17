#include "TovelDB/Views/BuildingOutline.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Views/StyleSettings.h"

namespace {

thread_local BuildingOutline::Keeper* s_keeper = nullptr;

Outline measure(const ADocument& doc) {
    Outline building;
    for (const ElementId id : doc.getAllElementIds()) {
        const Element* element = doc.getElement(id);
        Outline box;
        if (!element || asKindOf<ElementType>(element) || element->isElementViewSpecific() ||
            element->getFamilyId() != doc.getOwnerFamilyId() || !element->getBBox(&box))
            continue;
        const CategoryInfo* category = getCategoryInfo(&doc, element->getCategoryId());
        if (category && category->m_type == CategoryType::Model)
            building.addOutline(box);
    }
    return building;
}

}  // namespace

BuildingOutline::Keeper::Keeper() : m_outer(s_keeper) { s_keeper = this; }
BuildingOutline::Keeper::~Keeper() { s_keeper = m_outer; }

Outline BuildingOutline::get(const ADocument& doc) {
    if (!s_keeper)
        return measure(doc);
    if (s_keeper->m_doc != &doc) {
        s_keeper->m_outline = measure(doc);
        s_keeper->m_doc = &doc;
    }
    return s_keeper->m_outline;
}
