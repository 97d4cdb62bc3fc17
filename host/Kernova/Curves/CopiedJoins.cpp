/*
 * Schedules the joining of copies to what they meet, and holds it back while a copy still lies on
 * an element of its category. joinCopyWhenMoved makes that test before the move, and
 * joinToNeighbors repeats it when the scheduled call runs, because the position may have changed
 * in between.
 */
#include "Kernova/Curves/CopiedJoins.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

namespace {

const GCurve* findCurve(const Element& element) {
    return element.getCurveDriver() ? element.getCurveDriver()->getCurve() : nullptr;
}

// Elements without a driving curve are compared by outline alone. Otherwise the start points must
// agree too: lines from 0 to 5 and from 5 to 0 share an outline but are not equal.
bool haveEqualPlacement(const Element& a, const Element& b) {
    const Outline place = DocumentJoinHandler::getPlace(a), other = DocumentJoinHandler::getPlace(b);
    const GCurve *curve = findCurve(a), *otherCurve = findCurve(b);
    return vecAlmostEqual(place.getMin(), other.getMin()) && vecAlmostEqual(place.getMax(), other.getMax()) &&
           (!curve || !otherCurve || vecAlmostEqual(curve->getEnd(0), otherCurve->getEnd(0)));
}

bool isOnOriginal(const Element& element) {
    ADocument* doc = element.getDocument();
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(doc)->findNear(DocumentJoinHandler::getPlace(element), &near);
    return std::ranges::any_of(near, [&](ElementId id) {
        const Element* other = doc->getElement(id);
        return other != &element && other->getCategoryId() == element.getCategoryId() &&
               haveEqualPlacement(element, *other);
    });
}

Err joinToNeighbors(const Element* copy) {
    return isOnOriginal(*copy) ? Err_Success : autoJoin(copy->getDocument(), false, {copy->getId()});
}

}  // namespace

void joinCopyLater(const Element& copy) { callBeforeNextCall<joinToNeighbors>(copy); }

void joinCopyWhenMoved(const Element& element) {
    if (element.getDocument() && isOnOriginal(element))
        joinCopyLater(element);
}
