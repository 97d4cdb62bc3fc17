/*
 * Keeps the floor boxes of rooms in an index, in which findRoomsNear looks up the rooms near a
 * place.
 */
#include "Zonara/RoomIndex.h"

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "Zonara/RoomElem.h"

namespace {

class RoomIndex : public IndexAppInfo<RoomIndex, 1010, ElementPlaces> {
    A_CLASS(RoomIndex)
public:
    using IndexAppInfo::IndexAppInfo;
    static Outline getEntry(const Element& element) {
        const auto* room = asKindOf<RoomElem>(&element);
        Outline place = room ? room->getFloorBox() : Outline();
        // The margin lets rooms be found that only touch the box within the tolerance. An empty
        // box, as for elements that aren't rooms, stays empty.
        if (!place.isEmpty())
            place.addMargin_(kVecTolerance);
        return place;
    }
};
A_CLASS_DEF(RoomIndex, AppInfo, A_CREATE)
A_FIELDS(RoomIndex, 1)

}  // namespace

Arr<const RoomElem*> findRoomsNear(const ADocument* doc, const Outline& place) {
    return RoomIndex::get(doc).findNear<RoomElem>(doc, place);
}
