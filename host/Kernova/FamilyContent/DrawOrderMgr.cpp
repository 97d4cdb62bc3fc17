/*
 * Picks out planar family elements as orderable and sorts detail elements in place by ascending
 * id; a single manager without state serves all views.
 */
#include "Kernova/FamilyContent/DrawOrderMgr.h"

#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Views/DBView.h"

#include <algorithm>

bool DrawOrderMgr::isElemOrderable(const Element* element) {
    const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr;
    return helper && helper->getVisType() == FamElemVisType::Planar;
}

void DrawOrderMgr::sortDetailElements(Arr<ElementId>* elements, int* firstInFront) const {
    std::sort(elements->begin(), elements->end());
    // Index 0 puts the whole sorted list in front of the model.
    if (firstInFront)
        *firstInFront = 0;
}

// Sorts by id, so all views have the same order.
DrawOrderMgr* DBView::getDetailDrawOrderMgrForWrite() {
    static DrawOrderMgr s_byId;
    return &s_byId;
}
