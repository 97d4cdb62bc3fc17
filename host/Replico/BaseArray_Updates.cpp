// Keeps the copies in line with the first member.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Checksum.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GRep.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Wallix/InsertHosts.h"

#include <algorithm>

// Includes sketches and similar elements, and openings cut into walls and floors at any time. In families, the copies
// in a ring leave the planes of the first member, and have planes of their own.
kvo::Set<ElementId> BaseArray::listOriginals(const kvo::Set<ElementId>& leftOut) const {
    if (isOfGroups())
        return {m_first.begin(), m_first.end()};
    const ADocument& doc = *getDocument();
    const auto getKept = [&](Arr<ElementId> ids) {
        ids.erase(std::remove_if(ids.begin(), ids.end(), [&](ElementId id) { return leftOut.count(id); }), ids.end());
        return ids;
    };
    const auto isRepeated = [&](ElementId id) {  // since the plane was at another angle
        return std::ranges::any_of(m_copies, [&](const ArrayCopy& copy) { return copy.m_twins.count(id) != 0; });
    };
    kvo::Set<ElementId> planes, all = withCopyChildren(doc, getKept(withOpenings(doc, getKept(m_first))));
    for (const ElementId id : isInAFamily() && !m_step.isTranslation() ? all : kvo::Set<ElementId>())
        if (ElementId planeId; WorkPlaneInterface::hasWorkPlaneParam(doc.getElement(id), &planeId))
            if (const auto* plane = doc.getElementAs<SketchPlane>(planeId);
                plane && (!plane->isKeptInPlaceBy(m_step) || isRepeated(planeId)))
                planes.insert(planeId);
    all.merge(planes);
    return all;
}

// ---- Copies -------------------------------------------------------------------------------------------------------

// Adds the member in the first gap left by a deleted copy, otherwise at the end.
Err BaseArray::addMember() {
    followCarrier();
    int index = 0, place = 1;
    for (;; ++place)
        if (index < m_copies.size() && m_copies[index].m_place == place)
            ++index;
        else if (!m_dissolved.count(place))
            break;
    m_copies.insertAt(index, {place, {}, {}, {}});
    return isOfGroups() ? addGroups(index + 1) : updateCopy(index + 1, listOriginals(), {});
}

// The states before the last call of the transaction.
FormerElements BaseArray::getLatestChanges() const {
    const DocTransactions::LatestChanges latest(&getDocument()->getTransactions());
    return CommitRounds::getFormerElements(*getDocument());
}

// When a copy has moved, it leaves the posts and girders that it no longer reaches. Beams that met it at a corner stay
// where they are, and so do those of other copies, which have moved by another distance. Walls handle their own
// corners.
void BaseArray::leaveFormerPlaces() {
    const ADocument& doc = *getDocument();
    const FormerElements former = getLatestChanges();
    const auto getEnds = [](const Element* member, XYZ(&ends)[2]) {
        const CurveDriver* line = asKindOf<const Instance>(member) ? member->getCurveDriver() : nullptr;
        return line && !line->getEnds(&ends[0], &ends[1]);
    };
    kvo::Set<ElementId> all = listTwins();
    all.insert(m_first.begin(), m_first.end());
    all = withMembersOfGroups(&doc, all);
    const PickIsMemberOfElementIdSet isInRow(all);
    for (const ArrayCopy& copy : m_copies) {
        kvo::Set<ElementId> twins;
        for (const auto& [original, twin] : copy.m_twins)
            twins.insert(twin);
        twins = withMembersOfGroups(&doc, twins);
        for (const ElementId id : twins) {
            Element* member = getDocument()->getElement(id);
            XYZ before[2], now[2];
            if (!getEnds(findFormer(former, doc, id), before) || !getEnds(member, now) ||
                (vecAlmostEqual(before[0], now[0]) && vecAlmostEqual(before[1], now[1])))
                continue;
            detachRemainingEnds(getDocument(), id, before, now,
                                [&](ElementId other) { return twins.count(other) != 0; });
            member->getMoveHelper()->unjoinStationaryElements(Trf::translation(now[0] - before[0]), isInRow);
        }
    }
}

Err BaseArray::updateCopies() {
    const std::int64_t now = describeFirstMember();
    if (now == m_firstMember)
        return Err_Success;
    noteOwnSettings();
    preTouch();
    m_firstMember = now;
    followCarrier();
    const kvo::Set<ElementId> originals = listOriginals();
    kvo::Set<ElementId> noted = originals;
    noted.insert(getId());       // for its step
    FormerElements::Map former;  // the whole list would be copied at each change, which takes long in thousands of rows
    for (const FormerElements latest = getLatestChanges(); const ElementId id : noted)
        if (const auto found = latest.find(id); found != latest.end())
            former.insert(*found);
    for (int i = getCount() - 1; i > 0; --i)
        if (std::ranges::all_of(m_first, [&](ElementId id) { return m_copies[i - 1].m_leftOut.count(id) != 0; }))
            removeCopy(i);  // it has lost what is left of the first member
    if (const Err err = isOfGroups() ? updateGroups(former) : Err_Success)
        return err;
    for (int i = 1; i < getCount() && !isOfGroups(); ++i)
        if (const Err err = updateCopy(i, originals, former))
            return err;
    if (!isInAFamily())
        leaveFormerPlaces();
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyParametricity);  // the copies may have lost their labels, too
    return Err_Success;
}

// Excludes settings that copies don't adopt, and members of groups, which are updated through their group.
std::int64_t BaseArray::describeFirstMember() const {
    std::string text;
    for (const ElementId id : listOriginals()) {
        const Owner<Element> copy = getDocument()->copyElement(id);
        copy->setGroupId(ElementId());
        copy->setSharedGRep(SharedConst<GRep>());  // computed data, shared in different ways
        forgetJoins(copy.get());
        PEP::clearBindings(copy.get());
        if (auto* group = isOfGroups() ? asKindOf<ElementGroup>(copy.get()) : nullptr)
            group->forgetMembers();
        text += ObjectWriter().write(*copy);
    }
    return getChecksum(text);
}

// Copies can't be changed during a regeneration.
Err BaseArray::finishOrGetParents(Arr<Atom>* parents) {
    if (parents)
        for (ElementId id : listOriginals())
            parents->push_back(Atom(AtomType::Finish, id));
    else if (const std::int64_t now = describeFirstMember(); now != m_firstMember) {
        if (getDocument()->isLoading() && !isInAFamily()) {
            preTouch();
            m_firstMember = now;  // the upgrade has also changed the copies, and they keep their own settings
        } else if (isInAFamily()) {
            callLater<&BaseArray::updateCopies>(*this);
        } else if (isOfGroups() || m_carrierId.isValid()) {
            callBeforeNextCall<&BaseArray::updateAfterOthers>(*this);
        } else if (m_firstMember != 0) {                          // otherwise this has already been requested
            callBeforeNextCall<&BaseArray::updateCopies>(*this);  // which may change the copies, too
        }
    }
    return Element::finishOrGetParents(parents);
}
