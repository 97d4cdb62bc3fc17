// What files contain of groups, and how older and damaged ones are brought up to date.
#include "Gathra/ElementGroup.h"
#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Ostrel/TemporaryValueSetter.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"

#include <cmath>
#include <utility>

struct GroupUpgrades {
    // Fields of earlier versions
    kvo::Map<ElementId, std::pair<ElementId, Trf>> m_missedWays;  // by window, with its wall
    Trf m_trf;                                                    // also contained the rise of the levels
    double m_aboveLevels = 0.0;                                   // the rest of the rise
    ElementId m_emptiedLevelId;

    kvo::Map<ElementId, double> m_heights;  // m_aboveLevels by group

    static void noteWindows(ElementGroup&, const decltype(m_missedWays)& missed, const ClassUpgradeContext& context) {
        if (context.getDocument())
            getUpgradeNotes<GroupUpgrades>(context.getDocument()).m_missedWays.insert(missed.begin(), missed.end());
    }
    static void takePlace(ElementGroup& group, const Trf& trf, const ClassUpgradeContext&) { group.m_place = trf; }
    static void noteHeight(ElementGroup& group, double height, const ClassUpgradeContext& context) {
        if (context.getDocument())
            getUpgradeNotes<GroupUpgrades>(context.getDocument()).m_heights[group.getId()] = height;
    }

    // How much higher its members are than those of the first group of the type.
    static double findRise(const ElementGroup& group, const ElementGroup& first);
    static ElementId findLevel(const ElementGroup& group);
    static void noteLevels(ADocument& doc);
    static void noteLostMembers(ElementGroup& group);
    static void leaveOutWindows(ElementGroup& group);
    static bool repairNesting(ADocument* doc);
};

A_CLASS_DEF(GroupType, ElementType, A_CREATE)
A_FIELDS(GroupType, 2, A_F(m_nextIndex), A_F(m_state),
         A_UPGRADER(2, [](GroupType& type, const ClassUpgradeContext&) { type.m_state = GUIDvalue::createNew(); }))
A_CLASS_DEF(ElementGroup, Element, A_CREATE)
A_FIELDS(ElementGroup, 1, A_F(m_members), A_F(m_drawn), A_F(m_lost), A_F(m_levelId), A_F(m_place),
         A_RETIRED(GroupUpgrades, m_trf, GroupUpgrades::takePlace),
         A_RETIRED(GroupUpgrades, m_aboveLevels, GroupUpgrades::noteHeight),
         A_RETIRED(GroupUpgrades, m_emptiedLevelId,
                   [](ElementGroup& group, ElementId id, const ClassUpgradeContext&) { group.m_levelId = id; }),
         A_RETIRED(GroupUpgrades, m_missedWays, GroupUpgrades::noteWindows), A_OBSOLETE("m_lastMembers"),
         A_OBSOLETE("m_levels"))

// ---- Older files --------------------------------------------------------------------------------------------------

static Arr<ElementGroup*> findGroups(const ADocument& doc) {
    Arr<ElementGroup*> groups;
    for (const ElementId id : doc.getElementTable().getIds(ElementGroup::s_GetARunTimeClass()))
        groups.push_back(doc.getElementAs<ElementGroup>(id));
    return groups;
}

double GroupUpgrades::findRise(const ElementGroup& group, const ElementGroup& first) {
    const ADocument& doc = *group.getDocument();
    TwinIds twins = group.findTwins(first);
    addTwinsInGroups(doc, &twins);
    Outline box, ownBox;
    for (const auto& [original, twin] : twins) {
        const Element* element = doc.getElement(original);
        const bool isOnLevel = LevelTie::getLevelId(element).isValid() || getBaseLevelId(*element).isValid();
        if (isOnLevel && element->getBBox(&box) && doc.getElement(twin)->getBBox(&ownBox))
            return ownBox.getMin().z - box.getMin().z;
    }
    return group.m_place.getOrigin().z;
}

// Members stayed on their level if there was none where the group was placed. Of the levels of those that were on the
// lowest one, the nearest to the place of the group is its own.
ElementId GroupUpgrades::findLevel(const ElementGroup& group) {
    const ADocument& doc = *group.getDocument();
    const ElementGroup& first = *group.findGroupsOfType()[0];
    const ElementId lowest = first.findLevel();
    const double rise = group.m_place.getOrigin().z - first.m_place.getOrigin().z;
    const auto getDistance = [&](ElementId level) { return std::abs(getRise(doc, lowest, level) - rise); };
    TwinIds twins = group.findTwins(first);
    addTwinsInGroups(doc, &twins);
    ElementId found;
    for (const auto& [original, twin] : twins)
        if (const ElementId level = getBaseLevelId(*doc.getElement(twin));
            level.isValid() && getBaseLevelId(*doc.getElement(original)) == lowest &&
            (!found.isValid() || getDistance(level) < getDistance(found)))
            found = level;
    return found.isValid() ? found : group.findLevel();
}

// The places of tilted groups also contained the rise of their level. So did the heights of groups whose members find
// their levels by themselves, such as pipes, because these levels weren't known when the group was placed. They may
// have risen since.
void GroupUpgrades::noteLevels(ADocument& doc) {
    for (const ElementId id : doc.getAllElementIds())  // copies of roofs and trusses had not found their level yet
        if (const LevelTie* tie = LevelTie::find(doc.getElement(id));
            tie && !doc.getElementAs<Level>(tie->getLevelId()))
            doc.getElement(id)->markAtomTouched(AtomType::Finish);
    const kvo::Map<ElementId, double>& heights = getUpgradeNotes<GroupUpgrades>(&doc).m_heights;
    kvo::Map<ElementId, ElementId> levels;  // by group
    for (const ElementGroup* group : findGroups(doc))
        levels[group->getId()] = findLevel(*group);
    for (ElementGroup* group : findGroups(doc)) {
        if (group->isInAFamily())
            continue;
        group->preTouch();
        if (const ElementId level = levels[group->getId()]; level.isValid())
            group->m_levelId = level;
        const ElementGroup& first = *group->findGroupsOfType()[0];
        const ElementId levelId = first.findLevel();
        const XYZ origin = group->m_place.getOrigin();
        if (vecAlmostEqual(group->m_place.getZ(), {0.0, 0.0, 1.0})) {
            const double* known = kvo::find(heights, group->getId());
            double height = known ? *known : 0.0;
            if (known && almostEqual(height, origin.z))
                height = findRise(*group, first) - getRise(doc, levelId, group->m_levelId);
            group->m_place.setOrigin({origin.x, origin.y, height});
        } else if (const auto* level = doc.getElementAs<Level>(levelId)) {
            group->setPlace(group->m_place * Trf::translation({0.0, 0.0, level->getElevation()}), group->m_levelId);
        }
    }
}
static const Upgrade kLevels("noteLevelsOfGroups", ReleaseVersion::Release11, "ec8e3b55-6752-428e-b280-5c74ff6e6584",
                             GroupUpgrades::noteLevels);

// They gave lost members back with the next modification.
void GroupUpgrades::noteLostMembers(ElementGroup& group) {
    for (const ElementGroup* other : group.findGroupsOfType())
        for (const int index : other->m_drawn)  // the last ones may have been added to an open group
            if (!group.isInAFamily() && !group.m_members.empty() && !group.m_members.count(index) &&
                index < group.m_members.rbegin()->first) {
                group.preTouch();
                group.m_lost.insert(index);
            }
}
static const Upgrade kLostMembers("noteLostMembersOfGroups", ReleaseVersion::Release11,
                                  "666c05ca-ab5c-4508-8fe8-58cbf32a2b5b", GroupUpgrades::noteLostMembers);

// They left windows in their wall when their group was moved off it, and kept them as members. These windows stay, and
// the group can be moved back without them.
void GroupUpgrades::leaveOutWindows(ElementGroup& group) {
    const ADocument* doc = group.getDocument();
    const TemporaryValueSetter2 opened(&group, &ElementGroup::m_isUpdating, true);
    for (const auto& [id, missed] : getUpgradeNotes<GroupUpgrades>(doc).m_missedWays)
        if (const int index = group.getMemberIndex(id);
            index >= 0 && findHost(*doc, doc->getElement(id)) == missed.first) {
            group.removeMember(id);
            group.m_lost.insert(index);
        }
}
static const Upgrade kLeftBehind("leaveWindowsOutOfGroupsMovedOffTheirWall", ReleaseVersion::Release11,
                                 "b4d092c3-e9de-4339-ab0a-4db8a64f61bd", GroupUpgrades::leaveOutWindows);

static const Upgrade kOwnPlanes("leavePlanesOfGroupsToMembers", ReleaseVersion::Release11,
                                "489ed4e9-4dbb-49bc-a533-de63ea4f5f20", [](ElementGroup& group) {
                                    ADocument* doc = group.getDocument();
                                    const kvo::Set<ElementId> members = withMembersOfGroups(doc, {group.getId()});
                                    for (const auto& [index, member] : group.getMembers())
                                        leavePlaneToMembers(doc, member, members);
                                });

// ---- Damaged files ------------------------------------------------------------------------------------------------

// Groups may contain each other. Removes one of them from the cycle.
bool GroupUpgrades::repairNesting(ADocument* doc) {
    kvo::Map<ElementId, ElementId> outer;
    for (const ElementGroup* group : findGroups(*doc))
        if (group->getGroupId().isValid())
            outer[group->getId()] = group->getGroupId();
    const auto cut = [&](ElementId id) {
        if (auto* around = doc->getElementAs<ElementGroup>(outer[id]))
            around->forgetMember(id);
        doc->getElement(id)->setGroupId(ElementId());
    };
    return cutLinkRings(outer, cut, "groups that contain each other");
}
static const RegisterLoadRepair kRepairNesting(GroupUpgrades::repairNesting);

static bool forgetMissingMembers(ADocument* doc) {
    return forgetMissingElements(doc, ElementGroup::s_GetARunTimeClass(), "groups");
}
static const RegisterLoadRepair kForgetMissingMembers(forgetMissingMembers);
