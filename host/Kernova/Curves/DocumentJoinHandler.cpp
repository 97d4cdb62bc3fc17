#include "Kernova/Curves/DocumentJoinHandler.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>

A_CLASS_DEF(DocumentJoinHandler, AppInfo, A_CREATE)
A_FIELDS(DocumentJoinHandler, 1)

DocumentJoinHandler* DocumentJoinHandler::get(ADocument* doc) {
    return getOrCreate<DocumentJoinHandler>(doc, kInfoType);
}

DocumentJoinHandler::DocumentJoinHandler(ADocument* doc) : AppInfo(doc) {
    for (ElemIter it(*doc); !it.isDone(); it.increment())
        m_toJoin.add(it.elementId());  // nobody noted yet what changed
}

Outline DocumentJoinHandler::getPlace(const Element& element) {
    Outline box;
    const CurveDriver* driver = element.getCurveDriver();
    if (!driver || !driver->getCurve()) {
        if (isStructuralMember(element) || element.getCategoryId() == OST_Columns)
            element.getBBox(&box);
        return box;
    }
    driver->getCurve()->addToBBox(&box);
    if (double heights[2]; driver->getJoinHeights(&element, nullptr, heights))
        for (const double z : heights)
            box.addPoint({box.getMin().x, box.getMin().y, z});
    box.addMargin_(0.5 * driver->getJoinWidth(&element) + TessEpsCntrl().getVertexEps());
    return box;
}

Outline DocumentJoinHandler::getBox(const Element& element) {
    Outline box;
    return element.getBBox(&box) && !box.isEmpty() ? box : getPlace(element);
}

Err DocumentJoinHandler::forceAutojoin(const Arr<ElementId>* elements) {
    Arr<ElementId> ids;
    if (elements) {
        ids = *elements;
    } else {
        for (int number : m_toJoin.take())
            ids.push_back(ElementId(number));
        std::sort(ids.begin(), ids.end());
    }
    Arr<CDAutoJoin> joins;
    if (const Err err = joinCurves(getADocument(), ids, &joins))
        return err;
    joinStructure(getADocument(), ids, joins);
    if (!elements)
        m_toJoin.clear();  // joining changed them
    return Err_Success;
}

void DocumentJoinHandler::update() {
    if (!m_isComplete)
        for (ElemIter it(*getADocument()); !it.isDone(); it.increment())
            m_changed.add(it.elementId());
    m_isComplete = true;
    if (m_changed.isEmpty())
        return;
    // The width of a curve may come from its type.
    kvo::Set<ElementId> types;
    for (int number : m_changed.get())
        if (getADocument()->getElementAs<ElementType>(ElementId(number)))
            types.insert(ElementId(number));
    if (!types.empty())
        for (const auto& [id, place] : m_places)
            if (const Element* element = getADocument()->getElement(id); element && types.count(element->getTypeId()))
                m_changed.add(id);
    for (int number : m_changed.take()) {
        const ElementId id(number);
        const Element* element = getADocument()->getElement(id);
        const Outline place = element ? getPlace(*element) : Outline();
        if (const auto known = m_places.find(id); known != m_places.end()) {
            m_index.remove(id, known->second);
            m_places.erase(known);
        }
        if (place.isEmpty())
            continue;
        m_places[id] = place;
        m_index.enter(id, place);
    }
}

void DocumentJoinHandler::findAll(kvo::Set<ElementId>* ids) {
    update();
    for (const auto& [id, place] : m_places)
        ids->insert(id);
}

void DocumentJoinHandler::findNear(const Outline& place, kvo::Set<ElementId>* ids) {
    update();
    if (place.isEmpty())
        return;
    kvo::Set<ElementId> candidates;
    m_index.findNear(place, &candidates);
    // What belongs to a family that nobody edits stands for itself. It shows only through the family's instances.
    for (ElementId id : candidates)
        if (m_places.at(id).intersects(place) && !getADocument()->getElement(id)->isInUserInaccessibleFamily())
            ids->insert(id);
}
