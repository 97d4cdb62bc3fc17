#include "Zonara/RoomIndex.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "Zonara/RoomElem.h"

A_CLASS_DEF(RoomIndex, AppInfo, A_CREATE)
A_FIELDS(RoomIndex, 1)

Arr<const RoomElem*> RoomIndex::findRoomsNear(const ADocument* doc, const XYZ& point) {
    Outline place;
    place.addPoint(point);
    return findRoomsNear(doc, place);
}

Arr<const RoomElem*> RoomIndex::findRoomsNear(const ADocument* doc, const Outline& place) {
    // What can be made from the elements is no change of the document.
    auto* index = AppInfo::getOrCreate<RoomIndex>(const_cast<ADocument*>(doc), kInfoType);
    index->update();
    kvo::Set<ElementId> ids;
    index->m_index.findNear(place, &ids);
    Arr<const RoomElem*> rooms;
    for (const ElementId id : ids)
        rooms.push_back(doc->getElementAs<RoomElem>(id));
    return rooms;
}

void RoomIndex::update() {
    if (!m_isComplete)
        for (const ElementId id : getADocument()->getElementTable().getIds(RoomElem::s_GetARunTimeClass()))
            m_changed.add(id);
    m_isComplete = true;
    if (m_changed.isEmpty())
        return;
    for (const int number : m_changed.take()) {
        const ElementId id(number);
        if (const auto known = m_places.find(id); known != m_places.end()) {
            m_index.remove(id, known->second);
            m_places.erase(known);
        }
        const auto* room = getADocument()->getElementAs<RoomElem>(id);
        Outline place = room ? room->getFloorBox() : Outline();
        if (place.isEmpty())
            continue;
        place.addMargin_(kVecTolerance);
        m_places[id] = place;
        m_index.enter(id, place);
    }
}
