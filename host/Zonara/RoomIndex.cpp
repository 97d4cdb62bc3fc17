#include "Zonara/RoomIndex.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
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
    kvo::Set<ElementId> ids;
    index->m_places.findNear(doc, place, &ids);
    Arr<const RoomElem*> rooms;
    for (const ElementId id : ids)
        rooms.push_back(doc->getElementAs<RoomElem>(id));
    return rooms;
}

Outline RoomIndex::getPlace(const Element& element) {
    const auto* room = asKindOf<RoomElem>(&element);
    Outline place = room ? room->getFloorBox() : Outline();
    if (!place.isEmpty())
        place.addMargin_(kVecTolerance);
    return place;
}
