#include "Gathra/ElementGroup.h"

#include "Gathra/CarriersAfterMove.h"
#include "Gathra/GroupMembers.h"
#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Helpers/WholeMoveHelper.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <optional>

A_CLASS_DEF(GroupType, ElementType, A_CREATE)
A_FIELDS(GroupType, 1, A_F(m_nextIndex))
A_CLASS_DEF(ElementGroup, Element, A_CREATE)
A_FIELDS(ElementGroup, 1, A_F(m_members), A_F(m_drawn), A_F(m_lost), A_F(m_trf), A_F(m_levels), A_F(m_aboveLevels),
         A_F(m_emptiedLevelId), A_F(m_lastMembers), A_F(m_missedWays))

int GroupType::takeNextIndex() {
    preTouch();
    return m_nextIndex++;
}

namespace {

class ElementGroupHelper : public GroupHelper {
public:
    using GroupHelper::GroupHelper;
    void insertMemberIds(kvo::Set<ElementId>* ids) const override {
        for (const auto& [index, id] : group()->getMembers())
            ids->insert(id);
    }
    bool isLeftBehind(ElementId memberId) const override { return group()->isLeftBehind(memberId); }
    int getMemberIndex(ElementId memberId) const override {
        for (const auto& [index, id] : group()->getMembers())
            if (id == memberId)
                return index;
        return -1;
    }
    ElementId getMemberIdFromIndex(int index) const override {
        const auto found = group()->getMembers().find(index);
        return found == group()->getMembers().end() ? ElementId() : found->second;
    }
    bool addMember(ElementId id) override { return group()->takeIn(id); }
    bool removeMember(ElementId id) override { return group()->removeMember(id); }
    bool isBeingModified() const override { return group()->isBeingModified(); }
    bool dependsOn(const kvo::Set<ElementId>& moved) const override { return group()->dependsOn(moved); }
    bool followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf) override {
        return group()->followCarriers(moved, trf);
    }

private:
    ElementGroup* group() const { return static_cast<ElementGroup*>(getElement()); }
};

// A group is moved by moving its members, and stores its new transform.
class ElementGroupMoveHelper : public WholeMoveHelper {
public:
    using WholeMoveHelper::WholeMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms);
    }
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms, &moved);
    }
};

class ElementGroupPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    void insertMembers(kvo::Set<ElementId>* ids) const override {
        for (const auto& [index, id] : static_cast<const ElementGroup*>(getElement())->getMembers())
            ids->insert(id);
    }
};

}  // namespace

// ---- Creating groups ----------------------------------------------------------------------------------------------

ElementGroup::ElementGroup() = default;
ElementGroup::ElementGroup(ADocument* doc, ElementId typeId, const Trf& trf) : Element(doc), m_trf(trf) {
    changeTypeIdInternal(typeId, nullptr, false);
}
ElementGroup::~ElementGroup() = default;

Err ElementGroup::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    if (!m_members.empty() && newTypeId != getTypeId())
        return Err_InvalidInput;
    return Element::changeTypeIdImpl(newTypeId, out, resetDoorFlip);
}

Err ElementGroup::move(const double* vector, Arr<Atom>* atoms) {
    return transformGroup(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

static bool canBeGrouped(const Element* element) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    return element && !element->getGroupId().isValid() &&
           (!module || module->canCopyElementIntoFamily(element, nullptr));
}

constexpr FailureDefinitionId kInOtherGroup{"A6E21D0B-7F43-4B9C-9D58-2C1E80F3B697"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kInOtherGroup, FailureSeverity::Error, {"String_Gathra_InOtherGroup", 60763});

// An element can't be in two groups, because it would have to match both.
static bool refuseMembers(ADocument* doc, const Arr<ElementId>& ids) {
    kvo::Set<ElementId> members;
    for (const ElementId id : ids)
        if (const Element* element = doc->getElement(id); element && element->getGroupId().isValid())
            members.insert(id);
    if (!members.empty())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kInOtherGroup, members)));
    return !members.empty();
}

ElementGroup* ElementGroup::create(ADocument* doc, const Arr<ElementId>& ids, const AString& name) {
    const EarlierCalls::Whole call(doc);
    if (refuseMembers(doc, ids))
        return nullptr;
    if (!std::all_of(ids.begin(), ids.end(), [doc](ElementId id) { return canBeGrouped(doc->getElement(id)); }))
        return nullptr;
    if (ids.empty() || refuseTwins(doc, ids))
        return nullptr;
    auto* type = new GroupType(doc, name);
    doc->addSymbol(type, ElementId());
    auto* group = new ElementGroup(doc, type->getId(), Trf());
    doc->addElement(group);
    group->addWithDependents(withInserts(*doc, ids), {});
    const ElementId option = doc->getElement(ids[0])->getDesignOptionId();
    if (option != group->getDesignOptionId() &&  // otherwise windows would leave the option of their wall
        std::all_of(ids.begin(), ids.end(),
                    [&](ElementId id) { return doc->getElement(id)->getDesignOptionId() == option; }))
        group->setDesignOptionId(option);
    return group;
}

// Includes the members of arrays and assemblies.
kvo::Set<ElementId> ElementGroup::getMoved() const {
    kvo::Set<ElementId> drawn, members;
    for (const auto& [index, id] : m_members) {
        members.insert(id);
        if (m_drawn.count(index))
            drawn.insert(id);
    }
    kvo::Set<ElementId> moved = withPlacingElements(getDocument(), drawn);
    std::erase_if(moved, [&](ElementId id) { return members.count(id) == 0; });
    return moved;
}

bool ElementGroup::addMember(ElementId id) { return canBeGrouped(getDocument()->getElement(id)) && takeIn(id); }

bool ElementGroup::takeIn(ElementId id) {
    Element* element = getDocument()->getElement(id);
    auto* type = getDocument()->getElementAs<GroupType>(getTypeId());
    if (!element || !type || element->getGroupId().isValid() || !element->getPasteHelper()->canGroupElement(nullptr))
        return false;
    for (const Element* outer = this; outer; outer = getDocument()->getElement(outer->getGroupId()))
        if (outer == element)
            return false;  // it would contain itself
    preTouch();
    const int index = type->takeNextIndex();
    m_members[index] = id;
    m_drawn.insert(index);
    element->setGroupId(getId());
    // The steps of rows that repeat the group also depend on its members.
    getDocument()->getRegenDependencyIndex().markFollowersChanged(getId());
    return true;
}

// Planes move with their group and are deleted with it. Other elements on them, for instance signs that were added to a
// wall of the group, continue on a plane of their own.
static void leavePlaneToMembers(ADocument* doc, ElementId planeId, const kvo::Set<ElementId>& members) {
    const auto* plane = doc->getElementAs<SketchPlane>(planeId);
    if (!plane || plane->getSketchId_().isValid())
        return;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, planeId)) {
        Element* user = members.count(id) ? nullptr : doc->getElement(id);
        if (ElementId used; !WorkPlaneInterface::hasWorkPlaneParam(user, &used) || used != planeId)
            continue;
        Owner<SketchPlane> own = cloneSketchPlane(plane);
        WorkPlaneInterface::setWorkPlaneParam(user, doc, chooseSketchPlane(doc, 1, ElementId(), own, true, user));
    }
}

static void leavePlanesToMembers(ADocument& doc) {
    for (const ElementId id : doc.getElementTable().getIds(ElementGroup::s_GetARunTimeClass())) {
        const kvo::Set<ElementId> members = withMembersOfGroups(&doc, {id});
        for (const auto& [index, member] : doc.getElementAs<ElementGroup>(id)->getMembers())
            leavePlaneToMembers(&doc, member, members);
    }
}
static const Upgrade kOwnPlanes("leavePlanesOfGroupsToMembers", ReleaseVersion::Release11,
                                "489ed4e9-4dbb-49bc-a533-de63ea4f5f20", leavePlanesToMembers);

// Adds the elements, and everything that belongs to them or to existing members, such as the sketch of a floor, new
// supports of a lengthened handrail, or panels next to a new grid line. These move with their owners, and are returned.
// For known members that were moved to a new face, its plane isn't added, because their twins find their own.
Arr<int> ElementGroup::addWithDependents(const Arr<ElementId>& ids, const kvo::Set<ElementId>& known) {
    const kvo::Set<ElementId> drawn(ids.begin(), ids.end());
    kvo::Set<ElementId> all = drawn;
    for (const auto& [index, id] : m_members)
        all.insert(id);
    // Nested groups add elements that only belong to their members, but not the plane of a nested sign on a wall
    // outside.
    kvo::Set<ElementId> ofInner;
    for (const ElementId id : all)
        if (getDocument()->getElementAs<ElementGroup>(id))
            ofInner.merge(withCopyChildren(*getDocument(), {id}));
    const kvo::Set<ElementId> owners = withMembersOfGroups(getDocument(), all);
    all.merge(withCopyChildren(*getDocument(), {owners.begin(), owners.end()}));
    std::erase_if(all, [&](ElementId id) { return ofInner.count(id) && !drawn.count(id); });
    const auto isPlaneOfKnown = [&](ElementId id) {
        const Arr<ElementId> users = getDocument()->getElementAs<SketchPlane>(id) && !known.empty()
                                         ? ElemDepFunctions::getChildren(getDocument(), id)
                                         : Arr<ElementId>();
        return !users.empty() &&
               std::all_of(users.begin(), users.end(), [&](ElementId user) { return known.count(user) != 0; });
    };
    Arr<int> belongings;
    for (const ElementId id : all)
        if (!isPlaneOfKnown(id) && takeIn(id) && !drawn.count(id)) {
            belongings.push_back(m_members.rbegin()->first);
            m_drawn.erase(belongings.back());
            leavePlaneToMembers(getDocument(), id, owners);
        }
    return belongings;
}

// Only during a modification: if it were removed from a single group, it would be missing there, and come back with the
// next change of another group.
bool ElementGroup::removeMember(ElementId id) {
    if (!isBeingModified() || !forgetMember(id))
        return false;
    const Arr<ElementId> removed = withInserts(*getDocument(), {id});
    Arr<ElementId> left;
    for (const int index : m_drawn)
        if (!removed.contains(m_members.at(index)))
            left.push_back(m_members.at(index));
    const kvo::Set<ElementId> needed = withCopyChildren(*getDocument(), left);
    for (const ElementId part : withCopyChildren(*getDocument(), removed))  // such as its sketch
        if (!needed.count(part))
            forgetMember(part);
    return true;
}

bool ElementGroup::forgetMember(ElementId id) {
    const int index = getGroupHelper()->getMemberIndex(id);
    if (index < 0)
        return false;
    preTouch();
    m_members.erase(index);
    m_drawn.erase(index);
    getDocument()->getRegenDependencyIndex().markFollowersChanged(getId());
    if (Element* element = getDocument()->getElement(id))
        element->setGroupId(ElementId());
    OwnRegeneration::note(getDocument());  // columns follow their grid lines again
    return true;
}

ElementGroup* ElementGroup::place(const Trf& trf) {
    ADocument* doc = getDocument();
    const EarlierCalls::Whole call(doc);
    if (!isUsablePlacement(trf * m_trf))
        return nullptr;
    if (!isInAFamily())
        noteLevelsOfFirst();
    auto* group = new ElementGroup(doc, getTypeId(), trf * m_trf);
    doc->addElement(group);
    group->m_lost = m_lost;
    group->m_levels = m_levels;
    group->m_aboveLevels = m_aboveLevels;
    group->changeLevels(findStoreyAbove(*doc, getLevelId(), trf.getOrigin().z), trf.getOrigin().z);
    takePhasesOf(group, *this);
    if (const DesignOptionMgr* options = DesignOptionMgr::get(doc))
        options->takeIn(group);
    const kvo::Map<ElementId, const Element*> unchanged;
    std::vector<std::unique_ptr<GroupUpdate>> updates;
    updates.push_back(std::make_unique<GroupUpdate>(*group, *this, unchanged));
    if (updates[0]->run() == Err_Success && GroupUpdate::findAllCarriers(updates) == Err_Success)
        return group;
    group->deleteWithMembers();
    return nullptr;
}

void ElementGroup::deleteWithMembers() {
    const EarlierCalls::Whole call(getDocument());
    kvo::Set<ElementId> all{getId()};
    getGroupHelper()->insertMemberIds(&all);
    getDocument()->deleteElementsAndChildren(all);
}

// In a damaged file, groups may contain each other. Removes one of them from the cycle.
static bool repairNesting(ADocument* doc) {
    kvo::Map<ElementId, ElementId> outer;
    for (ElemIter it(*doc, ElementGroup::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const ElementId id = it.getElement()->getGroupId(); id.isValid())
            outer[it.elementId()] = id;
    const auto cut = [&](ElementId id) {
        if (auto* around = doc->getElementAs<ElementGroup>(outer[id]))
            around->forgetMember(id);
        doc->getElement(id)->setGroupId(ElementId());
    };
    return cutLinkRings(outer, cut, "groups that contain each other");
}
static const RegisterLoadRepair kRepairNesting(repairNesting);

static bool forgetMissingMembers(ADocument* doc) {
    return forgetMissingElements(doc, ElementGroup::s_GetARunTimeClass(), "groups");
}
static const RegisterLoadRepair kForgetMissingMembers(forgetMissingMembers);

void ElementGroup::noteLostMembers(ADocument* doc) {
    kvo::Map<ElementId, kvo::Set<int>> ofTypes;
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* group = static_cast<const ElementGroup*>(it.getElement());
        ofTypes[group->getTypeId()].insert(group->m_drawn.begin(), group->m_drawn.end());
    }
    for (ElemIter it(*doc, s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* group = static_cast<ElementGroup*>(it.getElement());
        if (group->isInAFamily() || group->m_members.empty())
            continue;
        for (const int index : ofTypes[group->getTypeId()])  // the last ones may have been added to an open group
            if (!group->m_members.count(index) && index < group->m_members.rbegin()->first) {
                group->preTouch();
                group->m_lost.insert(index);
            }
    }
}
static const Upgrade kLostMembers("noteLostMembersOfGroups", ReleaseVersion::Release11,
                                  "666c05ca-ab5c-4508-8fe8-58cbf32a2b5b",
                                  [](ADocument& doc) { ElementGroup::noteLostMembers(&doc); });

// ---- Moving groups ------------------------------------------------------------------------------------------------

Trf findPlace(const Element& component) {
    Trf place;
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        module->findPlace(&component, &place);
    return place;
}

// A window that was placed in a wall of the group later isn't a member, but follows the wall.
static Err mirrorOtherInserts(const ElementGroup& group, const kvo::Set<ElementId>& members, const Trf& trf,
                              kvo::Set<ElementId> moved) {
    moved.insert(group.getId());
    for (const ElementId id : members)
        if (const auto* wall = group.getDocument()->getElementAs<VWall>(id))
            if (const Err err = mirrorInsertsWithWall(*wall, trf, moved))
                return err;
    return Err_Success;
}

Err ElementGroup::transformGroup(const Trf& trf, Arr<Atom>* atoms) { return transformGroup(trf, atoms, nullptr); }

Err ElementGroup::transformGroup(const Trf& trf, Arr<Atom>* atoms, const MovePickPredicate* moved) {
    if (!isUsablePlacement(trf * m_trf))
        return Err_InvalidInput;
    kvo::Set<ElementId> ids = getMoved();
    if (atoms)
        return transformTwins(getDocument(), ids, trf, atoms);
    preTouch();
    const Opened opened(&m_isUpdating);
    const ElementId level = getLevelId();  // which may rise with the group
    const double rise = moved && moved->isMoved(level) ? 0.0 : trf.getOrigin().z;
    const LevelPartners there =
        std::abs(rise) > kVecTolerance ? findStoreyAbove(*getDocument(), level, rise) : LevelPartners();
    const std::optional<CarriersAfterMove> carriers =
        moved ? std::optional<CarriersAfterMove>(std::in_place, *this, *moved) : std::nullopt;
    m_trf = trf * m_trf;
    if (moved)
        ids.merge(detachFromStationaryFaces(*moved));
    kvo::Set<ElementId> all = ids;
    if (moved) {
        moved->addKnownIds(&all);
        std::erase_if(all, [this](ElementId id) { return isLeftBehind(id); });
    }
    if (const Err err = mirrorOtherInserts(*this, ids, trf, all))
        return err;
    if (moved) {
        if (const Err err = transformOnMovedLevels(trf, *moved, all, &ids))
            return err;
    }
    if (const Err err = transformToStorey(getDocument(), ids, {trf, trf.getOrigin().z, there}, all))
        return err;
    if (std::abs(rise) > kVecTolerance)
        changeLevels(there, rise);
    return carriers ? carriers->find(trf) : Err_Success;
}

// Members that are moved off the face of another element lose that host, and so do their copies in other groups. Pasted
// members follow their plane, which was pasted with them.
kvo::Set<ElementId> ElementGroup::detachFromStationaryFaces(const MovePickPredicate& moved) {
    const ADocument* doc = getDocument();
    const TwinIds all = findTwins(*this);
    kvo::Set<ElementId> staying;
    for (const auto& [id, face] : findOwnFaces(*doc, all, {})) {
        const ElementId hostId = doc->getElementAs<SketchPlane>(face)->getRefElemId_();
        if (moved.isMoved(face) || moved.isMoved(hostId) || moved.isMoved(doc->getElement(hostId)->getAssocLevelId()))
            staying.insert(id);
    }
    return detachFromFaces(getDocument(), all, staying);
}

Trf ElementGroup::getMissedWay(const Element& member) const {
    const auto* missed = kvo::find(m_missedWays, member.getId());
    return missed && missed->first == findHost(*getDocument(), &member) ? m_trf * missed->second * m_trf.invert()
                                                                        : Trf();
}

void ElementGroup::setMissedWay(const Element& member, const Trf& way) {
    if (way.isIdentity() && !m_missedWays.count(member.getId()))
        return;
    preTouch();
    m_missedWays.erase(member.getId());
    if (!way.isIdentity())
        m_missedWays[member.getId()] = {findHost(*getDocument(), &member), m_trf.invert() * way * m_trf};
}

bool ElementGroup::isLeftBehind(ElementId memberId) const {
    const Element* member = getDocument()->getElement(memberId);
    if (asKindOf<const FamilyBase>(member))
        return true;  // an in-place component is moved as an instance, not by its content
    const auto* plane = asKindOf<const SketchPlane>(member);
    if (plane && getGroupHelper()->getMemberIndex(plane->getRefElemId_()) >= 0)
        return isLeftBehind(plane->getRefElemId_());
    const int index = plane || asKindOf<const DatumPlane>(member) ? getGroupHelper()->getMemberIndex(memberId) : -1;
    return index >= 0 && !m_drawn.count(index);
}

// Members on levels that were moved, too, are already at the right height. Those in planes and along lines find the
// levels they move with themselves. All others remain in `ids`.
Err ElementGroup::transformOnMovedLevels(const Trf& trf, const MovePickPredicate& moved,
                                         const kvo::Set<ElementId>& allMoved, kvo::Set<ElementId>* ids) {
    ADocument* doc = getDocument();
    const kvo::Set<ElementId> all = *ids;
    const PickIsMemberOfElementIdSet together(allMoved);
    const auto isMovedLevel = [&](ElementId id) {
        return doc->getElementAs<Level>(id) && !all.count(id) && moved.isMoved(id);
    };
    kvo::Set<ElementId> onLevels, inPlanes;
    for (const ElementId id : all) {
        const Element* member = doc->getElement(id);
        if (auto* inner = doc->getElementAs<ElementGroup>(id)) {
            ids->erase(id);
            if (const Err err = inner->transformGroup(trf, nullptr, &together))
                return err;
        } else if (member && (isMovedLevel(member->getAssocLevelId()) ||
                              std::ranges::any_of(findLevelsOfContent(*member), isMovedLevel))) {
            onLevels.insert(id);
        } else if (member && std::ranges::any_of(listLevels(*member), isMovedLevel)) {
            inPlanes.insert(id);
        }
    }
    for (const auto& [some, way] :
         {std::pair(&onLevels, Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf), {&inPlanes, trf}}) {
        for (const ElementId id : *some)
            ids->erase(id);
        if (const Err err = way.isIdentity() ? Err_Success : transformTwins(doc, *some, way, nullptr, &allMoved))
            return err;
    }
    return Err_Success;
}

bool ElementGroup::dependsOn(const kvo::Set<ElementId>& moved) const {
    kvo::Set<ElementId> all = moved, left = getMoved();
    if (left.empty())
        return false;
    std::erase_if(left, [&](ElementId id) {
        const auto* inner = getDocument()->getElementAs<ElementGroup>(id);
        return moved.count(id) || (inner && inner->dependsOn(moved));
    });
    const auto follows = [&](ElementId id) {
        const Element* element = getDocument()->getElement(id);
        SuppressGenTrfArgs args;
        OwnerArr<Pick> members;  // members of an array that moves with these
        if (asKindOf<ElementGroup>(element))
            return false;
        if (element)
            element->getMoveHelper()->expandMovePick(Pick(id), &members);
        const bool isCarried =
            !element ||
            element->getMoveHelper()->shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(all), &args) ||
            (!members.empty() && std::all_of(members.begin(), members.end(),
                                             [&](const Pick* pick) { return all.count(pick->getElemId()); }));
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
    bool isAnyByItself = false;
    for (const ElementId id : getMoved()) {
        if (auto* inner = getDocument()->getElementAs<ElementGroup>(id))
            inner->followCarriers(moved, trf);
        isAnyByItself |= moved.count(id) != 0;
    }
    if (isAnyByItself || !dependsOn(moved))
        return false;
    preTouch();
    const bool isUpright = vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0});  // heights are determined by faces and levels
    m_trf = (isUpright ? Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf : trf) * m_trf;
    return true;
}

ElementId ElementGroup::findLevelOutside(ElementId memberId) const {
    const Element* member = getDocument()->getElement(memberId);
    const ElementId level = member ? getBaseLevelId(*member) : ElementId();
    return getDocument()->getElementAs<Level>(level) && getGroupHelper()->getMemberIndex(level) < 0 ? level
                                                                                                    : ElementId();
}

// That of the first member on a level outside the group.
ElementId ElementGroup::findLevelOfMembers() const {
    for (const auto& [index, id] : m_members)
        if (const Element* member = getDocument()->getElement(id))
            if (const ElementId level = getOwnLevelId(*member);
                getDocument()->getElementAs<Level>(level) && getGroupHelper()->getMemberIndex(level) < 0)
                return level;
    return ElementId();
}

// Members may be in inner groups, have found their level automatically, or be hosted on it.
ElementId ElementGroup::getLevelId() const {
    ElementId level = findLevelOfMembers();
    for (auto it = m_members.begin(); it != m_members.end() && !level.isValid(); ++it) {
        const Element* member = getDocument()->getElement(it->second);
        if (const auto* inner = asKindOf<ElementGroup>(member))
            level = inner->getLevelId();
        else if (member)
            level =
                findLevelOutside(it->second).isValid() ? findLevelOutside(it->second) : LevelTie::getLevelId(member);
        const Element* host =
            level.isValid() || !member ? nullptr : getDocument()->getElement(findHost(*getDocument(), member));
        if (host)
            level = getStoreyId(*host);
    }
    return level.isValid() ? level : m_emptiedLevelId;
}

bool ElementGroup::isInSeveralPlaces() const {
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (it.getElement() != this && it.getElement()->getTypeId() == getTypeId())
            return true;
    return false;
}

// Before the first group is placed somewhere else, and whenever levels have been drawn since.
void ElementGroup::noteLevelsOfFirst() {
    if (m_levels.empty() ? isInSeveralPlaces()
                         : std::ranges::any_of(m_levels, [](const auto& pair) { return pair.first != pair.second; }))
        return;
    preTouch();
    for (ElemIter it(*getDocument(), Level::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (!it.getElement()->isInAFamily())
            m_levels[it.elementId().getInt()] = it.elementId().getInt();
}

// Without a storey that is higher by `rise`, the group stays on its levels.
void ElementGroup::changeLevels(const LevelPartners& there, double rise) {
    if (there.empty()) {
        m_aboveLevels += rise;
        return;
    }
    const auto getLevelThere = [&](ElementId level) {
        const ElementId* other = kvo::find(there, level);
        return other ? *other : ElementId();
    };
    for (auto& [original, level] : m_levels)
        level = getLevelThere(ElementId(level)).getInt();
    m_emptiedLevelId = getLevelThere(m_emptiedLevelId);
}

void ElementGroup::forgetLevels(ADocument* doc, const kvo::Set<ElementId>& newCopies, const kvo::Set<ElementId>&) {
    for (const ElementId id : newCopies)
        if (auto* group = doc->getElementAs<ElementGroup>(id))
            group->m_levels.clear();
}
static const RegisterCopyRepair kForgetLevels(nullptr, nullptr, nullptr, ElementGroup::forgetLevels);

PartitionHelper* ElementGroup::getPartitionHelper() {
    return makeOnce<ElementGroupPartitionHelper>(m_oPartitionHelper, this);
}
const PartitionHelper* ElementGroup::getPartitionHelper() const {
    return const_cast<ElementGroup*>(this)->getPartitionHelper();
}
MoveHelper* ElementGroup::getMoveHelper() { return makeOnce<ElementGroupMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* ElementGroup::getMoveHelper() const { return const_cast<ElementGroup*>(this)->getMoveHelper(); }

// ---- Element ------------------------------------------------------------------------------------------------------

GroupHelper* ElementGroup::getGroupHelperForWrite() { return makeOnce<ElementGroupHelper>(m_oGroupHelper, this); }
const GroupHelper* ElementGroup::getGroupHelper() const {
    return const_cast<ElementGroup*>(this)->getGroupHelperForWrite();
}

void ElementGroup::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                   const kvo::Set<ElementId>& copied) const {
    for (const auto& [index, id] : m_members)
        children->insert(id);
    Element::addCopyChildren(args, children, copied);
}

FamilyHelper* ElementGroup::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* ElementGroup::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// The group is notified when members are deleted. If the group is deleted, its members remain. It must be deleted with
// its level, otherwise the next change of another group would recreate its members.
void ElementGroup::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(getTypeId());
    const ElementId levelId = findLevelOfMembers();
    parents->insert(levelId.isValid() ? levelId : m_emptiedLevelId);
    parents->erase(ElementId());
    for (const auto& [index, id] : m_members)
        if (referenced)
            referenced->insert(id);
    for (const auto& [id, missed] : m_missedWays)
        if (referenced)
            referenced->insert({id, missed.first});
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void ElementGroup::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    const kvo::Map<int, ElementId> members = m_members;
    const ElementId levelId = getLevelId(), ofMembers = findLevelOfMembers();
    Arr<ElementId> deleted;
    for (const auto& [index, id] : members)
        if (isDeleted(id)) {
            preTouch();
            deleted.push_back(id);
            if (!isBeingModified() && m_drawn.count(index))
                m_lost.insert(index);
            m_members.erase(index);
            m_drawn.erase(index);
        }
    // The copies of a deleted row stay, and no longer move with it.
    const kvo::Set<ElementId> left = withCopyChildren(*doc, deleted);
    for (const auto& [index, id] : m_members)
        if (left.count(id) && !doc->getElementAs<SketchPlane>(id) && !doc->getElementAs<DatumPlane>(id))
            m_drawn.insert(index);
    const auto isGone = [&](const auto& missed) { return isDeleted(missed.first) || isDeleted(missed.second.first); };
    if (std::ranges::any_of(m_missedWays, isGone)) {
        preTouch();
        std::erase_if(m_missedWays, isGone);
    }
    if (m_members.size() < members.size() && !findLevelOfMembers().isValid() &&
        (ofMembers.isValid() || m_drawn.empty()))  // the remaining members may have found other levels
        m_emptiedLevelId = levelId;
    Element::updateForDeletion(args, isDeleted, doc);
}
