// Updates the other groups of a type when one of them was modified.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PendingState.h"
#include "Wallix/InsertHosts.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Lets one group be edited and then brings the other groups of its type to the same state.
// beginModification keeps copies of the members in m_former, and finishModification compares them
// with the present members and has repeatIn hand the differences to updateGroups.
// finishModification fails without m_former, so beginModification must have succeeded before it.
// Without such an edit, passOnMoves sends changes of the first group to the groups that
// followsFirst admits. Members of two groups are twins if they have the same index in m_members,
// and findTwins and findTwinsAround pair them that way.
constexpr FailureDefinitionId kOtherIsOpen{"10728CD0-8BFF-4340-976F-67734894D9B9"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kOtherIsOpen, FailureSeverity::Error, ResourceId("String_Gathra_OtherIsOpen"));

// All groups of the same type, including this one.
Arr<ElementGroup*> ElementGroup::findGroupsOfType() const {
    // Callers take element 0 as the first group of the type, so the order of ElemIter decides
    // which group the others follow.
    Arr<ElementGroup*> groups;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (it.getElement()->getTypeId() == getTypeId())
            groups.push_back(static_cast<ElementGroup*>(it.getElement()));
    return groups;
}

// Lists the innermost group first: for A in B in C, A gets {A, B, C}. The list is never empty, and
// callers take its last element as the outermost group. The loop only ends if groups don't contain
// each other, which repairNesting ensures for loaded files.
Arr<ElementGroup*> ElementGroup::withOuterGroups() {
    Arr<ElementGroup*> groups;
    for (ElementGroup* group = this; group; group = getDocument()->getElementAs<ElementGroup>(group->getGroupId()))
        groups.push_back(group);
    return groups;
}

// Two groups of a type can't be open at the same time, because each would undo what was changed in the other.
static bool isOtherOpen(const ElementGroup& group) {
    // beginModification has already ruled out that the group itself is open, so an open one found
    // here is another.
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
    const Arr<ElementGroup*> around = withOuterGroups();
    // Only the elements in "all" are copied. "ofType" just tells whether a host is outside every
    // group of these types.
    kvo::Set<ElementId> all, ofType;
    for (ElementGroup* group : around) {
        // This may set the level and place of a group, so it comes before the copies are made.
        // Otherwise the copies would lack the level.
        group->noteLevels();
        for (const ElementGroup* other : group->findGroupsOfType())
            addWithMembers(doc, other->getId(), &ofType);
    }
    // Starts at the outermost group, so that getBefore finds a copy for each group in "around",
    // not only for this one.
    addWithMembers(doc, around[around.size() - 1]->getId(), &all);
    for (const ElementId id : ofType)  // windows in walls outside may have risen with them
        if (const Element* host = doc.getElement(findHost(doc, doc.getElement(id)));
            host && !ofType.count(host->getId()))
            all.insert(id);
    const auto former = std::make_shared<FormerMembers>();
    for (const ElementId id : all)
        (*former)[id] = getDocument()->copyElement(id);
    preTouch();
    m_former = former;
    return Err_Success;
}

const RegisterPendingState ElementGroup::s_modification(&ElementGroup::m_former);

void ElementGroup::fieldsReplaced_() {
    m_former.reset();
    m_isUpdating = false;
    // hasLostFreeMember looks up drawn indices in m_members and relies on each having a member.
    std::erase_if(m_drawn, [this](int index) { return m_members.count(index) == 0; });  // happens in a damaged file
    Element::fieldsReplaced_();
}

// Elements that depend on a changed member are members, too.
static void settleMembers(ADocument* doc) {
    const RegenerateOptions options("ElementGroup::finishModification");
    // The queue works on regenerated members and may create elements itself, so a second
    // regeneration has to follow it.
    doc->regenerate(options);
    doc->getAfterExecutionQueue().run();  // creates supports for a longer handrail, and moves signs to new faces
    doc->regenerate(options);
}

// Walls of an outer group may end at those of this one and follow them. Then the other outer groups are updated, too,
// but only after everything in this one has found its place.
Err ElementGroup::finishModification() {
    if (!m_former)
        return Err_Failure;
    ADocument* doc = getDocument();
    const EarlierCalls::Whole call(doc);  // members follow each other before the other groups do
    preTouch();
    // Empties m_former before anything can return, so the modification is over even if nothing has
    // changed or an update fails.
    const std::shared_ptr<const FormerMembers> former = std::exchange(m_former, nullptr);
    if (!hasChanged(*former))
        return Err_Success;
    // A set, so that each type is noted once, however many of its groups are affected.
    kvo::Set<ElementId> types;  // includes those of outer groups
    for (ElementGroup* group : findGroupsOfType())
        for (const ElementGroup* each : group->withOuterGroups())
            types.insert(each->getTypeId());
    for (const ElementId id : types)
        doc->getElementAs<GroupType>(id)->noteModification();
    const Arr<ElementGroup*> around = withOuterGroups();
    // The first pass updates groups inside the same outermost group, the second those elsewhere.
    // Say A1 and A2 are in B1, A3 and A4 in B2, B1 and B2 are of one type, and A1 was modified.
    // The first pass repeats A1 in A2. The second repeats A1 in A3 and A4, then B1 in B2. B1 goes
    // last because it must already contain the updated A2.
    for (const bool areInSameOuter : {true, false})
        for (ElementGroup* group : around) {
            // An outer group that is open itself, or wasn't around this one at beginModification,
            // ends the pass, also for the groups further out. getBefore would find no copy of the
            // latter.
            if (group->isBeingModified() || !former->count(group->getId()))
                break;
            if (areInSameOuter && !getFamilyId().isValid())
                settleMembers(doc);
            else if (group != this)
                doc->regenerate(RegenerateOptions("ElementGroup::finishModification"));
            Arr<ElementGroup*> others;
            for (ElementGroup* other : group->findGroupsOfType())
                if (other != group && other->withOuterGroups().contains(around[around.size() - 1]) == areInSameOuter)
                    others.push_back(other);
            // This group is known to have changed. An outer one is only repeated if the edit or
            // the updates inside it had an effect on its own members.
            if (group == this || group->hasChanged(*former))
                if (const Err err = group->repeatIn(others, former.get()))
                    return err;
        }
    return Err_Success;
}

// The group must have been copied by beginModification, as at() has nothing to return otherwise.
const ElementGroup& ElementGroup::getBefore(const FormerMembers& former) const {
    return static_cast<const ElementGroup&>(*former.at(getId()));
}

// Both tests are needed. If member 3 of {1, 2, 3} was deleted, the other two are unchanged and the
// sizes agree at 2, so only the comparison of the maps notices it. If a member was merely altered,
// the maps are equal, but findUnchanged returns fewer members.
bool ElementGroup::hasChanged(const FormerMembers& former) const {
    return getBefore(former).m_members != m_members || findUnchanged(former).size() != m_members.size();
}

// Members whose twins needn't be updated. There are none if any changed member may also affect others, as their host or
// by being built into them.
kvo::Set<int> ElementGroup::findUnchanged(const FormerMembers& former) const {
    // Members are compared by their written form. If a chair was moved and a wall wasn't, the
    // result is the index of the wall. If the wall was altered, the result is empty and everything
    // is updated.
    kvo::Set<int> unchanged;
    const kvo::Set<ElementId> moved = getMoved();
    for (const auto& [index, id] : m_members) {
        const Element* element = getDocument()->getElement(id);
        if (getBefore(former).m_members.count(index) &&
            ObjectWriter().write(*former.at(id)) == ObjectWriter().write(*element)) {
            unchanged.insert(index);
            continue;
        }
        // A changed or new member is harmless to the others only if it is an instance, belongs to
        // getMoved() and has no deletion parent in this group. A new window in a wall of the group
        // fails the last condition.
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
    // Copies from beginModification replace the former elements of the commit, because the edit
    // may have begun earlier. They are stored as plain pointers, so the caller must keep the
    // modification alive until updateGroups returns.
    if (modification)
        for (const auto& [id, member] : *modification)
            changes.former[id] = member.get();
    // Without a modification, all members count as known and none as added.
    kvo::Set<ElementId> known;
    Arr<ElementId> added;
    for (const auto& [index, id] : m_members)
        if (modification && !getBefore(*modification).m_members.count(index))
            added.push_back(id);
        else
            known.insert(id);
    // Makes members of whatever came with the added ones, so that it gets twins in the other
    // groups as well.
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
    // A constraint that isn't a member itself belongs to this group alone. Following the first
    // group would work against it, so such a group stays as it is.
    return findGroupsOfType()[0] != this && std::ranges::none_of(m_members, isHeldFromOutside);
}

Err ElementGroup::passOnMoves(bool* hasMoved) {
    const Arr<ElementGroup*> groups = findGroupsOfType();
    const FormerElements former = CommitRounds::getFormerElements(*getDocument());
    // Only the first group passes anything on, and only if one of its members is among the former
    // elements of the commit. Otherwise this succeeds without touching hasMoved, so the caller has
    // to initialize it.
    if (isBeingModified() || groups[0] != this ||
        std::ranges::none_of(m_members, [&](const auto& member) { return former.count(member.second) != 0; }))
        return Err_Success;
    Arr<ElementGroup*> following;
    std::ranges::copy_if(groups, std::back_inserter(following), &ElementGroup::followsFirst);
    if (hasMoved)
        *hasMoved = true;
    return repeatIn(following, nullptr);
}

// A pointer to passOnMoves wouldn't carry its default argument, so callLater gets this function
// instead.
static Err passOnMovesOf(ElementGroup* group) { return group->passOnMoves(); }

// Other groups can't be changed during a regeneration.
Err ElementGroup::finishOrGetParents(Arr<Atom>* parents) {
    // With parents, a group in a family names its members as what it depends on. Without them it
    // is being finished, and the update is put off until later.
    if (getFamilyId().isValid() && parents)
        for (const auto& [index, id] : m_members)
            parents->push_back(Atom(AtomType::Finish, id));
    else if (getFamilyId().isValid())
        callLater<passOnMovesOf>(*this);
    return Element::finishOrGetParents(parents);
}

// Maps members of the source to those of this group. With {1: a, 2: b} in the source and {1: c}
// here, the result is {a: c}. A member missing on either side is left out.
kvo::Map<ElementId, ElementId> ElementGroup::findTwins(const ElementGroup& source) const {
    kvo::Map<ElementId, ElementId> twins;
    for (const auto& [index, id] : source.m_members)
        if (const ElementId* twin = kvo::find(m_members, index))
            twins[id] = *twin;
    return twins;
}

// Both pointers are set or neither is, so callers need to test only one. The outer groups must be
// two different ones of the same type and hold the two groups at the same index.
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
    // Climbs one level per call and ends where the outer groups no longer correspond.
    kvo::Map<ElementId, ElementId> twins = outer->findTwins(*other);
    twins.merge(outer->findTwinsAround(*other));
    std::erase_if(twins, [this](const auto& pair) { return getDocument()->getElementAs<SketchPlane>(pair.first); });
    return twins;
}
