/*
 * Joins element ends to what they meet, for ends whose cleanup is held in an AdjustEndGStep. One
 * route has two stages: collecting compares joints and referenced columns with the recorded steps
 * and cuts and emits requests for what is missing, and applying carries these out in order.
 * rejoinLegacyAtJoin runs both stages for a single joint, while reapplyLegacyJoinAtEnd makes no
 * requests and joins a member directly to its carrier and to the other ends there. Both routes
 * maintain two things side by side, the record in the step and the cut between the elements.
 */
#include "JoinCleanup/AdjustEndAutoJoins.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoins.h"
#include "JoinCleanup/JoinCuts.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Adds the step for this end if it is missing, and records `other` in it. True if both are new.
bool addStepWith(FamilyInstance* member, int end, const EndInfo& other, bool* changed) {
    const bool isNewStep = AdjustEndGStep::addAdjustEndGStep(member, end, false);
    AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(member, end);
    // The check goes by element id alone, so a second end of an element already on record is not
    // added.
    const bool isNewRecord = !step->hasIdAsGeomJoined(other.getElementId());
    if (isNewRecord)
        step->addToGeomJoined(other);
    *changed = *changed || isNewStep || isNewRecord;
    // Callers take true as leave to cut without an intersection test. A new record in an older
    // step still needs that test.
    return isNewStep && isNewRecord;
}

}  // namespace

// ---- Collecting missing joins --------------------------------------------------------------------------------------

namespace {

// Pairs one element with the other members of one joint. The order of the requests matters,
// because applyLegacyAutoJoins carries them out in sequence.
class JointRequests {
public:
    JointRequests(const ADocument* doc, const Element* element, const CDJoinInfo& join, int ownIndex,
                  Arr<CDAutoJoin>* requests)
        : m_doc(doc), m_element(element), m_members(join.getMembers()), m_ownIndex(ownIndex), m_requests(requests) {}

    // A reversed start swaps the first two members only: for own index 2 among four members the
    // order is 1, 0, 3 instead of 0, 1, 3.
    void collect() {
        const bool isReversed = runsAlongSecond();
        for (int i = 0; i < m_members.size(); ++i) {
            const int index = isReversed && i < 2 ? 1 - i : i;
            if (index != m_ownIndex)
                request(index, isReversed && i == 0);
        }
    }

private:
    Element* find(const EndInfo& info) const { return m_doc->getElement(info.getElementId()); }

    // A third member that continues the line of the second one is joined to the second one first.
    bool runsAlongSecond() const {
        const EndInfo& self = m_members[m_ownIndex];
        if (m_ownIndex < 2 || self.isSide() || m_members[0].isSide() || m_members[1].isSide())
            return false;
        const Element* second = find(m_members[1]);
        XYZ own, others;
        // getTangAtEnd returns an error, so a tangent that cannot be computed on either side
        // leaves the normal order in place.
        return second && second->getCurveDriver() &&
               !m_element->getCurveDriver()->getTangAtEnd(self.getEnd(), &own, true) &&
               !second->getCurveDriver()->getTangAtEnd(m_members[1].getEnd(), &others, true) &&
               vecsAreParallel(own, others);
    }

    void request(int index, bool isFirstOfReversed) {
        // The later member starts as the one to be cut and the earlier one as the cutter: with own
        // index 2 and index 0, member 2 is cut by member 0. findCutElement may turn the pair round
        // or refuse it.
        const EndInfo later = m_members[std::max(index, m_ownIndex)];
        EndInfo cut = later, cutter = m_members[std::min(index, m_ownIndex)];
        if (!findCutElement(m_doc, &cut, &cutter))
            return;
        const bool isTurned = !(cut == later);
        const Element *first = find(cut), *second = find(cutter);
        // The cut element must have the cutter on record. The reverse record is demanded only of a
        // cutter that is framing.
        const bool isKnown = (second->getCategoryId() != OST_StructuralFraming ||
                              AdjustEndGStep::hasAdjustEndGStep(second, first->getId())) &&
                             AdjustEndGStep::hasAdjustEndGStep(first, second->getId());
        if (!isKnown || !CutPairGStep::cuttingWith(first, second))
            m_requests->push_back(makeCleanupRequest(cut, cutter));
        // The member was cut by the first of the two leading members. Since it now meets the second one first, cut it
        // again by the first afterwards.
        const EndInfo& third = m_members[1 - std::min(index, 1)];
        // With own index 2 the reversed start asks for index 1, so `third` is member 0. The
        // requests come out as 2 by 1, then 2 by 0 with recut set. If the pair was turned round,
        // the member is no longer the cut side and gets no recut.
        if (const Element* before = isFirstOfReversed && !isTurned ? find(third) : nullptr;
            before && CutPairGStep::cuttingWith(first, before))
            m_requests->push_back(makeCleanupRequest(cut, third, true));
    }

    const ADocument* m_doc;
    const Element* m_element;
    // Refers into the join given to the constructor, so this object must not outlive that join.
    const Arr<EndInfo>& m_members;
    int m_ownIndex;
    Arr<CDAutoJoin>* m_requests;
};

// All other joints are cleaned up by ConcreteJoinGSteps.
void collectAtJoint(const ADocument* doc, const Element* element, const CDJoinInfo& join, int ownIndex,
                    Arr<CDAutoJoin>* requests) {
    const JoinCleanupKind kind = classifyJoinCleanup(doc, join);
    if (kind.isAllLegacy || kind.isUnsupported)
        JointRequests(doc, element, join, ownIndex, requests).collect();
}

void collectAtColumns(const FamilyInstance* inst, Arr<CDAutoJoin>* requests) {
    const ADocument* doc = inst->getDocument();
    for (int slot = 0; slot < 4; ++slot) {
        const auto* column = doc->getElementAs<FamilyInstance>(inst->getStructRef(slot));
        if (!column || column->getCategoryId() != OST_StructuralColumns || !isConcreteOrWoodForJoinCleanup(column) ||
            column->structMaterial() != inst->structMaterial())
            continue;
        // Slots 0 and 2 belong to end 0, slots 1 and 3 to end 1.
        const int end = slot % 2;
        const AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStep(inst, end);
        // Without a step, only an instance that uses the legacy cleanup gets a request. With a
        // step, a missing record or a missing cut is enough, so a complete join yields nothing.
        if (!step ? usesLegacyStructJoinCleanup(inst)
                  : !step->hasIdAsGeomJoined(column->getId()) || !CutPairGStep::cuttingWith(inst, column))
            requests->push_back(makeCleanupRequest(EndInfo(inst->getId(), end), EndInfo(column->getId(), -1)));
    }
}

}  // namespace

void collectLegacyAutoJoins(const ADocument* doc, const Element* element, Arr<CDAutoJoin>* joins) {
    const auto* inst = asKindOf<FamilyInstance>(element);
    if (!doc || !element || !joins || (inst && !isConcreteOrWoodForJoinCleanup(inst)))
        return;
    // Joints that don't list the element are skipped. The offset of the found entry in the member
    // list becomes its own index.
    for (const CDJoinInfo& join : getJoints(element))
        if (const EndInfo* self = findElement(join.getMembers(), element->getId()))
            collectAtJoint(doc, element, join, static_cast<int>(self - join.getMembers().begin()), joins);
    if (inst)
        collectAtColumns(inst, joins);
}

void rejoinLegacyAtJoin(ADocument* doc, const Element* element, int end, const EndInfo& other) {
    CDJoinInfo join;
    int ownIndex = 0;
    Arr<CDAutoJoin> requests;
    if (getElemsAtJoinOfEnd(element, end, other, &join, &ownIndex))
        return;
    collectAtJoint(doc, element, join, ownIndex, &requests);
    bool changed = false;
    applyLegacyAutoJoins(doc, requests, nullptr, &changed);
}

// ---- Joining -------------------------------------------------------------------------------------------------------

namespace {

constexpr int kMayFirstBeJoined = 5868, kMaySecondBeJoined = 5869;  // the filter's questions

void joinToColumn(FamilyInstance* member, int end, FamilyInstance* column, bool* changed) {
    const bool isNew = addStepWith(member, end, EndInfo(column->getId(), -1), changed);
    // The record comes first, then the cut. A fresh join is cut at once, an older one only if the
    // two may intersect.
    if (!areCut(member, column) && (isNew || mayElementsIntersect(member, column)) && addCut(member, column))
        *changed = true;
}

void joinEnds(const CDAutoJoin& request, Element* element, Element* other, bool* changed) {
    const EndInfo &end = request.getFirst(), &otherEnd = request.getSecond();
    if (request.isAtSide())
        DLLAccess_Wallix::getInstance().removeCutBetween(element, other);
    // Only when this returns true does the other element's end get the matching record, which
    // JointRequests looks for on a framing cutter.
    if (element->getCurveDriver()->addGeomJoined(element, end.getEnd(), other->getId(), otherEnd.getEnd(), true, false,
                                                 nullptr)) {
        *changed = true;
        if (auto* inst = asKindOf<FamilyInstance>(other); inst && isEnd(otherEnd.getEnd()))
            addStepWith(inst, otherEnd.getEnd(), end, changed);
    }
    *changed |= turnCut(element, other);
    // In a corner of walls, every wall there cuts the member.
    const auto* member = asKindOf<FamilyInstance>(element);
    if (!member || !asKindOf<VWall>(other) || !isEnd(end.getEnd()))
        return;
    // The walls are looked up from the one in the request. That wall itself and walls that already
    // have a cut are left out, so a repeated call adds no second cut.
    for (const EndInfo& info : expandWallSideJoins(*member, {otherEnd}, end.getEnd()))
        if (Element* wall = element->getDocument()->getElement(info.getElementId());
            wall && wall != other && !areCut(element, wall) && addCut(element, wall))
            *changed = true;
}

}  // namespace

void applyLegacyAutoJoins(ADocument* doc, const Arr<CDAutoJoin>& joins, const AutoJoinFilter* filter, bool* changed) {
    // The helpers need a flag to write to even when the caller passes null.
    bool isAnyChanged = false;
    for (const CDAutoJoin& request : joins) {
        const EndInfo &first = request.getFirst(), &second = request.getSecond();
        Element *element = doc->getElement(first.getElementId()), *other = doc->getElement(second.getElementId());
        // An unsuitable request is skipped on its own and does not stop the rest. With a filter,
        // both elements must be accepted, each for its own question.
        if (!isCleanupRequest(request) || (isJoinedAsWhole(first) && isJoinedAsWhole(second)) || !element || !other ||
            (filter && (!filter->accepts(first.getElementId(), kMayFirstBeJoined) ||
                        !filter->accepts(second.getElementId(), kMaySecondBeJoined))))
            continue;
        // Framing first and column second bypasses the curve driver, and only the member's step
        // records the join. The opposite order goes to joinEnds if the first element has a curve
        // driver.
        if (element->getCategoryId() == OST_StructuralFraming && other->getCategoryId() == OST_StructuralColumns &&
            asKindOf<FamilyInstance>(element) && asKindOf<FamilyInstance>(other))
            joinToColumn(static_cast<FamilyInstance*>(element), first.getEnd(), static_cast<FamilyInstance*>(other),
                         &isAnyChanged);
        else if (element->getCurveDriver())
            joinEnds(request, element, other, &isAnyChanged);
    }
    if (changed)
        *changed = *changed || isAnyChanged;
}

// ---- Ends supported by the same column -----------------------------------------------------------------------------

namespace {

// The ends supported by the column at the same height. Starts with the longest list that any of their steps has
// recorded.
Arr<EndInfo> collectColumnJoinChildren(const ADocument* doc, const FamilyInstance* column, const FamilyInstance* member,
                                       int end) {
    Arr<EndInfo> children, found;
    const auto isAtHeightOf = [](const FamilyInstance* inst, int itsEnd, const FamilyInstance* other) {
        return FamInstUtil::doesEndZSpanIntersectBBox(inst, itsEnd, other, kJoinReach, nullptr);
    };
    FamInstCurveDriver::getStructJoinChildren(doc, column, children);
    // Removing the member here and appending it below makes it appear exactly once, as the last
    // entry. The height test runs in both directions, and both must hold.
    children.erase(std::remove_if(children.begin(), children.end(),
                                  [&](const EndInfo& child) {
                                      const auto* inst = doc->getElementAs<FamilyInstance>(child.getElementId());
                                      return !inst || inst == member || !isAtHeightOf(inst, child.getEnd(), member) ||
                                             !isAtHeightOf(member, end, inst);
                                  }),
                   children.end());
    children.push_back(EndInfo(member->getId(), end));
    // The member's own end is last and so is looked at first. Only a strictly longer list replaces
    // the one found: if the member and another child both recorded 2 ends, the member's list
    // stays, while a list of 3 wins.
    for (int i = children.size() - 1; i >= 0; --i) {
        Arr<EndInfo> recorded;
        if (const AdjustEndGStep* step =
                AdjustEndGStep::getAdjustEndGStep(doc->getElement(children[i].getElementId()), children[i].getEnd()))
            step->getGeomJoinedForParent(column->getId(), &recorded);
        if (recorded.size() > found.size())
            found = recorded;
    }
    // New children are checked against the recorded entries only. If both ends of an unrecorded
    // element are on the column, both are added; a check against the growing list would drop the
    // second.
    const Arr<EndInfo> recorded = found;
    for (const EndInfo& child : children)
        if (!findElement(recorded, child.getElementId()))
            found.push_back(child);
    return found;
}

}  // namespace

void reapplyLegacyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end, bool* changed) {
    if (!doc || !carrier || !member || !StructJoinCleanup::shouldHaveJoinGeometryCleaned(member))
        return;
    const auto mayJoin = [&](const FamilyInstance* a, const FamilyInstance* b) {
        return canJoinGivenDesignOptions(doc, a->getId(), b->getId()) &&
               checkEditableForStructJoin(doc, a->getId(), b->getId());
    };
    // A footing need not be subject to cleanup itself, but its material must still match the
    // member's.
    if ((StructJoinCleanup::shouldHaveJoinGeometryCleaned(carrier) ||
         carrier->getStructType() == StructuralType::Footing) &&
        carrier->structMaterial() == member->structMaterial()) {
        const bool isNew = addStepWith(member, end, EndInfo(carrier->getId(), -1), changed);
        if (!areCut(carrier, member) && mayJoin(carrier, member) && (isNew || mayElementsIntersect(member, carrier)) &&
            addCut(member, carrier))
            *changed = true;
    }
    // Members that share a footing are not joined to each other here.
    if (carrier->getStructType() != StructuralType::Column)
        return;
    const Arr<EndInfo> children = collectColumnJoinChildren(doc, carrier, member, end);
    for (int i = 0; i < children.size(); ++i) {
        auto* child = doc->getElementAs<FamilyInstance>(children[i].getElementId());
        const bool isOther = child != member;
        if (!child || !StructJoinCleanup::shouldHaveJoinGeometryCleaned(child) ||
            child->structMaterial() != member->structMaterial() ||
            (isOther && (!mayJoin(child, member) || !canJoinGivenDesignOptions(doc, member->getId(), child->getId()))))
            continue;
        // The step receives the whole list, including the child's own end, in place of what it
        // held for this column. A child without a step at that end is not given one.
        if (AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStepForWrite(child, children[i].getEnd()))
            step->addGeomJoinedForParent(carrier->getId(), children);
        // The first two entries are cut without an intersection test; from the third on, the test
        // decides.
        if (isOther && !areCut(child, member) && (i < 2 || mayElementsIntersect(child, member)) &&
            addCut(member, child))
            *changed = true;
    }
}
