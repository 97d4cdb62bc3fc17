/*
 * When a member has moved, releases the ends that shared a corner with it but stayed behind. For
 * each end of the member, the ends at its corner are collected from the joins; those left behind
 * are detached and unjoined. All parted elements and the member are then handed to autoJoinLater
 * together.
 */
#include "Kernova/Curves/DetachedEnds.h"

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

// Two beams at a corner may each end on the side of the other. The one that leaves would otherwise keep sliding along
// the other, or take a third one with it that ends there, too.
static kvo::Set<EndInfo> findEndsAtCorner(const ADocument* doc, const EndInfo& own) {
    kvo::Set<EndInfo> ends;
    const auto addJoined = [&](ElementId id, int end) {
        Arr<EndInfo> joined;
        doc->getElement(id)->getCurveDriver()->getElemsAtControlJoin(end, &joined);
        // Sides are left out because only an end can be unjoined here, and the member's own ends
        // because it is the one leaving.
        for (const EndInfo& info : joined)
            if (isEnd(info.getEnd()) && info.getElementId() != own.getElementId())
                ends.insert(info);
        return joined;
    };
    // Goes one join further only where the member ends on another's side and that element also
    // ends on the member; this finds a third element ending there.
    for (const EndInfo& info : addJoined(own.getElementId(), own.getEnd()))
        for (const int end : {0, 1})
            if (info.isSide() &&
                doc->getElement(info.getElementId())->getCurveDriver()->isAttachedAtEndTo(end, own.getElementId()))
                addJoined(info.getElementId(), end);
    return ends;
}

bool detachRemainingEnds(ADocument* doc, ElementId memberId, const XYZ (&before)[2], const XYZ (&now)[2],
                         const kvo::Closure1<ElementId, bool>& isMovedToo) {
    Arr<ElementId> parted;
    for (const int end : {0, 1})
        for (const EndInfo& info : findEndsAtCorner(doc, EndInfo(memberId, end))) {
            Element* other = doc->getElement(info.getElementId());
            const XYZ place = other->getCurveDriver()->getCurve()->getEnd(info.getEnd());
            // An end stays joined if the member's end didn't move, if it already lies at the new
            // place, or if its element moves too.
            if (vecAlmostEqual(before[end], now[end]) || vecAlmostEqual(place, now[end]) || isMovedToo(other->getId()))
                continue;
            bool isChanged = false;
            other->getCurveDriverForWrite()->structDetachEnd(info.getEnd(), &isChanged);
            unjoinEnd(doc, info);
            parted.push_back(other->getId());
        }
    if (parted.empty())
        return false;
    // Reached only if something parted, so the member is listed once, after the others.
    parted.push_back(memberId);
    autoJoinLater(doc, parted);
    return true;
}
