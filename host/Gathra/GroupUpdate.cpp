#include "Gathra/GroupUpdate.h"

#include "Gathra/ElementGroup.h"
#include "Gathra/GroupMembers.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/Wholes.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

GroupUpdate::GroupUpdate(const ElementGroup& group, const ElementGroup& source, const FormerElements& former,
                         const kvo::Set<int>& unchanged)
    : TwinUpdate(group.getDocument(), former),
      m_groupId(group.getId()),
      m_sourceId(source.getId()),
      m_unchanged(unchanged) {}

ElementGroup* GroupUpdate::getGroup() const { return m_doc->getElementAs<ElementGroup>(m_groupId); }
const ElementGroup& GroupUpdate::getSource() const { return *m_doc->getElementAs<ElementGroup>(m_sourceId); }
TwinIds GroupUpdate::listPlaced() const { return getGroup()->findTwins(getSource()); }

const ElementGroup* GroupUpdate::findFormerGroup(ElementId id) const {
    const Element* const* group = kvo::find(m_former, id);
    return group ? asKindOf<const ElementGroup>(*group) : nullptr;
}

namespace {

// Inserts that were added to a twin of a wall aren't copied, but must rise with it.
class OtherInserts {
public:
    OtherInserts(ADocument* doc, ElementId groupId)
        : m_doc(doc), m_groupId(groupId), m_walls(findWalls(withMembersOfGroups(doc, {groupId}))) {}
    void rise() const {
        const kvo::Set<ElementId> members = withMembersOfGroups(m_doc, {m_groupId});
        for (const auto& [id, before] : m_walls)
            if (auto* wall = m_doc->getElementAs<VWall>(id); wall && wall->getBaseLevelId() == before.levelId)
                if (const double rise = getHeight(*wall) - before.height; std::fabs(rise) > kVecTolerance)
                    wall->raiseInserts(rise, members);
    }

private:
    struct Place {
        ElementId levelId;
        double height;  // above the level
    };
    static double getHeight(const VWall& wall) {
        double height = 0.0;
        wall.getHeightAboveLevel(&height);
        return height;
    }
    kvo::Map<ElementId, Place> findWalls(const kvo::Set<ElementId>& members) const {
        kvo::Map<ElementId, Place> walls;
        for (const ElementId id : members)
            if (const auto* wall = m_doc->getElementAs<VWall>(id))
                walls[id] = {wall->getBaseLevelId(), getHeight(*wall)};
        return walls;
    }

    ADocument* m_doc;
    ElementId m_groupId;
    kvo::Map<ElementId, Place> m_walls;
};

void addWithMembers(const ADocument& doc, ElementId id, kvo::Set<ElementId>* all) {
    all->insert(id);
    if (const auto* group = doc.getElementAs<ElementGroup>(id))
        for (const auto& [index, member] : group->getMembers())
            addWithMembers(doc, member, all);
}

// Elements on such a plane are not recreated, and would be moved twice if the plane were replaced.
bool isPlaneOfInnerGroups(const ElementGroup& group, ElementId id) {
    const ADocument* doc = group.getDocument();
    const Arr<ElementId> users =
        doc->getElementAs<SketchPlane>(id) ? ElemDepFunctions::getChildren(doc, id) : Arr<ElementId>();
    return !users.empty() && std::ranges::none_of(users, [&](ElementId user) {
        return group.getGroupHelper()->getMemberIndex(user) >= 0;
    });
}

}  // namespace

Err GroupUpdate::run() {
    ElementGroup* group = getGroup();
    const ElementGroup& source = getSource();
    const Opened opened(&group->m_isUpdating);
    group->preTouch();
    const OtherInserts others(m_doc, m_groupId);
    followLevels();
    LevelPartners levels = findLevels();  // first, because the members that tell may be deleted
    findLostMembers();
    findMembersWithoutOriginal();
    const Trf toHere = group->m_trf * source.m_trf.invert();
    group->getGroupHelper()->insertMemberIds(&m_before);
    if (const Err err = moveInnerGroups())
        return err;
    listOriginals();
    for (const int index : m_unchanged) {
        if (const ElementId* id = kvo::find(group->m_members, index))
            m_staying.insert(*id);
        if (const ElementId* id = kvo::find(source.m_members, index))
            m_way.unchanged.insert(*id);  // twins are still hosted by those of the source
    }
    m_way.trf = getTransform(levels);
    m_way.rise = toHere.getOrigin().z;
    m_way.partners = levels;
    m_way.aboveLevels = group->m_aboveLevels - source.m_aboveLevels;
    if (const Err err = TwinUpdate::run())
        return err;
    others.rise();
    return Err_Success;
}

// ---- Members ------------------------------------------------------------------------------------------------------

// What one of the groups has lost neither returns nor disappears from the other. What is in or on it no longer follows:
// it stays as it is or, if it is new, is left out.
void GroupUpdate::findLostMembers() {
    const ElementGroup *group = getGroup(), &source = getSource();
    std::erase_if(m_unchanged, [group](int index) { return !group->m_members.count(index); });
    kvo::Set<int> staying = group->withDependents(source.m_lost);
    for (const int sign : group->findSignsOn(staying))
        if (source.m_members.count(sign))
            staying.insert(sign);
    kvo::Set<int> lostHere = source.withDependents(group->m_lost);
    lostHere.merge(source.findSignsOn(lostHere));
    for (const int index : lostHere)
        (group->m_members.count(index) ? staying : m_leftOut).insert(index);
    const auto isStaying = [&](ElementId id) { return staying.count(group->getGroupHelper()->getMemberIndex(id)); };
    m_unchanged.insert(staying.begin(), staying.end());
    for (const auto& [index, id] : group->m_members)
        if (!staying.empty() && m_doc->getElementAs<SketchPlane>(id) &&
            std::ranges::any_of(ElemDepFunctions::getChildren(m_doc, id), isStaying))
            m_unchanged.insert(index);
}

// Deleting a group normally keeps its members. Those of a twin are deleted with it, unless the members of the original
// group still exist without it. `kept` gets these members and their twins.
void GroupUpdate::addWithRemovedMembers(ElementId id, const ElementId* original, TwinIds* kept) {
    m_gone.push_back(id);
    const auto* group = m_doc->getElementAs<ElementGroup>(id);
    const ElementGroup* former = group && original ? findFormerGroup(*original) : nullptr;
    if (!former)
        return;
    for (const auto& [index, member] : group->getMembers())
        if (const ElementId* its = kvo::find(former->getMembers(), index); !its)
            continue;
        else if (m_doc->getElement(*original) || !m_doc->getElement(*its))
            addWithRemovedMembers(member, its, kept);
        else
            (*kept)[*its] = member;
}

void GroupUpdate::findMembersWithoutOriginal() {
    ElementGroup* group = getGroup();
    const ElementGroup& source = getSource();
    const ElementGroup* former = findFormerGroup(m_sourceId);
    TwinIds kept;
    for (const auto& [index, id] : group->m_members) {
        const auto* plane = m_doc->getElementAs<SketchPlane>(id);
        if (!source.m_members.count(index) && !m_unchanged.count(index) &&
            !(plane && plane->getSketchId_().isValid()))  // deleted with its sketch
            addWithRemovedMembers(id, former ? kvo::find(former->m_members, index) : nullptr, &kept);
    }
    for (const auto& [original, id] : kept)
        if (const int index = source.getGroupHelper()->getMemberIndex(original); index >= 0) {
            group->m_members[index] = id;
            m_doc->getElement(id)->setGroupId(m_groupId);
        }
}

// Nested groups manage their own members; this group only repeats how the originals were moved. In families, they may
// already match a later state than the former one.
Err GroupUpdate::moveInnerGroups() {
    const ElementGroup *group = getGroup(), &source = getSource();
    const ElementGroup* formerSource = group->getFamilyId().isValid() ? nullptr : findFormerGroup(m_sourceId);
    for (const auto& [original, id] : listPlaced()) {
        const auto* inner = m_doc->getElementAs<ElementGroup>(original);
        auto* twin = m_doc->getElementAs<ElementGroup>(id);
        if (!inner || !twin)
            continue;
        const ElementGroup* before = formerSource ? findFormerGroup(original) : nullptr;
        const Trf place = before ? group->m_trf * formerSource->m_trf.invert() * before->m_trf : twin->m_trf;
        const Trf way = group->m_trf * source.m_trf.invert() * inner->m_trf * place.invert();
        // If it stays, its signs must follow their wall, which may get thicker.
        if (const Err err = way.isIdentity() ? Err_Success : twin->transformGroup(way, nullptr))
            return err;
    }
    return Err_Success;
}

// New nested groups are copied with their members, which may be hosted by members of this group.
void GroupUpdate::listOriginals() {
    const ElementGroup *group = getGroup(), &source = getSource();
    m_twins = group->findTwinsAround(source);
    m_twins[m_sourceId] = m_groupId;
    for (const auto& [index, id] : source.m_members) {
        if (m_leftOut.count(index))
            continue;
        if (const ElementId* twin = kvo::find(group->m_members, index))
            m_twins[id] = *twin;
        if (!group->m_members.count(index))
            addWithMembers(*m_doc, id, &m_originals);
        else if (!m_doc->getElementAs<ElementGroup>(id) && !m_unchanged.count(index) &&
                 !isPlaneOfInnerGroups(source, id))
            m_originals.insert(id);
    }
    // An in-place component moves with its entire content, including copies of walls that belong to an outer group.
    for (const ElementId id : kvo::Set<ElementId>(m_originals))
        if (const auto* family = m_doc->getElementAs<FamilyBase>(id); family && family->isInPlace())
            for (const ElementId part : family->getContents().getIds())
                if (m_twins.count(part))
                    m_originals.insert(part);
}

Err GroupUpdate::takeOver() {
    ElementGroup* group = getGroup();
    const ElementGroup& source = getSource();
    group->preTouch();
    for (const auto& [index, id] : source.m_members)
        if (!m_leftOut.count(index))
            group->m_members[index] = m_twins[id];
    for (const auto& [index, id] : source.m_members)
        if (source.m_drawn.count(index) && !m_leftOut.count(index))
            group->m_drawn.insert(index);
        else
            group->m_drawn.erase(index);
    m_doc->deleteElementsAndChildren(m_gone);
    m_doc->getRegenDependencyIndex().markFollowersChanged(m_groupId);
    settleNewMembers();
    for (const auto& [original, twin] : m_twins)  // new pipes would find their levels only later
        if (const ElementId level = LevelTie::getLevelId(m_doc->getElement(original));
            m_way.partners.count(level) && !LevelTie::getLevelId(m_doc->getElement(twin)).isValid())
            LevelTie::changeLevel(m_doc->getElement(twin), level);
    const kvo::Set<ElementId> wanted = group->getMoved();
    for (const auto& [index, id] : group->m_members)
        if (wanted.count(id) && !m_unchanged.count(index) &&
            !(m_doc->getElementAs<ElementGroup>(id) && m_before.count(id)))
            m_moving.insert(id);
    for (const auto& [original, twin] : group->findTwinsAround(source))
        m_inPlace.insert(twin);
    // The walls of inner groups are in place already. Otherwise a rotated or mirrored wall would leave its corner.
    for (const ElementId id : withMembersOfGroups(m_doc, m_before))
        if (!m_before.count(id) && m_doc->getElementAs<VWall>(id))
            m_inPlace.insert(id);
    return Err_Success;
}

// Sets the options and phases of new members. They are in this group's design option, are not built before it, and are
// demolished with it if the originals are demolished with theirs. In the main model, a single window may be in an
// option.
void GroupUpdate::settleNewMembers() {
    const ElementGroup *group = getGroup(), &source = getSource();
    for (Element* member : getMembersInBuilding(*group)) {
        if (m_before.count(member->getId()))
            continue;
        if (group->getDesignOptionId().isValid() || member->getDesignOptionId() == source.getDesignOptionId())
            member->setDesignOptionId(group->getDesignOptionId());
        // Nested groups set the phases of all their members, which may differ.
        const ElementId created = group->getCreatedPhaseId(), demolished = group->getDemolishedPhaseId();
        if (created.isValid() && member->getCreatedPhaseId() != created &&
            (member->getCreatedPhaseId() == source.getCreatedPhaseId() ||
             getPresence(*group, member->getCreatedPhaseId()) == Presence::NotYetBuilt))
            member->setPhaseCreated_(created);
        if (member->getDemolishedPhaseId() == source.getDemolishedPhaseId() &&
            member->getDemolishedPhaseId() != demolished)
            member->setPhaseDemolished_(demolished);
    }
}

// ---- Levels -------------------------------------------------------------------------------------------------------

// The height of a tilted group, such as a sign rotated on its wall, isn't measured from a level. If levels have risen
// since its members matched the originals, the transform between the groups has also changed. In families, members may
// already match a later state than the former one, and levels stay in place.
void GroupUpdate::followLevels() {
    ElementGroup* group = getGroup();
    const Trf way = group->m_trf * getSource().m_trf.invert();
    if (group->getFamilyId().isValid() || vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return;
    for (const auto& [id, twinId] : listPlaced()) {
        const Element* const* before = kvo::find(m_former, id);
        const auto* original = asKindOf<const Instance>(before ? *before : m_doc->getElement(id));
        const auto* twin = m_doc->getElementAs<Instance>(twinId);
        if (!original || !twin)
            continue;
        group->m_trf =
            Trf::translation(twin->getTrf().getOrigin() - way.mapPoint(original->getTrf().getOrigin())) * group->m_trf;
        return;
    }
}

// The matching levels of both groups. Old and pasted groups only know those of their members, which may all have been
// replaced since they matched.
LevelPartners GroupUpdate::findLevels() const {
    const ElementGroup *group = getGroup(), &source = getSource(), *former = findFormerGroup(m_sourceId);
    LevelPartners levels;
    for (const auto& [original, level] : source.m_levels)
        if (const int* own = kvo::find(group->m_levels, original);
            own && m_doc->getElementAs<Level>(ElementId(*own)) && m_doc->getElementAs<Level>(ElementId(level)))
            levels[ElementId(level)] = ElementId(*own);
    if (!levels.empty())
        return levels;
    TwinIds twins = group->findTwins(former ? *former : source);
    twins.merge(listPlaced());
    levels = findLevelPartners(*m_doc, twins, m_former);
    const ElementId level = (former ? *former : source).getLevelId(), ownLevel = group->getLevelId();
    if (levels.empty() && level.isValid() && ownLevel.isValid())
        levels[level] = ownLevel;
    return levels;
}

// Level heights may have changed since.
Trf GroupUpdate::getTransform(const LevelPartners& levels) const {
    const ElementGroup *group = getGroup(), &source = getSource(), *former = findFormerGroup(m_sourceId);
    Trf way = group->m_trf * source.m_trf.invert();
    if (levels.empty() || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return way;
    const ElementId level = (former ? *former : source).getLevelId();
    const ElementId* own = kvo::find(levels, level);
    XYZ origin = way.getOrigin();
    origin.z =
        (own ? getRise(*m_doc, level, *own) : getRise(*m_doc, levels)) + group->m_aboveLevels - source.m_aboveLevels;
    way.setOrigin(origin);
    return way;
}

// ---- Hosts --------------------------------------------------------------------------------------------------------

// The faces of updated members that are hosted by another group of the type, such as a socket on the next room's wall.
// That group may be updated later, and its wall may get thicker.
TwinIds GroupUpdate::findFacesInOtherGroups(const TwinIds& twins, const TwinIds& originals) const {
    const ElementId typeId = getGroup()->getTypeId();
    TwinIds faces = findOwnFaces(*m_doc, twins, {});
    std::erase_if(faces, [&](const auto& face) {
        const Element* host = m_doc->getElementAs<SketchPlane>(face.second)->getRefElem_();
        const auto* group = host ? m_doc->getElementAs<ElementGroup>(host->getGroupId()) : nullptr;
        return !originals.count(face.first) || !group || group->getTypeId() != typeId;
    });
    return faces;
}

// Finds the host of each member. If the host isn't a member, as with a shelf on a wall, each group uses the one at its
// position. Members of inner groups may be hosted by those of outer groups.
Err GroupUpdate::findCarriers(bool isRegenerated, bool* waits) {
    ElementGroup* group = getGroup();
    const Opened opened(&group->m_isUpdating);
    const TwinIds twins = listPlaced();
    m_way.trf = getTransform(findLevels());
    if (isRegenerated)
        m_hosts.clear();  // they may have changed
    TwinIds originals;
    for (const auto& [original, twin] : twins) {
        if (m_staying.count(twin))
            continue;
        originals[twin] = original;
        const auto *inner = m_doc->getElementAs<ElementGroup>(twin),
                   *source = m_doc->getElementAs<ElementGroup>(original);
        if (!inner || !source)
            continue;
        if (const Err err = GroupUpdate(*inner, *source, m_former).findCarriers(isRegenerated, waits))
            return err;
    }
    if (const Err err = TwinUpdate::findCarriers(isRegenerated, waits))
        return err;
    const TwinIds faces = findFacesInOtherGroups(twins, originals);
    if (!faces.empty() && !isRegenerated)
        *waits = true;
    else if (const Err err = returnToFaces(m_doc, twins, m_way.trf, faces))
        return err;
    for (const auto& [twin, original] : originals) {
        const double* rise = m_hosts.count(twin) ? kvo::find(m_rises, twin) : nullptr;
        double height = 0.0;
        const ElementId param = rise ? findHeightParam(*m_doc->getElement(original), &height) : ElementId();
        if (!param.isValid())
            continue;
        const DoubleParameterValue own(height + *rise);
        m_doc->getElement(twin)->setParameterValue(param, &own);
    }
    return Err_Success;
}

Err GroupUpdate::findAllCarriers(const std::vector<std::unique_ptr<GroupUpdate>>& updates) {
    for (const bool isRegenerated : {false, true}) {
        bool waits = false;
        for (const auto& update : updates)
            if (const Err err = update->findCarriers(isRegenerated, &waits))
                return err;
        if (!waits || updates[0]->getGroup()->getFamilyId().isValid())
            break;
        updates[0]->m_doc->regenerate(RegenerateOptions("GroupUpdate::findAllCarriers"));
    }
    return Err_Success;
}

Err GroupUpdate::findCarrier(Instance* twin, const TwinIds& originals, bool isRegenerated, bool* waits) {
    const ElementGroup& source = getSource();
    const Element& original = *m_doc->getElement(originals.at(twin->getId()));
    const Trf way = m_way.trf * source.getMissedWay(original);
    bool isLost = false;
    if (const Err err = findCarrierOfTwin(twin, originals, m_hosts, way, isRegenerated, waits, &isLost))
        return err;
    if (isLost)
        getGroup()->setMissedWay(*twin, way * findPlace(original) * findPlace(*twin).invert());
    else if (!isRegenerated && !m_hosts.count(twin->getId()))
        getGroup()->setMissedWay(*twin, Trf());
    return Err_Success;
}
