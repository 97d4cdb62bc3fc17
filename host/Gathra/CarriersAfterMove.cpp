/*
 * Records the instances in a group whose host stays behind when the group moves, and then looks
 * for a host for each along the way it has moved. The constructor stores a copy and the place of
 * each such member; find makes a first attempt and, if something has to wait, posts a callback
 * that calls it again with isRegenerated set. What finds no host leaves a missed way in the group,
 * which the next search includes.
 */
#include "Gathra/CarriersAfterMove.h"

#include "Gathra/ElementGroup.h"
#include "Gathra/GroupMembers.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "Wallix/SketchedHost.h"

namespace {

// Holds its own copy of the carriers, which shares the member list, so it doesn't depend on the
// object that posted it.
class FindLater : public CallbackBeforeNextCall {
public:
    FindLater(const CarriersAfterMove& carriers, const Trf& way) : m_carriers(carriers), m_way(way) {}
    Err operator()(ADocument*) const override { return m_carriers.find(m_way, true); }
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    CarriersAfterMove m_carriers;
    Trf m_way;
};

// Furniture refers to its floor, and a ledge to its sketch plane, without cutting them.
const Element* findCarrier(const InsertableInst& member) {
    const ADocument* doc = member.getDocument();
    // An element that the member cuts takes precedence; only without one are its other references
    // searched for a host.
    if (const Element* host = doc->getElement(member.getHostId2Cut()))
        return host;
    kvo::Set<ElementId> parents, named;
    member.addDeletionParentsToSets(nullptr, &parents, nullptr, &named);
    named.merge(parents);
    for (const ElementId id : named) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);  // a ledge only refers to its sketch plane
        if (const auto* host = asKindOf<HostObj>(plane ? plane->getRefElem_() : doc->getElement(id)))
            return host;
    }
    return nullptr;
}

}  // namespace

CarriersAfterMove::CarriersAfterMove(const ElementGroup& group, const MovePickPredicate& moved)
    : m_doc(group.getDocument()), m_groupId(group.getId()) {
    for (const auto& [index, id] : group.getMembers()) {
        const auto* member = m_doc->getElementAs<InsertableInst>(id);
        const Element* host = member ? findCarrier(*member) : nullptr;
        // Members whose host or its level moves along, or whose host belongs to the group, keep
        // their host and need no search.
        if (host && !host->isPlaceholder() && group.getGroupHelper()->getMemberIndex(host->getId()) < 0 &&
            !moved.isMoved(host->getId()) && !moved.isMoved(host->getAssocLevelId()))
            m_members->push_back(
                {Owner<Element>(m_doc->copyElement(id)), findPlace(*member), group.getMissedWay(*member)});
    }
}

Err CarriersAfterMove::find(const Trf& way, bool isRegenerated) const {
    bool waits = false;
    for (const auto& [former, place, missed] : *m_members) {
        Element* member = m_doc->getElement(former->getId());
        auto* group = m_doc->getElementAs<ElementGroup>(m_groupId);
        if (!member || !group)
            continue;
        FindNewHostArgs args(m_doc, member, nullptr, nullptr, nullptr);
        args.setFormer(former.get());
        // A member that was left behind earlier must first make up for that, then follow the
        // present move.
        const Trf wholeWay = way * missed;
        if (const Err err = findCarrierAlongPath(member, &args, wholeWay, isRegenerated, &waits))
            return err;
        // Stores what is left between the actual and the intended place. If a member at x = 2
        // should move by 5 but stayed, 5 is missed; if it did get to 7, nothing is.
        if (args.failedToFindNewHost())
            group->setMissedWay(*member, wholeWay * place * findPlace(*member).invert());
        else if (!isRegenerated)
            group->setMissedWay(*member, Trf());
    }
    if (waits)
        m_doc->postAfterExecutionCallback(new FindLater(*this, way), nullptr);
    return Err_Success;
}
