/*
 * Keeps an index of the places of room-bounding columns, so that those near a room are found
 * without testing every element. isRoomBoundary decides which elements have a place in it.
 */
#include "Zonara/ColumnsInRooms.h"

#include "Kernova/Curves/ElementPlaces.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "Zonara/DLLAccess_Zonara.h"

bool isRoomBoundary(const Element& element) {
    // Category, family and parameter must all agree; the category is tested first.
    return DLLAccess_Zonara::getInstance().mayBoundRooms(&element) && !element.isInUserInaccessibleFamily() &&
           element.getRegenHelper()->isRoomBounding();
}

namespace {

class ColumnPlaces : public IndexAppInfo<ColumnPlaces, 1015, ElementPlaces> {
    A_CLASS(ColumnPlaces)
public:
    using IndexAppInfo::IndexAppInfo;
    static Outline getEntry(const Element& element) {
        // Stays as constructed for elements that don't bound rooms.
        Outline place;
        if (isRoomBoundary(element))
            element.getBBox(&place);
        return place;
    }
};
A_CLASS_DEF(ColumnPlaces, AppInfo, A_CREATE)
A_FIELDS(ColumnPlaces, 1)

}  // namespace

Arr<const Element*> findColumnsNear(const ADocument* doc, const Outline& place) {
    return ColumnPlaces::get(doc).findNear<Element>(doc, place);
}
