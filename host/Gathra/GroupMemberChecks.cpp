// The members of a group must be the same in all groups of its type, so they can only be changed during a modification.
// Any other change to a single member would be lost with the next update, so it is refused.
//
// This applies to settings made by users (TovelDB/Copying/RegisterSettings.h), positions, and in-place content.
// Elements outside the group that host or touch a member, such as adjacent walls, can differ for each group, and may
// change the member in that group only.
//
// Copies in a row follow the first one except for their settings, so changes to their lines are refused, too, unless
// the first one changes with them.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/Sketch.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Replico/BaseArray.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

#include <algorithm>
#include <iterator>
#include <vector>

namespace {

// For walls, beams, ledges and points.
XYZ getPointOf(const Element& element, double place) {
    const CurveDriver* driver = element.getCurveDriver();
    const auto* point = asKindOf<const PointElement>(&element);
    return driver && driver->getCurve() ? driver->getCurve()->getPoint(place) : point ? point->getPosition() : XYZ();
}
bool hasOtherLine(const Element& before, const Element& now) {
    return std::ranges::any_of(std::initializer_list<double>{0.0, 0.5, 1.0}, [&](double place) {
        return !vecAlmostEqual(getPointOf(before, place), getPointOf(now, place));
    });
}
// In plan. Settings can reverse a line or change its height, but don't move its centre.
bool hasOtherCentre(const Element& before, const Element& now) {
    const auto getCentre = [](const Element& element) {  // only slanted columns have a line
        const auto* instance = element.getCurveDriver() ? nullptr : asKindOf<const Instance>(&element);
        return instance ? instance->getTrf().getOrigin() : getPointOf(element, 0.5);
    };
    return vecDist2d(getCentre(before), getCentre(now)) > kVecTolerance;
}

constexpr FailureDefinitionId kMembersAreAlike{"5C7D3F0E-2A6B-4E0B-8C1D-60B3A95E7F14"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kMembersAreAlike, FailureSeverity::Error, {"String_Gathra_MembersAreAlike", 60611});
constexpr FailureDefinitionId kIsInOther{"81420FB9-D4C3-467E-A1ED-91F2D510354A"};
const RegisterFailureDefinition kIsInOtherDefinition =
    defineFailure(kIsInOther, FailureSeverity::Error, ResourceId("String_Gathra_IsInOther"));

// Groups that have only lost members, for instance with their wall. The others must stay as they are.
kvo::Set<ElementId> findReducedGroups(const ADocument& doc, const FormerElements& changed) {
    kvo::Set<ElementId> reduced;
    for (const auto& [id, before] : changed)
        if (const auto* former = asKindOf<const ElementGroup>(before), *group = doc.getElementAs<ElementGroup>(id);
            former && group && !changed.count(group->getTypeId()) && group->hasOnlyLostMembersSince(*former))
            reduced.insert(id);
    return reduced;
}

// The elements that host or touch this one.
kvo::Set<ElementId> findSurroundings(const Element& element) {
    kvo::Set<ElementId> around;
    element.addDeletionParentsToSets(nullptr, &around, nullptr, &around);
    return around;
}

// Members of closed groups that may have followed a changed element outside, which may have been deleted since. It
// hosts, touches or constrains them, or another member that has followed it, such as the first one of their row.
kvo::Set<ElementId> findFollowers(const ADocument& doc, const FormerElements& changed,
                                  const kvo::Set<ElementId>& reducedGroups) {
    kvo::Map<ElementId, kvo::Set<ElementId>> dependents;
    const auto note = [&](ElementId id, const Element& state) {
        for (const ElementId other : findSurroundings(state)) {
            dependents[other].insert(id);
            if (const auto* dimension = doc.getElementAs<Dimension>(other); dimension && dimension->isConstraint())
                for (const ElementId measured : findSurroundings(*dimension))
                    dependents[measured].insert(id);
            // The lines of an opening are moved by its wall.
            const auto* sketch = doc.getElementAs<Sketch>(other);
            if (const Element* user = sketch ? sketch->getUser() : nullptr)
                for (const ElementId host : findSurroundings(*user))
                    dependents[host].insert(id);
        }
    };
    std::vector<ElementId> leaders;
    for (const auto& [id, before] : changed) {
        const Element* now = doc.getElement(id);
        if (now && isHeldByGroup(*now) && !asKindOf<const ElementGroup>(now)) {
            note(id, *now);
            if (before)
                note(id, *before);
        } else if (!reducedGroups.count(id)) {
            leaders.push_back(id);
        }
        if (const auto* row = asKindOf<const BaseArray>(now))
            for (const ArrayCopy& copy : row->getCopies())
                for (const auto& [original, twin] : copy.m_twins)
                    dependents[original].insert(twin);
        // Sketches don't list deleted constraints.
        if (const auto* lost = now ? nullptr : asKindOf<const Dimension>(before);
            lost && lost->isConstraint() && lost->getSketchAnyId().isValid())
            dependents[id].insert(lost->getSketchAnyId());
    }

    kvo::Set<ElementId> followers;
    while (!leaders.empty()) {
        const ElementId leader = leaders.back();
        leaders.pop_back();
        for (const ElementId id : dependents[leader])
            if (followers.insert(id).second)
                leaders.push_back(id);
    }
    return followers;
}

// Groups may differ in their phases and design options. Hosts outside a group may raise or move its members, and pipes
// may change the size of those that they are connected to.
bool hasOtherSettings(const Element& before, const Element& now, bool withPosition) {
    SettingNames names = RegisterSettings::findDifferences({before, now, {}});
    for (const ElementId id : {Setting::Phases, Setting::Option, Setting::Size, FAMILY_LEVEL_PARAM,
                               INSTANCE_ELEVATION_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM})
        names.erase(id);
    if (!withPosition)
        for (const ElementId id : {Setting::Position, Setting::Cuts})  // what it cuts may have been split
            names.erase(id);
    return !names.empty();
}

// An in-place component has its own type, which may change as long as there is only one group. When a type is deleted,
// all its instances get another one.
bool mayChangeAlone(const Element& before, const Element& now) {
    const ADocument& doc = *now.getDocument();
    const auto* group = doc.getElementAs<ElementGroup>(now.getGroupId());
    if (asKindOf<ElementType>(&now))
        return !group || !group->isInSeveralPlaces();
    return before.getTypeId().isValid() && !doc.getElement(before.getTypeId());
}

// The members of the inner group would belong to neither.
bool wasDissolvedInside(const ADocument& doc, const ElementGroup& inner) {
    return doc.getElement(inner.getGroupId()) && !inner.getMembers().empty() &&
           std::ranges::all_of(inner.getMembers(), [&](const auto& member) { return doc.getElement(member.second); });
}

void checkMembers(ADocument* doc) {
    const FormerElements changed = CommitRounds::getFormerElements(*doc);
    const kvo::Set<ElementId> reducedGroups = findReducedGroups(*doc, changed);
    kvo::Set<ElementId> unlike, moved, around;
    for (const auto& [id, before] : changed) {
        const Element* member = doc->getElement(id);
        if (const auto* inner = asKindOf<const ElementGroup>(before);
            inner && !member && wasDissolvedInside(*doc, *inner))
            around.insert(inner->getGroupId());
        const bool wasMember = before && member && before->getGroupId() == member->getGroupId();
        if (!wasMember || !isHeldByGroup(*member) || member->isInAFamily() ||
            (changed.count(member->getGroupId()) && !reducedGroups.count(member->getGroupId())) ||
            mayChangeAlone(*before, *member))
            continue;
        if (hasOtherSettings(*before, *member, false))
            unlike.insert(id);
        else if (hasOtherLine(*before, *member) || hasOtherSettings(*before, *member, true))
            moved.insert(id);
    }
    if (!moved.empty()) {
        const kvo::Set<ElementId> followers = findFollowers(*doc, changed, reducedGroups);
        std::ranges::copy_if(moved, std::inserter(unlike, unlike.end()),
                             [&](ElementId id) { return !followers.count(id); });
    }
    if (!unlike.empty())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, unlike)));
    if (!around.empty())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kIsInOther, around)));
}
const RegisterCommitCheck kCheckMembers(checkMembers);

// An in-place member has been opened for editing. Changes to its content would be missing in the other groups.
void checkOpenedMember(ADocument* doc) {
    const auto* group = doc->getElementAs<ElementGroup>(doc->getEditedGroupId());
    if (group && !group->isBeingModified() && group->isInSeveralPlaces())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, {group->getId()})));
}
const RegisterCommitCheck kCheckOpenedMember(checkOpenedMember);

// A copy can have settings that change its line, such as those of a slanted column. It may also be joined to other
// elements than the first one, and follows these.
bool mayHaveOwnLine(const Element& before, const Element& now, const FormerElements& changed) {
    const ADocument& doc = *now.getDocument();
    const auto findNeighbours = [&](const Element& copy) {
        kvo::Set<ElementId> around = findSurroundings(copy);
        std::erase_if(around, [&](ElementId id) {  // its type and analytical model may change with it
            return doc.getElementAs<ElementType>(id) || findFormer<ElementType>(changed, doc, id) ||
                   doc.getElementAs<AnalyticalModel>(id) || findFormer<AnalyticalModel>(changed, doc, id);
        });
        return around;
    };
    const kvo::Set<ElementId> around = findNeighbours(now);
    return (hasOtherSettings(before, now, false) && !hasOtherCentre(before, now)) || around != findNeighbours(before) ||
           std::ranges::any_of(around, [&](ElementId other) { return changed.count(other) != 0; });
}

// Whether each end of a copy is where it was, or where the row has put it. An update can change the height even if the
// original has stayed the same.
bool hasOnlyFollowedRow(const Element& before, const Element& now, const Element& original, const Trf& way) {
    return std::ranges::all_of(std::initializer_list<double>{0.0, 1.0}, [&](double end) {
        const XYZ point = getPointOf(now, end);
        return vecDist2d(point, getPointOf(before, end)) < kVecTolerance ||
               vecDist2d(point, way.mapPoint(getPointOf(original, end))) < kVecTolerance;
    });
}

void checkCopies(ADocument* doc) {
    const FormerElements changed = CommitRounds::getFormerElements(*doc);
    kvo::Set<ElementId> moved;
    for (const auto& [id, before] : changed)
        if (const Element* now = before ? doc->getElement(id) : nullptr;
            now && !now->isInAFamily() && !isHeldByGroup(*now) && hasOtherLine(*before, *now))
            moved.insert(id);
    if (moved.empty())
        return;
    for (const ElementId id : doc->getElementTable().getIds(BaseArray::s_GetARunTimeClass())) {
        const auto *row = doc->getElementAs<BaseArray>(id), *before = findFormer<BaseArray>(changed, *doc, id);
        if (!row || !before || !before->getStep().isEqual(row->getStep()))
            continue;
        const bool mayHaveUpdated = row != before;  // the first member may have changed back since
        std::vector<const Element*> alone;
        for (int i = 1; i < row->getCount(); ++i)
            for (const auto& [original, twin] : row->getCopies()[i - 1].m_twins) {
                const Element *now = moved.count(twin) ? doc->getElement(twin) : nullptr,
                              *first = now ? doc->getElement(original) : nullptr;
                if (!first || (mayHaveUpdated && changed.count(original)))
                    continue;
                const Element& former = *findFormer(changed, *doc, twin);
                if (!(mayHaveUpdated && hasOnlyFollowedRow(former, *now, *first, row->getWayTo(i))) &&
                    !mayHaveOwnLine(former, *now, changed))
                    alone.push_back(now);
            }
        if (!alone.empty() && !row->areCopiesOutdated())
            std::ranges::for_each(alone, [](const Element* twin) { refuseCopyOfArray(*twin); });
    }
}
const RegisterCommitCheck kCheckCopies(checkCopies);

}  // namespace

bool refuseChangeOfMember(const Element& element) {
    if (element.isInAFamily() || !isHeldByGroup(element))
        return false;
    element.getDocument()->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, {element.getId()})));
    return true;
}

// Copies in a row that was created in the same transaction are not checked.
static void refuseCopyChangedAlone(Element* copy) {
    const ADocument& doc = *copy->getDocument();
    const FormerElements changed = CommitRounds::getFormerElements(doc);
    const auto* row = doc.getElementAs<BaseArray>(DLLAccess_Replico::getInstance().getArrayOfCopy(copy));
    const auto* before = row ? findFormer<BaseArray>(changed, doc, row->getId()) : nullptr;
    if (before && !row->hasNewFirstMemberSince(*before))
        refuseCopyOfArray(*copy);
}

bool refuseOwnOutline(const Element& element) {
    if (refuseChangeOfMember(element))
        return true;
    if (!element.isInAFamily() && DLLAccess_Replico::getInstance().isCopyInArray(&element))
        callLater<refuseCopyChangedAlone>(element);
    return false;
}
