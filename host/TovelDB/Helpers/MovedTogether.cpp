/*
 * Works out which ids move together, using worklists that grow a set until nothing new turns up.
 * withPlacingElements goes from each element to the picks its MoveHelper reports and to inserts
 * hosted by group members, then considers the enclosing groups, and finally drops what an in-place
 * component carries. withMembersOfGroups goes the other way, from groups down to their members.
 * Both return a new set and leave the one passed in as it is.
 */
#include "TovelDB/Helpers/MovedTogether.h"

#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <vector>

namespace {

void addDependentPicks(const Element& element, OwnerArr<Pick>* picks) {
    element.getMoveHelper()->expandMovePick(element.getWholeElementPick(), picks);
}

// An element that is neither an opening nor an insert gives an invalid id, which matches no valid
// member when the caller compares.
ElementId getHostBeingCut(const Element& element) {
    if (const auto* opening = asKindOf<OpeningBase>(&element))
        return opening->getHostId();
    const auto* insert = asKindOf<InsertableInst>(&element);
    return insert ? insert->getHostId2Cut() : ElementId();
}

// Finds inserts outside the group that are hosted by its members, such as lamps in its ceilings. The group only moves
// its members.
void addInsertPicksOfMembers(const GroupHelper& group, OwnerArr<Pick>* picks) {
    const ADocument* doc = group.getElement()->getDocument();
    kvo::Set<ElementId> members;
    group.insertMemberIds(&members);
    for (const ElementId member : members) {
        OwnerArr<Pick> ofMember;
        // A member that is left behind stays in place, so its inserts must not be carried along
        // either.
        if (const Element* element = group.isLeftBehind(member) ? nullptr : doc->getElement(member))
            addDependentPicks(*element, &ofMember);
        // The picks may include elements that depend on the member in another way, so only those
        // that cut this very member are kept. They are copied because `ofMember` owns its picks
        // and ends with this pass.
        for (const Pick* pick : ofMember)
            if (const Element* insert = doc->getElement(pick->getElemId());
                insert && getHostBeingCut(*insert) == member && !isMovedByGroup(*insert, {group.getElement()->getId()}))
                picks->append(new Pick(*pick));
    }
}

// A group member can't move individually, even if it is selected. If the whole group depends on the other moved
// elements, the group moves, like a lamp in a ceiling.
void addGroupsOfInserts(const ADocument& doc, const kvo::Set<ElementId>& carried, kvo::Set<ElementId>* all) {
    kvo::Set<ElementId> groups;  // only outermost groups
    for (const ElementId id : carried) {
        const Element* element = doc.getElement(id);
        ElementId group;
        // Climbs to the outermost group: for a lamp in group A inside group B, `group` is first A,
        // then B. It stays invalid if no group holds the element.
        while (element && isHeldByGroup(*element)) {
            group = element->getGroupId();
            element = doc.getElement(group);
        }
        if (group.isValid())
            groups.insert(group);
    }
    // Inserting waits until the loop above is done, because the caller may pass the same set as
    // `carried` and `all`.
    for (const ElementId id : groups)
        if (const GroupHelper* group = doc.getElement(id)->getGroupHelper(); group->dependsOn(carried))
            all->insert(id);
}

kvo::Set<ElementId> withDependents(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> all = ids;
    std::vector<ElementId> toAsk(ids.begin(), ids.end());
    // An id is queued only when it is new to `all`, so each element is asked once and circular
    // dependencies end. Ids without an element stay in the result but add nothing.
    while (!toAsk.empty()) {
        const Element* element = doc.getElement(toAsk.back());
        toAsk.pop_back();
        OwnerArr<Pick> picks;
        if (element)
            addDependentPicks(*element, &picks);
        if (const GroupHelper* group = element ? element->getGroupHelper() : nullptr)
            addInsertPicksOfMembers(*group, &picks);
        for (const Pick* pick : picks)
            if (all.insert(pick->getElemId()).second)
                toAsk.push_back(pick->getElemId());
    }
    return all;
}

// The content of an in-place family moves with its component, so don't move it again.
void leaveOutContent(const ADocument& doc, kvo::Set<ElementId>* ids) {
    // All families are collected before anything is erased, since content may come before its
    // component in the set.
    kvo::Set<ElementId> families;
    for (const ElementId id : *ids)
        if (const auto* component = doc.getElementAs<InsertableInst>(id))
            if (const ElementId family = getInPlaceFamilyId(*component); family.isValid())
                families.insert(family);
    if (!families.empty())
        std::erase_if(*ids, [&](ElementId id) {
            const Element* element = doc.getElement(id);
            return families.count(id) || (element && families.count(element->getFamilyId()));
        });
}

}  // namespace

ElementId getInPlaceFamilyId(const Element& component) {
    const auto* type = asKindOf<InsertableInst>(&component)
                           ? component.getDocument()->getElementAs<ElementType>(component.getTypeId())
                           : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && family->isInPlace() ? family->getId() : ElementId();
}

// The order of steps matters: groups are judged by the dependents found first, and content is
// removed last, so that components reached on the way count too.
kvo::Set<ElementId> withPlacingElements(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> all = withDependents(*doc, ids), free = ids;
    std::erase_if(free, [&](ElementId id) {
        const Element* element = doc->getElement(id);
        return element && isHeldByGroup(*element);
    });
    // Selected elements held by a group must not make other groups follow. With a ceiling and a
    // grouped lamp selected, `free` has one id instead of two, so the search is repeated from the
    // ceiling alone. If nothing was erased, `all` already is that result.
    addGroupsOfInserts(*doc, free.size() == ids.size() ? all : withDependents(*doc, free), &all);
    leaveOutContent(*doc, &all);
    return all;
}

kvo::Set<ElementId> withMembersOfGroups(const ADocument* doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> all = ids, leftBehind;  // `leftBehind` stay in place, even if selected
    std::vector<ElementId> toAsk(ids.begin(), ids.end());
    while (!toAsk.empty()) {
        const Element* element = doc->getElement(toAsk.back());
        const GroupHelper* group = element ? element->getGroupHelper() : nullptr;
        toAsk.pop_back();
        kvo::Set<ElementId> members;
        if (group)
            group->insertMemberIds(&members);
        // Without a group helper `members` is empty, so the null `group` isn't used here.
        for (const ElementId member : members)
            if (group->isLeftBehind(member))
                leftBehind.insert(member);
            else if (all.insert(member).second)
                toAsk.push_back(member);
    }
    // Erased at the end because `ids` may name such members itself. For group G with members a,
    // left behind, and b, the input {G, a} gives {G, b}.
    for (const ElementId id : leftBehind)
        all.erase(id);
    return all;
}
