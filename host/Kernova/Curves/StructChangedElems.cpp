/*
 * Indexes the boxes of changed elements so that the neighbours of an element can be found without
 * testing the whole list. Call initIterForElement first, then next until it returns null; a new
 * call to initIterForElement starts over, as the object holds a single iteration.
 */
#include "Kernova/Curves/StructChangedElems.h"

#include "Kernova/Curves/DocumentJoinHandler.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"

ChangedElemsWithQuadTree::ChangedElemsWithQuadTree(const Arr<Element*>& elements, double tolerance)
    : m_elements(elements) {
    for (int i = 0; i < m_elements.size(); ++i) {
        Outline place = DocumentJoinHandler::getBox(*m_elements[i]);
        place.addMargin_(tolerance);
        m_places.push_back(place);
        m_index.enter(i, place);
    }
}

void ChangedElemsWithQuadTree::initIterForElement(const ElemRecAccess& element, double reach) {
    m_near.clear();
    m_numVisited = 0;
    // Without an element the list stays empty, so next returns null at once.
    if (!element)
        return;
    Outline box = DocumentJoinHandler::getBox(*element.getElement());
    box.addMargin_(reach);
    kvo::Set<int> near;
    // The index supplies candidates, which are then compared by their stored boxes. Those already
    // include the tolerance.
    m_index.findNear(box, &near);
    for (int i : near)
        if (m_places[i].intersects(box))
            m_near.push_back(i);
}

Element* ChangedElemsWithQuadTree::next() {
    return m_numVisited < m_near.size() ? m_elements[m_near[m_numVisited++]] : nullptr;
}

StructChangedElems::StructChangedElems(const Arr<Element*>& elements, double tolerance)
    : ChangedElemsWithQuadTree(elements, tolerance) {
    // If an element is listed twice, its last index counts.
    for (int i = 0; i < elements.size(); ++i)
        m_numbers[elements[i]->getId()] = i;
}

int StructChangedElems::getBraceBreakupIdx(ElementId id) const {
    const auto found = m_numbers.find(id);
    return found == m_numbers.end() ? -1 : found->second;
}
