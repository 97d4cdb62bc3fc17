/*
 * Brings the records of a joint up to date, thins them out, and reports an end that failed. The
 * two templates edit the caller's list in place and handle both kinds of record through
 * `endInfoOf` and `setEnd`. Pruning relies on the first record: it does nothing unless that is a
 * side join. Reporting first asks `isJointSeparating`, so that one movement doesn't lead to two
 * errors.
 */
#include "JoinCleanup/JoinRegeneration.h"

#include "CurveDrivers/FramingSteps.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/JoinFailures.h"
#include "Kernova/Curves/Joins.h"
#include "TovelDB/Document/ADocument.h"

namespace {

void setEnd(EndInfo* record, const EndInfo& info) { *record = info; }
// Carries the offset over, because a record built from `info` alone would have it Unset.
void setEnd(OffsetEndInfo* record, const EndInfo& info) { *record = OffsetEndInfo(info, record->getOffset()); }

bool isWithinHeight(const FamilyInstance* member, int end, const Element* other) {
    bool isInside = false;
    FamInstUtil::doesEndZSpanIntersectBBox(member, end, other, kJoinReach, &isInside);
    return isInside;
}

}  // namespace

template <class Record>
void refreshSideJoinCodes(const FamilyInstance* inst, int end, Arr<Record>* records) {
    const ADocument* doc = inst->getDocument();
    // A record keeps its old code if its element isn't found or its side can't be determined.
    for (Record& record : *records)
        if (const Element* other = endInfoOf(record).isSide() ? doc->getElement(record.getElementId()) : nullptr)
            if (const int side = whichSideIsJoinOn(inst, end, other); side != -1)
                setEnd(&record, EndInfo(record.getElementId(), LeftSide + side));
}
// The template bodies are in this source file, so both record types must be instantiated here.
template void refreshSideJoinCodes(const FamilyInstance*, int, Arr<EndInfo>*);
template void refreshSideJoinCodes(const FamilyInstance*, int, Arr<OffsetEndInfo>*);

template <class Record>
void pruneSideJoinedElems(const FamilyInstance* inst, int end, bool keepPassingMembers, Arr<Record>* joined) {
    if (joined->size() < 3 || !endInfoOf((*joined)[0]).isSide())
        return;
    // Goes backwards, because removing a record shifts those after it. Index 0 stays: it is the
    // element that the end meets.
    for (int i = joined->size() - 1; i > 0; --i)
        if (endInfoOf((*joined)[i]).isSide())
            joined->removeAt(i);
    const ADocument* doc = inst->getDocument();
    const Element* through = doc->getElement((*joined)[0].getElementId());
    if (joined->size() < 3 || !through)
        return;
    const int side = whichSideIsJoinOn(inst, end, through);
    for (int i = joined->size() - 1; i > 0; --i) {
        const EndInfo& info = endInfoOf((*joined)[i]);
        const Element* other = doc->getElement(info.getElementId());
        // Keeps the member itself, elements joined as a whole, and ends on the same side of
        // `through` as this end.
        if (!other || other->getId() == inst->getId() || isJoinedAsWhole(info) ||
            whichSideIsJoinOn(other, info.getEnd(), through) == side)
            continue;
        const auto* member = keepPassingMembers ? asKindOf<FamilyInstance>(other) : nullptr;
        // A passing member stays only if both it and this end are clear of `through` in height.
        if (!member || isWithinHeight(inst, end, through) || isWithinHeight(member, info.getEnd(), through))
            joined->removeAt(i);
    }
}
template void pruneSideJoinedElems(const FamilyInstance*, int, bool, Arr<EndInfo>*);
template void pruneSideJoinedElems(const FamilyInstance*, int, bool, Arr<OffsetEndInfo>*);

bool isJointSeparating(const FamilyInstance* inst, int end, EndInfoListRef joined) {
    Arr<EndInfo> ends;
    for (int i = 0; i < joined.size(); ++i)
        if (isEnd(joined[i].getEnd()))
            ends.push_back(joined[i]);
    return isSeparatedFromJoint(*inst, end, ends);
}

Err reportFailedEnd(const FamilyInstance* inst, int end, EndInfoListRef joined) {
    // There is already an error for the member that has moved away. The end is regenerated afterwards.
    if (isJointSeparating(inst, end, joined))
        return Err_Success;
    const EndInfo self(inst->getId(), end);
    kvo::Set<ElementId> involved;
    EndInfo before = self;
    for (int i = 0; i < joined.size(); ++i) {
        involved.insert(joined[i].getElementId());
        // The list is circular: for a member at index 0 of 3, the element before it is at index 2.
        // If the member is the only record or has none, `before` is still the member itself, and
        // there is nothing to unjoin.
        if (joined[i].getElementId() == inst->getId())
            before = joined[(i + joined.size() - 1) % joined.size()];
    }
    UnjoinWalls* resolution = before.getElementId() == inst->getId() ? nullptr : new UnjoinWalls(self, before);
    return reportJoinError(inst->getDocument(), self, involved, resolution);
}
