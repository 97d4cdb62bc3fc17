// Moves groups with everything in them. Members stay above the levels of their storey: if the group is moved to another
// one, they get the levels there. A member that is hosted by an element outside the group, as a shelf is by a wall,
// gets the host at its new position.
//
// Who moves a group:
//
// - Users, together with whatever else they move: transformGroup.
// - The wall or floor that carries all its members. It moves them itself, and followCarriers notes the new place.
// - The row that repeats it: putOthers.
// - The outer group, when another group of the outer one's type has been modified: GroupUpdate::moveInnerGroups.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/TemporaryValueSetter.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

using CarriedMembers = std::vector<std::shared_ptr<const Element>>;

bool isMovedWith(const ElementGroup& group, const Element* element, const MovePickPredicate& moved) {
    for (; element; element = group.getDocument()->getElement(element->getGroupId()))
        if (element == &group || moved.isMoved(element->getId()))
            return true;
    return false;
}

// Furniture refers to its floor, and a ledge to its sketch plane, without cutting them.
ElementId findStationaryHost(const ElementGroup& group, const Element& member, const MovePickPredicate& moved) {
    const ADocument* doc = group.getDocument();
    kvo::Set<ElementId> parents, named;
    member.addDeletionParentsToSets(nullptr, &parents, nullptr, &named);
    named.merge(parents);
    for (const ElementId id : named) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        const Element* host = plane ? plane->getRefElem_() : doc->getElementAs<HostObj>(id);
        const bool isSample = host && host->getFamilyId() != member.getFamilyId();  // in an in-place family
        if (host && !isSample && !asKindOf<DatumPlane>(host) && !host->isPlaceholder() &&
            !isMovedWith(group, host, moved) && !moved.isMoved(id) && !moved.isMoved(host->getAssocLevelId()))
            return host->getId();
    }
    return ElementId();
}

constexpr FailureDefinitionId kDrawnOnWallOutside{"3B9E47D2-61AF-4C08-9D75-A2F06C18E5B3"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kDrawnOnWallOutside, FailureSeverity::Error, ResourceId("String_Gathra_DrawnOnWallOutside"));

// Whether an in-place component is rotated or mirrored away from a wall that it was drawn on. Posts an error if so.
// Copies can leave it.
bool refuseToTurnAway(const ElementGroup& group, const Element* member, const MovePickPredicate& moved,
                      const Trf& trf) {
    ADocument* doc = group.getDocument();
    const auto* family = member ? doc->getElementAs<FamilyBase>(getInPlaceFamilyId(*member)) : nullptr;
    if (!family || trf.isTranslation() || FreePlacementScope::isOpen())
        return false;
    const Arr<ElementId> parts = family->getContents().getIds();
    const bool isTurnedAway = std::ranges::any_of(parts, [&](ElementId id) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        const Element* wall = plane ? doc->getElement(family->getDummysCounterpart(plane->getRefElemId_())) : nullptr;
        return wall && !isMovedWith(group, wall, moved) && !plane->isKeptInPlaceBy(trf);
    });
    if (isTurnedAway)
        doc->postError(Owner<FailureMessage>(new FailureMessage(kDrawnOnWallOutside, {member->getId()})));
    return isTurnedAway;
}

// Finds the hosts of members that were moved away from theirs. Faces and floors can only be found when everything has
// been regenerated at its new position.
class FindHosts : public CallbackBeforeNextCall {
public:
    FindHosts(const CarriedMembers& members, const Trf& way, bool isRegenerated)
        : m_members(members), m_way(way), m_isRegenerated(isRegenerated) {}
    Err operator()(ADocument* doc) const override {
        bool waits = false;
        for (const auto& former : m_members)
            if (Element* member = doc->getElement(former->getId())) {
                FindNewHostArgs args(doc, member, nullptr, nullptr, nullptr);
                args.setFormer(former.get());
                if (const Err err = findCarrierAlongPath(member, &args, m_way, m_isRegenerated, &waits))
                    return err;
            }
        if (waits)
            doc->postAfterExecutionCallback(new FindHosts(m_members, m_way, true), nullptr);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    const CarriedMembers m_members;
    const Trf m_way;
    const bool m_isRegenerated;
};

}  // namespace

// Includes inner groups, at any depth.
Arr<ElementGroup*> ElementGroup::withInnerGroups() {
    Arr<ElementGroup*> groups{this};
    for (int i = 0; i < groups.size(); ++i)
        for (const ElementId id : groups[i]->getMoved())
            if (auto* inner = getDocument()->getElementAs<ElementGroup>(id))
                groups.push_back(inner);
    return groups;
}

Err ElementGroup::transformGroup(const Trf& trf, Arr<Atom>* atoms, const MovePickPredicate* moved) {
    ADocument* doc = getDocument();
    if (!isUsablePlacement(trf * m_place))
        return Err_InvalidInput;
    if (atoms)
        return transformTwins(doc, getMoved(), trf, atoms);
    preTouch();
    const TemporaryValueSetter2 opened(this, &ElementGroup::m_isUpdating, true);
    const bool isLifted = moved && moved->isMoved(m_levelId);  // by its level
    const StoreyTransform way{trf, findStoreyAbove(*doc, m_levelId, isLifted ? 0.0 : trf.getOrigin().z)};
    const Arr<ElementGroup*> groups = withInnerGroups();
    kvo::Set<ElementId> ids, all, staying;
    TwinIds members;
    CarriedMembers carried;
    for (ElementGroup* group : groups) {
        ids.merge(group->getMoved());
        all.insert(group->getId());
        for (const auto& [index, id] : group->m_members)
            members[id] = id;
        group->moveToStorey(way, moved);
    }
    for (const ElementGroup* group : groups)
        ids.erase(group->getId());
    if (moved) {
        for (const auto& [id, same] : members) {
            const auto* member = doc->getElementAs<Instance>(id);
            if (refuseToTurnAway(*this, member, *moved, trf))
                return Err_Forbidden;
            if (member && findStationaryHost(*this, *member, *moved).isValid())
                carried.emplace_back(doc->copyElement(id).release());
            else
                staying.insert(id);
        }
        ids.merge(detachFromFaces(doc, members, staying));
        moved->addKnownIds(&all);
        std::erase_if(all, [&](ElementId id) {
            return std::ranges::any_of(groups, [id](const auto* group) { return group->isLeftBehind(id); });
        });
    }
    all.insert(ids.begin(), ids.end());
    for (const ElementId id : ids)  // a window that was placed in a wall of the group later isn't a member
        if (const auto* wall = doc->getElementAs<VWall>(id))
            if (const Err err = mirrorInsertsWithWall(*wall, trf, all))
                return err;
    if (const Err err = transformToStorey(doc, ids, way, all))
        return err;
    return FindHosts(carried, trf, false)(doc);
}

kvo::Set<ElementId> ElementGroup::listCarriers(const kvo::Set<ElementId>& members) const {
    const kvo::Set<ElementId> all = withMembersOfGroups(getDocument(), {getId()});
    const PickIsMemberOfElementIdSet together(all);
    kvo::Set<ElementId> carriers;
    for (const ElementId id : withMembersOfGroups(getDocument(), members))
        if (const auto* member = getDocument()->getElementAs<Instance>(id))
            carriers.insert(findStationaryHost(*this, *member, together));
    carriers.erase(ElementId());
    return carriers;
}

// Copies of walls have moved already, and have taken their windows with them. These can't be moved by the same way, but
// are placed again.
Err ElementGroup::putOthers(const std::vector<std::pair<ElementGroup*, Trf>>& places) const {
    ADocument* doc = getDocument();
    const auto isCopy = [doc](ElementId id) {
        const Element* carrier = doc->getElement(id);
        return carrier->getGroupId().isValid() || DLLAccess_Replico::getInstance().isCopyInArray(carrier);
    };
    Arr<ElementGroup*> onCopies;
    for (const auto& [group, place] : places) {
        const Trf way = place * group->getPlace().invert();
        if (way.isIdentity())
            continue;
        kvo::Set<ElementId> moved = group->getMoved();
        if (std::erase_if(moved, [&, group = group](ElementId id) {
                return std::ranges::any_of(group->listCarriers({id}), isCopy);
            }) > 0)
            onCopies.push_back(group);
        else
            moved = withPlacingElements(doc, {group->getId()});
        const kvo::Set<ElementId> all = withMembersOfGroups(doc, moved);
        if (const Err err = transformTwins(doc, moved, way, nullptr, &all))
            return err;
        if (onCopies.contains(group))
            group->moveToStorey({way, findStoreyAbove(*doc, group->m_levelId, way.getOrigin().z)});
    }
    if (onCopies.empty())
        return Err_Success;
    GroupChanges changes{.areGroupsNew = true};
    {
        const DocTransactions::LatestChanges latest(&doc->getTransactions());  // the groups have followed earlier ones
        changes.former = CommitRounds::getFormerElements(*doc);
    }
    return updateGroups(onCopies, *this, changes);
}

bool ElementGroup::isLeftBehind(ElementId memberId) const {
    const Element* member = getDocument()->getElement(memberId);
    if (asKindOf<const FamilyBase>(member))
        return true;  // an in-place component is moved as an instance, not by its content
    const auto* plane = asKindOf<const SketchPlane>(member);
    if (plane && getMemberIndex(plane->getRefElemId_()) >= 0)
        return isLeftBehind(plane->getRefElemId_());
    const int index = plane || asKindOf<const DatumPlane>(member) ? getMemberIndex(memberId) : -1;
    return index >= 0 && !m_drawn.count(index);
}

bool ElementGroup::dependsOn(const kvo::Set<ElementId>& moved) const {
    kvo::Set<ElementId> all = moved, left = getMoved();
    if (left.empty())
        return false;
    const auto follows = [&](ElementId id) {
        const Element* element = getDocument()->getElement(id);
        if (!element || all.count(id))
            return true;
        if (const auto* inner = asKindOf<ElementGroup>(element))
            return inner->dependsOn(moved);
        SuppressGenTrfArgs args;
        OwnerArr<Pick> members;  // an array moves with them
        element->getMoveHelper()->expandMovePick(Pick(id), &members);
        const bool isCarried =
            element->getMoveHelper()->shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(all), &args) ||
            (!members.empty() &&
             std::ranges::all_of(members, [&](const Pick* pick) { return all.count(pick->getElemId()) != 0; }));
        if (isCarried)
            all.insert(id);
        return isCarried;
    };
    while (std::erase_if(left, follows) > 0)
        ;  // inserts of a window move with it
    return left.empty();
}

// Otherwise members would return to their old position when another group of the type is changed.
bool ElementGroup::followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf) {
    const kvo::Set<ElementId> all = withMembersOfGroups(getDocument(), {getId()});
    const bool isAnyByItself = std::ranges::any_of(moved, [&](ElementId id) { return all.count(id) != 0; });
    if (isAnyByItself && isOpen())
        moveGroupsOnTwins(moved, trf);
    if (isAnyByItself || !dependsOn(moved) || hasLostFreeMember())
        return false;
    const bool isUpright = vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0});  // heights are determined by faces and levels
    setPlace((isUpright ? Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf : trf) * getPlace(), m_levelId);
    return true;
}

// In other groups of the type, such a member keeps the group in place, so it must stay in place here, too.
bool ElementGroup::hasLostFreeMember() const {
    return std::ranges::any_of(findGroupsOfType(), [this](const ElementGroup* other) {
        return std::ranges::any_of(other->m_drawn, [&](int index) {
            return !m_members.count(index) && other->listCarriers({other->m_members.at(index)}).empty();
        });
    });
}

// The other groups will follow the modification, and whatever is on or in their members moves with them.
void ElementGroup::moveGroupsOnTwins(const kvo::Set<ElementId>& moved, const Trf& trf) const {
    for (const ElementGroup* other : findGroupsOfType()) {
        kvo::Set<ElementId> twins;
        for (const auto& [member, twin] : other->findTwins(*this))
            if (other != this && moved.count(member))
                twins.insert(twin);
        if (const Trf way = other->getWayFrom(*this).trf; !twins.empty())
            moveDependentGroups(getDocument(), twins, way * trf * way.invert());
    }
}

// ---- Levels -------------------------------------------------------------------------------------------------------

static Trf getRiseOf(const ADocument& doc, ElementId levelId) {
    const auto* level = doc.getElementAs<Level>(levelId);
    return Trf::translation({0.0, 0.0, level ? level->getElevation() : 0.0});
}

Trf ElementGroup::getPlaceOn(ElementId levelId, const Trf& place) const {
    return getRiseOf(*getDocument(), levelId) * place;
}

void ElementGroup::setPlace(const Trf& place, ElementId levelId) {
    preTouch();
    m_levelId = levelId;
    m_place = getRiseOf(*getDocument(), levelId).invert() * place;
    markAtomTouched(AtomType::Finish);  // for rows that repeat the group
}

// Only changes the place, not the members. Without a storey there, the group stays on its levels.
void ElementGroup::moveToStorey(const StoreyTransform& way, const MovePickPredicate* moved) {
    const bool isLifted = moved && moved->isMoved(m_levelId);  // by its level
    const ElementId* level = isLifted ? nullptr : kvo::find(way.partners, m_levelId);
    Trf trf = way.trf;
    if (isLifted || (level && vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0})))  // storeys may differ in height
        trf.setOrigin({trf.getOrigin().x, trf.getOrigin().y,
                       level ? getRise(*getDocument(), m_levelId, *level) + way.aboveLevels : 0.0});
    setPlace(trf * getPlace(), level ? *level : m_levelId);
}

// The lowest one of the members, because storeys above the group may differ in height. Members may have found their
// level automatically, or be hosted on it.
ElementId ElementGroup::findLevel() const {
    const ADocument* doc = getDocument();
    const Level* lowest = nullptr;
    const auto add = [&](std::initializer_list<ElementId> levels) {  // the first one outside the group
        for (const ElementId id : levels)
            if (const auto* level = doc->getElementAs<Level>(id); level && level->getGroupId() != getId()) {
                if (!lowest || level->getElevation() < lowest->getElevation())
                    lowest = level;
                return;
            }
    };
    for (const auto& [index, id] : m_members)
        if (const Element* member = isInAFamily() ? nullptr : doc->getElement(id)) {
            const auto* inner = asKindOf<ElementGroup>(member);
            const Element* host = doc->getElement(findHost(*doc, member));
            if (!host || host->getGroupId() != getId())  // otherwise it follows its host, whatever its own level is
                add({inner ? inner->findLevel() : getBaseLevelId(*member), LevelTie::getLevelId(member),
                     host ? getStoreyId(*host) : ElementId()});
        }
    if (!lowest && !isInAFamily())
        for (const ElementId carrier : listCarriers({getId()}))  // of a sign
            add({getStoreyId(*doc->getElement(carrier))});
    return lowest ? lowest->getId() : ElementId();
}

// The first members of a group may have had no level.
void ElementGroup::noteLevels() {
    for (ElementGroup* group : findGroupsOfType())
        if (!group->m_levelId.isValid())
            group->setPlace(group->getPlace(), group->findLevel());
}

// Levels correspond if those of the members do, whatever their height is now. Others are found by their height.
StoreyTransform ElementGroup::getWayFrom(const ElementGroup& source,
                                         const kvo::Map<ElementId, const Element*>& former) const {
    const ADocument& doc = *getDocument();
    if (const auto [outer, other] = findTwinsOutside(source); outer)
        return outer->getWayFrom(*other, former);  // walls that carry this group may have moved it
    StoreyTransform way{getPlace() * source.getPlace().invert()};
    if (m_levelId.isValid() && m_levelId == source.m_levelId)
        return way;
    TwinIds twins = findTwins(source);
    addTwinsInGroups(doc, &twins);
    way.partners = findLevelPartners(doc, twins, former);
    if (source.m_levelId.isValid() && m_levelId.isValid())
        way.partners[source.m_levelId] = m_levelId;
    const double rise = getRise(doc, source.m_levelId, m_levelId);
    way.aboveLevels = way.trf.getOrigin().z - rise;
    way.partners.merge(findStoreyAbove(doc, source.m_levelId, rise));
    return way;
}
