#include "Gathra/GroupUpdate.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/TwinUpdate.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Ostrel/TemporaryValueSetter.h"
#include "Ostrel/VecOps.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/Wholes.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <utility>

constexpr FailureDefinitionId kLeftOut{"920E3B23-390E-4C78-9BCE-2B132190DC87"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kLeftOut, FailureSeverity::Warning, ResourceId("String_Gathra_LeftOut"));

// Updates a single group.
class GroupUpdate : public TwinUpdate {
public:
    GroupUpdate(ElementGroup* group, const ElementGroup& source, const GroupChanges& changes)
        : TwinUpdate(group->getDocument(), changes.former),
          m_group(group),
          m_source(source),
          m_unchanged(changes.unchanged) {}
    Err run() override;
    Err findCarriers(bool isRegenerated, bool* waits, TwinIds* hostless) override;

protected:
    TwinIds listPlaced() const override;
    Err takeOver() override;
    void noteSettings() override;

private:
    void sortMembers();
    kvo::Set<ElementId> findLost(const TwinIds& common) const;
    kvo::Set<ElementId> findOwnSlabs(const TwinIds& common) const;
    Err moveInnerGroups();
    void settleNewMembers();

    ElementGroup* const m_group;
    const ElementGroup& m_source;
    const kvo::Set<int>& m_unchanged;
    kvo::Set<int> m_leftOut;
    kvo::Set<ElementId> m_gone;
    kvo::Map<ElementId, double> m_rises;  // by twin: how much higher it was above its level than its original
    kvo::Set<ElementId> m_before;         // members before the update, also those of inner groups
};

static ElementId getWorkPlaneId(const Element* element) {
    ElementId plane;
    WorkPlaneInterface::hasWorkPlaneParam(element, &plane);
    return plane;
}

// Adds the element and, if it is a group, everything in it.
static void addWithMembers(const ADocument& doc, ElementId id, kvo::Set<ElementId>* all) {
    all->insert(id);
    if (const auto* group = doc.getElementAs<ElementGroup>(id))
        for (const auto& [index, member] : group->getMembers())
            addWithMembers(doc, member, all);
}

// Above its level. Null for components on a face, whose height is measured from there.
static Owner<ParameterValue> getHeight(const Element& element) {
    Owner<ParameterValue> height;
    if (!getWorkPlaneId(&element).isValid())
        for (const ElementId id : {INSTANCE_SILL_HEIGHT_PARAM, INSTANCE_ELEVATION_PARAM})
            if (Owner<ParameterValue> value = element.getParameterValue(id); value && value->isDouble())
                height = std::move(value);
    return height;
}

Err GroupUpdate::run() {
    const TemporaryValueSetter2 opened(m_group, &ElementGroup::m_isUpdating, true);
    m_group->preTouch();
    m_way = m_group->getWayFrom(m_source, m_former);
    addWithMembers(*m_doc, m_group->getId(), &m_before);
    if (const Err err = moveInnerGroups())
        return err;
    sortMembers();
    return TwinUpdate::run();
}

// ---- Members ------------------------------------------------------------------------------------------------------

// Originals are copied or replace their twins (`m_originals`), and twins without original are deleted (`m_gone`). But
// what one of the groups has lost neither returns nor disappears from the other. It stays as it is (`m_staying`) or, if
// it is new, is left out (`m_leftOut`). Unchanged members stay, too.
void GroupUpdate::sortMembers() {
    const TwinIds common = listPlaced();
    kvo::Set<ElementId> lost = findLost(common);
    lost.merge(findOwnSlabs(common));
    const auto isLost = [&](ElementId id) { return lost.count(id) != 0; };
    for (const ElementId id : lost)
        m_staying.insert({id, getWorkPlaneId(m_doc->getElement(id))});
    m_staying.erase(ElementId());  // not all have a plane
    for (const auto& [index, id] : m_source.m_members)
        if (const ElementId* twin = kvo::find(m_group->m_members, index); twin && m_unchanged.count(index)) {
            addWithMembers(*m_doc, *twin, &m_staying);
        } else if (!twin) {
            kvo::Set<ElementId> added;
            addWithMembers(*m_doc, id, &added);
            if (std::ranges::any_of(added, isLost))
                m_leftOut.insert(index);
            else
                m_originals.merge(added);
        }
    for (const auto& [index, id] : m_group->m_members)
        if (const auto* plane = m_doc->getElementAs<SketchPlane>(id); m_source.m_members.count(index) || isLost(id))
            continue;
        else if (plane && plane->getSketchId_().isValid())
            m_staying.insert(id);  // made for a sketch on this storey, and deleted with it
        else
            addWithMembers(*m_doc, id, &m_gone);
    m_twins = m_group->findTwinsAround(m_source);
    m_twins[m_source.getId()] = m_group->getId();
    for (const auto& [original, twin] : common) {
        m_twins[original] = twin;
        if (isLost(original))
            m_staying.insert(twin);
        if (m_staying.count(twin))
            m_way.unchanged.insert(original);  // it may still carry others
        else if (!m_doc->getElementAs<ElementGroup>(original))
            m_originals.insert(original);
    }
    // An in-place component moves with its entire content, including copies of walls that belong to an outer group.
    for (const ElementId id : kvo::Set<ElementId>(m_originals))
        if (const auto* family = m_doc->getElementAs<FamilyBase>(id); family && family->isInPlace())
            for (const ElementId part : family->getContents().getIds())
                if (m_twins.count(part))
                    m_originals.insert(part);
}

// The members of both groups that the other one has lost, and everything that is in, on or part of them.
kvo::Set<ElementId> GroupUpdate::findLost(const TwinIds& common) const {
    kvo::Set<ElementId> lost, left;
    const auto sort = [&](const ElementGroup& group, const ElementGroup& other) {
        for (const auto& [index, id] : group.m_members)
            addWithMembers(*m_doc, id, other.m_lost.count(index) ? &lost : &left);
    };
    const auto compare = [&](const ElementGroup* group, const ElementGroup* twin) {
        if (group && twin) {
            sort(*group, *twin);
            sort(*twin, *group);
        }
    };
    compare(&m_source, m_group);
    for (const auto& [original, twin] : common)
        compare(m_doc->getElementAs<ElementGroup>(original), m_doc->getElementAs<ElementGroup>(twin));
    const auto isOnLost = [&](ElementId id) {
        const Element* element = m_doc->getElement(id);
        kvo::Set<ElementId> carriers{findHost(*m_doc, element)};
        element->addDeletionParentsToSets(nullptr, &carriers, nullptr, nullptr);
        for (const ElementId planeId : {id, getWorkPlaneId(element)})
            if (const auto* plane = m_doc->getElementAs<SketchPlane>(planeId))
                carriers.insert(plane->getRefElemId_());
        return std::ranges::any_of(carriers, [&](ElementId carrier) { return lost.count(carrier) != 0; }) &&
               lost.insert(id).second;
    };
    while (!lost.empty() && std::erase_if(left, isOnLost) > 0)
        ;  // a lamp on a cabinet on a lost wall
    return lost;
}

// In older files, slabs stayed on the level of the original if there was none at exactly their height. They don't match
// those of other groups, and only follow them when these change. The result includes their outlines.
kvo::Set<ElementId> GroupUpdate::findOwnSlabs(const TwinIds& common) const {
    const auto getHeightAboveLevel = [this](const Element& slab) {
        const auto* level = m_doc->getElementAs<Level>(getBaseLevelId(slab));
        Outline box;
        return level && slab.getBBox(&box) ? box.getMax().z - level->getElevation() : 0.0;
    };
    Arr<ElementId> slabs;
    for (const auto& [original, twin] : common)
        if (const auto* slab = m_doc->getElementAs<SketchedHost>(original);
            slab && !almostEqual(getHeightAboveLevel(*slab), getHeightAboveLevel(*m_doc->getElement(twin))))
            if (const Element* const* before = kvo::find(m_former, original);
                before && *before && ObjectWriter().write(**before) == ObjectWriter().write(*slab))
                slabs.push_back(original);
    return withCopyChildren(*m_doc, slabs);
}

// All common members, also those of inner groups.
TwinIds GroupUpdate::listPlaced() const {
    TwinIds twins = m_group->findTwins(m_source);
    addTwinsInGroups(*m_doc, &twins);
    return twins;
}

// Inner groups are where the originals are in theirs. Their members are then updated like all others, because they may
// be in or on members of this group.
Err GroupUpdate::moveInnerGroups() {
    for (const auto& [original, id] : m_group->findTwins(m_source)) {
        const auto* inner = m_doc->getElementAs<ElementGroup>(original);
        auto* twin = m_doc->getElementAs<ElementGroup>(id);
        if (!inner || !twin || m_unchanged.count(m_source.getMemberIndex(original)))
            continue;
        const ElementId* level = kvo::find(m_way.partners, inner->m_levelId);
        const Trf place = m_group->m_place * m_source.m_place.invert() * inner->m_place;  // without heights of levels
        const Trf way = twin->getPlaceOn(level ? *level : inner->m_levelId, place) * twin->getPlace().invert();
        // If it stays, its signs must follow their wall, which may get thicker.
        if (const Err err = way.isIdentity() ? Err_Success : twin->transformGroup(way, nullptr))
            return err;
    }
    return Err_Success;
}

Err GroupUpdate::takeOver() {
    m_group->preTouch();
    m_group->m_lost.insert(m_leftOut.begin(), m_leftOut.end());
    for (const auto& [index, id] : m_source.m_members)
        if (!m_leftOut.count(index))
            m_group->m_members[index] = m_twins[id];
    for (const auto& [index, id] : m_source.m_members)
        if (m_source.m_drawn.count(index) && !m_leftOut.count(index))
            m_group->m_drawn.insert(index);
        else
            m_group->m_drawn.erase(index);
    m_doc->deleteElementsAndChildren(m_gone);
    m_doc->getRegenDependencyIndex().markFollowersChanged(m_group->getId());
    settleNewMembers();
    Arr<ElementGroup*> groups{m_group};
    for (int i = 0; i < groups.size(); ++i) {
        groups[i]->preTouch();  // otherwise its members couldn't change
        for (const ElementId id : groups[i]->getMoved())
            if (auto* inner = m_doc->getElementAs<ElementGroup>(id); m_staying.count(id))
                continue;
            else if (inner)
                groups.push_back(inner);
            else
                m_moving.insert(id);
        if (!m_before.count(groups[i]->getId()))  // new groups still have the place of their originals
            groups[i]->moveToStorey(m_way);
    }
    for (const auto& [original, twin] : m_group->findTwinsAround(m_source))
        m_staying.insert(twin);
    for (const auto& [twin, rise] : m_way.rises)
        LevelTie::changeLevel(m_doc->getElement(twin), ElementId());
    return Err_Success;
}

// Sets the options and phases of new members. They are in this group's design option, are not built before it, and are
// demolished with it if the originals are demolished with theirs. In the main model, a single window may be in an
// option.
void GroupUpdate::settleNewMembers() {
    for (Element* member : getMembersInBuilding(*m_group)) {
        if (m_before.count(member->getId()))
            continue;
        if (m_group->getDesignOptionId().isValid() || member->getDesignOptionId() == m_source.getDesignOptionId())
            member->setDesignOptionId(m_group->getDesignOptionId());
        // Nested groups set the phases of all their members, which may differ.
        const ElementId created = m_group->getCreatedPhaseId(), demolished = m_group->getDemolishedPhaseId();
        if (created.isValid() && member->getCreatedPhaseId() != created &&
            (member->getCreatedPhaseId() == m_source.getCreatedPhaseId() ||
             getPresence(*m_group, member->getCreatedPhaseId()) == Presence::NotYetBuilt))
            member->setPhaseCreated_(created);
        if (member->getDemolishedPhaseId() == m_source.getDemolishedPhaseId() &&
            member->getDemolishedPhaseId() != demolished)
            member->setPhaseDemolished_(demolished);
    }
}

// ---- Hosts --------------------------------------------------------------------------------------------------------

// Windows in walls outside the group may have risen with them. Roofs and pipes find their levels by themselves. If they
// and their originals are at different heights above these, they keep their distance from the original. Openings rise
// with their wall.
void GroupUpdate::noteSettings() {
    const auto getBefore = [this](ElementId id) -> const Element& {
        const Element* const* before = kvo::find(m_former, id);
        return before && *before ? **before : *m_doc->getElement(id);
    };
    for (const auto& [original, twin] : listPlaced()) {
        if (m_staying.count(twin))
            continue;
        if (m_hosts.count(twin))
            if (const Owner<ParameterValue> height = getHeight(getBefore(original)), own = getHeight(getBefore(twin));
                height && own && !almostEqual(height->asDouble(), own->asDouble()))
                m_rises[twin] = own->asDouble() - height->asDouble();
        const LevelTie *tie = LevelTie::find(&getBefore(original)), *own = LevelTie::find(m_doc->getElement(twin));
        if (tie && own && !almostEqual(tie->getHeightAboveLevel(), own->getHeightAboveLevel()) &&
            !m_doc->getElementAs<OpeningBase>(twin))
            m_way.rises[twin] = getRise(*m_doc, tie->getLevelId(), own->getLevelId()) + own->getHeightAboveLevel() -
                                tie->getHeightAboveLevel();
    }
}

// If the host isn't a member, as with a shelf on a wall, each group uses the one at its position.
Err GroupUpdate::findCarriers(bool isRegenerated, bool* waits, TwinIds* hostless) {
    const TemporaryValueSetter2 opened(m_group, &ElementGroup::m_isUpdating, true);
    if (isRegenerated)
        m_hosts.clear();  // they may have changed
    if (const Err err = TwinUpdate::findCarriers(isRegenerated, waits, hostless))
        return err;
    for (const auto& [twin, rise] : std::exchange(m_rises, {}))
        if (const Err err = transformTwins(m_doc, {twin}, Trf::translation({0.0, 0.0, rise})))
            return err;
    // Another group may be updated later, and its wall may get thicker.
    const TwinIds twins = listCarried();
    TwinIds hosts, faces;
    findOwnCarriers(*m_doc, twins, {}, &hosts, &faces);
    std::erase_if(faces, [this](const auto& face) {
        const ElementId around = m_doc->getElementAs<SketchPlane>(face.second)->getRefElem_()->getGroupId();
        return !around.isValid() || around == m_doc->getElement(face.first)->getGroupId();
    });
    if (!faces.empty() && !isRegenerated)
        *waits = true;
    else if (const Err err = returnToFaces(m_doc, twins, m_way.trf, faces))
        return err;
    return Err_Success;
}

// Their groups note that they have lost them.
static void leaveOut(ADocument* doc, const TwinIds& hostless) {
    kvo::Set<ElementId> originals, twins;
    for (const auto& [twin, original] : hostless) {
        originals.insert(original);
        twins.insert(twin);
    }
    doc->deleteElementsAndChildren(twins);
    doc->postFailure(Owner<FailureMessage>(new FailureMessage(kLeftOut, originals)));
}

Err updateGroups(const Arr<ElementGroup*>& groups, const ElementGroup& source, const GroupChanges& changes) {
    std::deque<GroupUpdate> updates;
    for (ElementGroup* group : groups)
        if (const Err err = updates.emplace_back(group, source, changes).run())
            return err;
    // Only now, because members may be hosted by another one of these groups.
    TwinIds hostless;
    bool waits = false;
    const auto findCarriers = [&](bool isRegenerated) {
        for (GroupUpdate& update : updates)
            if (const Err err = update.findCarriers(isRegenerated, &waits, changes.areGroupsNew ? nullptr : &hostless))
                return err;
        return Err_Success;
    };
    if (const Err err = findCarriers(false); err != Err_Success || source.isInAFamily())
        return err;
    if (waits) {
        source.getDocument()->regenerate(RegenerateOptions("updateGroups"));
        if (const Err err = findCarriers(true))
            return err;
    }
    if (!hostless.empty())
        leaveOut(source.getDocument(), hostless);
    return Err_Success;
}

// ---- Modifications --------------------------------------------------------------------------------------------------

namespace {

// Belongs to the document, so that a modification can be finished after saving and reopening it. Copies of an open
// group aren't open. Families that are read or copied have no open groups, because these couldn't be updated when the
// family is regenerated.
class OpenGroups : public AppInfo {
    A_CLASS(OpenGroups)
public:
    using Elements = kvo::Map<ElementId, Owner<Element>>;
    static constexpr int kInfoType = 1018;
    OpenGroups() = default;
    explicit OpenGroups(ADocument* doc) : AppInfo(doc), m_isChecked(true) {}
    int getInfoType() const override { return kInfoType; }

    static const SharedConst<Elements>* find(const ElementGroup& group) {
        auto* groups = asKindOf<OpenGroups>(AppInfo::getAppInfoFW(group.getDocument(), kInfoType));
        if (groups && !std::exchange(groups->m_isChecked, true))
            groups->closeInFamilies();
        return groups ? kvo::find(groups->m_former, group.getId()) : nullptr;
    }
    // `former` is null when the group is closed.
    static void set(const ElementGroup& group, const SharedConst<Elements>& former) {
        auto* groups = AppInfo::getOrCreate<OpenGroups>(group.getDocument(), kInfoType);
        groups->preTouchAppInfo();
        if (former)
            groups->m_former[group.getId()] = former;
        else
            groups->m_former.erase(group.getId());
    }

private:
    void closeInFamilies() {
        std::erase_if(m_former, [this](const auto& open) {
            const Element* group = getADocument()->getElement(open.first);
            return !group || group->isInAFamily();
        });
    }

    kvo::Map<ElementId, SharedConst<Elements>> m_former;  // by group, everything that may change with it
    bool m_isChecked = false;                             // not stored
};
A_CLASS_DEF(OpenGroups, AppInfo, A_CREATE)
A_FIELDS(OpenGroups, 1, A_F(m_former))

}  // namespace

bool ElementGroup::isOpen() const { return OpenGroups::find(*this) != nullptr; }

constexpr FailureDefinitionId kOtherIsOpen{"10728CD0-8BFF-4340-976F-67734894D9B9"};
static const RegisterFailureDefinition kOtherIsOpenDefinition =
    defineFailure(kOtherIsOpen, FailureSeverity::Error, ResourceId("String_Gathra_OtherIsOpen"));

bool ElementGroup::hasOnlyLostMembersSince(const ElementGroup& before) const {
    return m_members.size() < before.m_members.size() && m_levelId == before.m_levelId &&
           m_place.isEqual(before.m_place) && std::ranges::all_of(m_members, [&](const auto& member) {
               return before.m_members.count(member.first) != 0;
           });
}

// All groups of the same type, including this one.
Arr<ElementGroup*> ElementGroup::findGroupsOfType() const {
    Arr<ElementGroup*> groups;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (it.getElement()->getTypeId() == getTypeId())
            groups.push_back(static_cast<ElementGroup*>(it.getElement()));
    return groups;
}

Arr<ElementGroup*> ElementGroup::withOuterGroups() {
    Arr<ElementGroup*> groups;
    for (ElementGroup* group = this; group; group = getDocument()->getElementAs<ElementGroup>(group->getGroupId()))
        groups.push_back(group);
    return groups;
}

// Two groups of a type can't be open at the same time, because each would undo what was changed in the other.
static bool isOtherOpen(const ElementGroup& group) {
    for (const ElementGroup* other : group.findGroupsOfType())
        if (other->isBeingModified()) {
            group.getDocument()->postError(Owner<FailureMessage>(new FailureMessage(kOtherIsOpen, {other->getId()})));
            return true;
        }
    return false;
}

Err ElementGroup::beginModification() {
    if (isBeingModified() || isOtherOpen(*this))
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());
    const ADocument& doc = *getDocument();
    kvo::Set<ElementId> all, ofType;
    for (ElementGroup* group : withOuterGroups()) {
        group->noteLevels();
        addWithMembers(doc, group->getId(), &all);
        for (const ElementGroup* other : group->findGroupsOfType())
            addWithMembers(doc, other->getId(), &ofType);
    }
    for (const ElementId id : ofType)  // windows in walls outside may have risen with them
        if (const Element* host = doc.getElement(findHost(doc, doc.getElement(id)));
            host && !ofType.count(host->getId()))
            all.insert(id);
    auto* former = new OpenGroups::Elements;
    const SharedConst<OpenGroups::Elements> kept(former);
    for (const ElementId id : all)
        (*former)[id] = copyObject(doc.getElement(id));
    preTouch();
    OpenGroups::set(*this, kept);
    return Err_Success;
}

void ElementGroup::fieldsReplaced_() {
    m_isUpdating = false;
    std::erase_if(m_drawn, [this](int index) { return m_members.count(index) == 0; });  // happens in a damaged file
    Element::fieldsReplaced_();
}

// Elements that depend on a changed member are members, too.
static void settleMembers(ADocument* doc) {
    const RegenerateOptions options("ElementGroup::finishModification");
    doc->regenerate(options);
    doc->getAfterExecutionQueue().run();  // creates supports for a longer handrail, and moves signs to new faces
    doc->regenerate(options);
}

// Walls of an outer group may end at those of this one and follow them. Then the other outer groups are updated, too,
// but only after everything in this one has found its place.
Err ElementGroup::finishModification() {
    if (!isOpen())
        return Err_Failure;
    ADocument* doc = getDocument();
    const EarlierCalls::Whole call(doc);  // members follow each other before the other groups do
    preTouch();
    FormerMembers former(doc);
    for (const auto& [id, element] : **OpenGroups::find(*this))
        former.insert(id, copyObject(element));
    OpenGroups::set(*this, nullptr);
    if (!hasChanged(former))
        return Err_Success;
    kvo::Set<ElementId> types;
    for (ElementGroup* group : findGroupsOfType())
        for (const ElementGroup* each : group->withOuterGroups())
            types.insert(each->getTypeId());
    for (const ElementId type : types)
        doc->getElementAs<GroupType>(type)->noteModification();
    const Arr<ElementGroup*> around = withOuterGroups();
    for (const bool areInSameOuter : {true, false})
        for (ElementGroup* group : around) {
            if (group->isBeingModified() || !former.find(group->getId()))
                break;
            if (areInSameOuter && !getFamilyId().isValid())
                settleMembers(doc);
            else if (group != this)
                doc->regenerate(RegenerateOptions("ElementGroup::finishModification"));
            Arr<ElementGroup*> others;
            for (ElementGroup* other : group->findGroupsOfType())
                if (other != group && other->withOuterGroups().contains(around[around.size() - 1]) == areInSameOuter)
                    others.push_back(other);
            if (group == this || group->hasChanged(former))
                if (const Err err = group->repeatIn(others, &former))
                    return err;
        }
    return Err_Success;
}

const ElementGroup& ElementGroup::getBefore(const FormerMembers& former) const {
    return static_cast<const ElementGroup&>(*former.find(getId()));
}

bool ElementGroup::hasChanged(const FormerMembers& former) const {
    return getBefore(former).m_members != m_members || findUnchanged(former).size() != m_members.size();
}

// Members whose twins needn't be updated. There are none if any changed member may also affect others, as their host or
// by being built into them.
kvo::Set<int> ElementGroup::findUnchanged(const FormerMembers& former) const {
    kvo::Set<int> unchanged;
    const kvo::Set<ElementId> moved = getMoved();
    for (const auto& [index, id] : m_members) {
        const Element* element = getDocument()->getElement(id);
        if (getBefore(former).m_members.count(index) &&
            ObjectWriter().write(*former.find(id)) == ObjectWriter().write(*element)) {
            unchanged.insert(index);
            continue;
        }
        kvo::Set<ElementId> parents;
        element->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        if (!moved.count(id) || !asKindOf<const Instance>(element) ||
            std::ranges::any_of(parents, [&](ElementId id) { return getMemberIndex(id) >= 0; }))
            return {};
    }
    return unchanged;
}

Err ElementGroup::repeatIn(const Arr<ElementGroup*>& groups, const FormerMembers* modification) {
    ADocument* doc = getDocument();
    GroupChanges changes;
    changes.former = CommitRounds::getFormerElements(*doc);
    if (modification)
        for (const ElementId id : modification->getIds())
            changes.former[id] = modification->find(id);
    kvo::Set<ElementId> known;
    Arr<ElementId> added;
    for (const auto& [index, id] : m_members)
        if (modification && !getBefore(*modification).m_members.count(index))
            added.push_back(id);
        else
            known.insert(id);
    if (!added.empty()) {  // they may complete a row with known members
        kvo::Set<ElementId> all = known;
        all.insert(added.begin(), added.end());
        DLLAccess_Replico::getInstance().addArraysOf(doc, &all);
        for (const ElementId id : all)
            if (!known.count(id) && !added.contains(id))
                added.push_back(id);
    }
    addWithDependents(withInserts(*doc, added), known);
    if (modification)
        changes.unchanged = findUnchanged(*modification);
    for (ElementGroup* other : groups)  // what they have created themselves is replaced with twins of this group's
        other->addWithDependents({}, withMembersOfGroups(doc, {other->getId()}));
    return updateGroups(groups, *this, changes);
}

bool ElementGroup::followsFirst() const {
    const auto isHeldFromOutside = [this](const auto& member) {
        return std::ranges::any_of(ElemDepFunctions::getChildren(getDocument(), member.second), [this](ElementId id) {
            const auto* dimension = getDocument()->getElementAs<Dimension>(id);
            return dimension && dimension->isConstraint() && getMemberIndex(id) < 0;
        });
    };
    return findGroupsOfType()[0] != this && std::ranges::none_of(m_members, isHeldFromOutside);
}

Err ElementGroup::passOnMoves(bool* hasMoved) {
    const Arr<ElementGroup*> groups = findGroupsOfType();
    const FormerElements former = CommitRounds::getFormerElements(*getDocument());
    if (isBeingModified() || groups[0] != this ||
        std::ranges::none_of(m_members, [&](const auto& member) { return former.count(member.second) != 0; }))
        return Err_Success;
    Arr<ElementGroup*> following;
    std::ranges::copy_if(groups, std::back_inserter(following), &ElementGroup::followsFirst);
    if (hasMoved)
        *hasMoved = true;
    return repeatIn(following, nullptr);
}

static Err passOnMovesOf(ElementGroup* group) { return group->passOnMoves(); }

// Other groups can't be changed during a regeneration.
Err ElementGroup::finishOrGetParents(Arr<Atom>* parents) {
    if (getFamilyId().isValid() && parents)
        for (const auto& [index, id] : m_members)
            parents->push_back(Atom(AtomType::Finish, id));
    else if (getFamilyId().isValid())
        callLater<passOnMovesOf>(*this);
    return Element::finishOrGetParents(parents);
}

kvo::Map<ElementId, ElementId> ElementGroup::findTwins(const ElementGroup& source) const {
    kvo::Map<ElementId, ElementId> twins;
    for (const auto& [index, id] : source.m_members)
        if (const ElementId* twin = kvo::find(m_members, index))
            twins[id] = *twin;
    return twins;
}

std::pair<const ElementGroup*, const ElementGroup*> ElementGroup::findTwinsOutside(const ElementGroup& source) const {
    const auto *outer = getDocument()->getElementAs<ElementGroup>(getGroupId()),
               *other = getDocument()->getElementAs<ElementGroup>(source.getGroupId());
    if (!outer || !other || outer == other || outer->getTypeId() != other->getTypeId() ||
        outer->getMemberIndex(getId()) != other->getMemberIndex(source.getId()))
        return {};
    return {outer, other};
}

// The hosts of members in the outer groups of both. Sketches find their own planes.
kvo::Map<ElementId, ElementId> ElementGroup::findTwinsAround(const ElementGroup& source) const {
    const auto [outer, other] = findTwinsOutside(source);
    if (!outer)
        return {};
    kvo::Map<ElementId, ElementId> twins = outer->findTwins(*other);
    twins.merge(outer->findTwinsAround(*other));
    std::erase_if(twins, [this](const auto& pair) { return getDocument()->getElementAs<SketchPlane>(pair.first); });
    return twins;
}
