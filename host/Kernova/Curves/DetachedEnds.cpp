#include "Kernova/Curves/DetachedEnds.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

// Two beams at a corner may each end on the side of the other. The one that leaves would otherwise keep sliding along
// the other.
static Arr<EndInfo> findEndsAtCorner(const ADocument* doc, const EndInfo& own) {
    Arr<EndInfo> joined, ends;
    doc->getElement(own.getElementId())->getCurveDriver()->getElemsAtControlJoin(own.getEnd(), &joined);
    for (const EndInfo& info : joined) {
        const Element* other = doc->getElement(info.getElementId());
        if (!other || !other->getCurveDriver() || !other->getCurveDriver()->getCurve() ||
            other->getId() == own.getElementId())
            continue;
        for (const int end : {0, 1})
            if (info.isSide() ? other->getCurveDriver()->isAttachedAtEndTo(end, own.getElementId())
                              : info.getEnd() == end)
                ends.push_back(EndInfo(other->getId(), end));
    }
    return ends;
}

bool detachRemainingEnds(ADocument* doc, ElementId memberId, const XYZ (&before)[2], const XYZ (&now)[2],
                         const kvo::Closure1<ElementId, bool>& isMovedToo) {
    const bool isTurned = !vecsAreParallel(before[1] - before[0], now[1] - now[0]);
    Arr<ElementId> parted;
    for (const int end : {0, 1})
        for (const EndInfo& info : findEndsAtCorner(doc, EndInfo(memberId, end))) {
            Element* other = doc->getElement(info.getElementId());
            const XYZ place = other->getCurveDriver()->getCurve()->getEnd(info.getEnd());
            if ((!isTurned && (vecAlmostEqual(before[end], now[end]) || vecAlmostEqual(place, now[end]))) ||
                isMovedToo(other->getId()))
                continue;
            bool isChanged = false;
            other->getCurveDriverForWrite()->structDetachEnd(info.getEnd(), &isChanged);
            unjoinEnd(doc, info);
            parted.push_back(other->getId());
        }
    if (parted.empty())
        return false;
    parted.push_back(memberId);
    autoJoinLater(doc, parted);
    return true;
}
