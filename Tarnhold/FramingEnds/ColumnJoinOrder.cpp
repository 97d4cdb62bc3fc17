// Settles which member is primary where structural columns meet other members, and makes the rest
// secondary there. getColumnJoinInfos reports a joint with a column as a request of kind
// kColumnJoin; updateSlantedColumnJoinGStepsForDriver takes such requests, while
// updateSlantedColumnJoinGSteps takes one joint by its index. Both fetch the CDJoinInfo from the
// curve driver, drop joints that fail meetsColumn and pass the rest to
// updateGeomStepsForSlantedColumnJoin. Nothing is stored here between calls: the order lives in
// the primary state of the members' ends, which Trussel reads and writes.
#define A_SOURCE "Elem\\StructColumnCurveDriver"
#include "FramingEnds/ColumnJoinOrder.h"

#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/Joins.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/CutPairGStep.h"

#include <algorithm>

namespace {

constexpr int kColumnJoin = 10;            // the kind of auto-join that this order is for
constexpr int kMayChangeJoinOrder = 5870;  // the filter's question

// One end of an instance at the joint. Both methods dereference inst, so check it for null before
// calling them.
struct Member {
    FamilyInstance* inst;
    int end;
    bool isColumn() const { return inst->isCurveDrivenColumn(); }
    bool isPrimary() const { return DLLAccess_Trussel::getInstance().isPrimaryAtEnd(inst, end, !isColumn()); }
};

// A leading beam isn't coped for the column that follows it.
void removeCoping(ADocument* doc, FamilyInstance* beam, ElementId column) {
    // Another kind of cut between the two stays. Without coping nothing is posted, so the message
    // appears only when a cut was really removed.
    const CutPairGStep* cut = CutPairGStep::getCutPairStep(beam, column, false);
    if (!cut || !cut->isCoping())
        return;
    CutPairGStep::removeCutPairStep(beam, column, true, false);
    Owner<FailureMessage> failure(new FailureMessage(CopyPasteFailures::CopingColumnBeamFailure));
    failure->setFailingElements({beam->getId(), column});
    doc->postError(std::move(failure));
}

// Goes by category, not by isCurveDrivenColumn as the ordering does. Members whose element is gone
// count towards the two, but can't be the column.
bool meetsColumn(const ADocument* doc, const CDJoinInfo& join) {
    const Arr<EndInfo>& members = join.getMembers();
    return members.size() >= 2 && std::any_of(members.begin(), members.end(), [&](const EndInfo& member) {
               const Element* element = doc->getElement(member.getElementId());
               return element && element->getCategoryId() == OST_StructuralColumns;
           });
}

}  // namespace

// Works in two stages. The loop over the joint only reads, so a refusal by the filter leaves
// everything as it was; changes start once the leader is known.
void StructColumnJoinOrderUtils::updateGeomStepsForSlantedColumnJoin(ADocument* doc, const CDJoinInfo& join,
                                                                     const AutoJoinFilter* filter, bool* changed) {
    if (join.numElemsAtJoin() == 0)
        return;
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    std::vector<Member> members;
    FamilyInstance* leader = nullptr;      // a beam that runs past the others,
    FamilyInstance* firstAtEnd = nullptr;  // or the first that is primary at its end
    bool hasColumn = false, hasPrimaryColumn = false;
    for (const EndInfo& info : join.getMembers()) {
        const Member member{doc->getElementAs<FamilyInstance>(info.getElementId()), info.getEnd()};
        if (!member.inst)
            continue;
        const bool isBeam = member.inst->getStructType() == StructuralType::Beam;
        if (member.isColumn()) {
            hasColumn = true;
            // A column that runs past the joint counts as primary too. Either case keeps
            // firstAtEnd from taking the lead below.
            hasPrimaryColumn = hasPrimaryColumn || info.isSide() || member.isPrimary();
        } else if (isBeam && !leader && info.isSide()) {
            leader = member.inst;
        } else if (isBeam && !firstAtEnd && !info.isSide() && member.isPrimary()) {
            firstAtEnd = member.inst;
        }
        // A member that runs past has no end here to reorder. It has already had its say on the
        // leader, so it is left out of the list and the filter isn't asked about it.
        if ((!isBeam && !member.isColumn()) || info.isSide())
            continue;
        if (filter && !filter->accepts(info.getElementId(), kMayChangeJoinOrder))
            return;
        members.push_back(member);
    }
    if (!hasColumn) {
        A_WARN("Invalid method call at the join without slanted column");
        return;
    }
    // If a beam and a column are both primary at their ends, leader stays null: the columns lead
    // and the beam is made secondary.
    if (!leader && !hasPrimaryColumn)
        leader = firstAtEnd;

    std::vector<Member> leading, following;
    for (const Member& member : members) {
        // A leader that runs past isn't in the list, so the ends of the others all follow. Without
        // a leader the columns lead, unless the joint has a single element.
        const bool leads = leader ? member.inst == leader : member.isColumn() && join.numElemsAtJoin() > 1;
        (leads ? leading : following).push_back(member);
        if (!member.isColumn())
            continue;
        structure.updateColumn(member.inst);
        if (leader)
            removeCoping(doc, leader, member.inst->getId());
    }
    // Only one member comes first. Among columns, keep the one that is already primary.
    const auto isPrimary = [](const Member& member) { return member.isPrimary(); };
    // Of two columns that are both secondary, the first in the joint becomes primary and the
    // second is left alone. With an empty list, as under a beam that runs past, no end is
    // promoted.
    if (!leading.empty() && std::none_of(leading.begin(), leading.end(), isPrimary)) {
        structure.makePrimaryAtEnd(leading[0].inst, leading[0].end, false);
        if (changed)
            *changed = true;
    }
    // Ends that are already secondary aren't touched, so a second run on a settled joint leaves
    // the flag as it is.
    for (const Member& member : following)
        if (member.isPrimary()) {
            structure.makeSecondaryAtEnd(member.inst, member.end, false);
            if (changed)
                *changed = true;
        }
}

// ---- Called by the host --------------------------------------------------------------------------------------------

void DLLAccess_TarnholdImpl::getColumnJoinInfos(ADocument* doc, Element* element, Arr<CDAutoJoin>* joins) {
    const CurveDriver* driver = doc && element ? element->getCurveDriver() : nullptr;
    for (int end = 0; driver && end < 2; ++end) {
        CDJoinInfo join;
        if (driver->getControlJoinInfo(end, &join))
            continue;
        const Arr<EndInfo>& members = join.getMembers();
        if (std::any_of(members.begin(), members.end(), [&](const EndInfo& member) {
                return ElemRecAccess(doc, member.getElementId()).categoryId() == OST_StructuralColumns;
            })) {
            // The request names the element twice, as its handler reads just the first id and
            // finds the joints itself. One request thus covers both ends, hence the return.
            joins->append(CDAutoJoin(element->getId(), element->getId(), -1, -1, false, kColumnJoin, -1.0));
            return;
        }
    }
}

void DLLAccess_TarnholdImpl::updateSlantedColumnJoinGSteps(ADocument* doc, Element* element, int joinIndex,
                                                           ElementId otherId, int otherEnd) {
    const CurveDriver* driver = doc && element ? element->getCurveDriver() : nullptr;
    if (!driver || joinIndex < 0 || joinIndex > RightSide)
        return;
    CDJoinInfo join;
    if (isEnd(joinIndex)) {
        if (driver->getControlJoinInfo(joinIndex, &join))
            return;
    } else {
        // A side join is found by its other member if that exists and an end of it is given. With
        // -1 it is counted from LeftSide: joinIndex LeftSide means side join 0. Other combinations
        // are ignored.
        const bool namesOther = doc->getElement(otherId) && isEnd(otherEnd);
        if (!namesOther && otherEnd != -1)
            return;
        const int index = namesOther ? driver->findSideJoinIndexForGroup(otherId, otherEnd) : joinIndex - LeftSide;
        if (index < 0 || index >= driver->getNumSideJoins())
            return;
        join = driver->getSideJoinInfo(index);
    }
    if (meetsColumn(doc, join))
        StructColumnJoinOrderUtils::updateGeomStepsForSlantedColumnJoin(doc, join, nullptr, nullptr);
}

void DLLAccess_TarnholdImpl::updateSlantedColumnJoinGStepsForDriver(ADocument* doc, const Arr<CDAutoJoin>& joins,
                                                                    const AutoJoinFilter* filter, bool* changed) {
    for (const CDAutoJoin& request : joins) {
        const Element* element = doc->getElement(request.getFirst().getElementId());
        const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
        if (!driver || request.getType() != kColumnJoin)
            continue;
        Arr<CDJoinInfo> found;  // copies: the order changes
        for (int end = 0; end < 2; ++end)
            if (CDJoinInfo join; !driver->getControlJoinInfo(end, &join))
                found.append(join);
        // At most two joints at the ends and two along the side are collected for a request.
        for (int i = 0; i < std::min(driver->getNumSideJoins(), 2); ++i)
            found.append(driver->getSideJoinInfo(i));
        for (const CDJoinInfo& join : found)
            if (meetsColumn(doc, join))
                StructColumnJoinOrderUtils::updateGeomStepsForSlantedColumnJoin(doc, join, filter, changed);
    }
}

// Each end may be driven by a different beam, so the id is compared and not just the result.
bool DLLAccess_TarnholdImpl::isColumnDrivenByBeam(const Element* element, ElementId beam) {
    const auto* column = asKindOf<const FamilyInstance>(element);
    const StructColumnCurveDriver* driver = column ? column->getStructColumnCurveDriver() : nullptr;
    for (int end = 0; driver && end < 2; ++end)
        if (ElementId found; driver->isDrivenByBeam(column, end, &found) && found == beam)
            return true;
    return false;
}
