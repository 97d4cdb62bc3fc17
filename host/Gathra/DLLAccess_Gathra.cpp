/*
 * Implements the group interface for other modules by looking up ElementGroup objects by id and
 * passing the calls on to them. The state of a modification is kept in the groups themselves: the
 * current group is found by searching the document for one that is being modified. Calls with ids
 * of other elements do nothing or report failure.
 */
#include "Gathra/DLLAccess_Gathra.h"

#include "Gathra/ElementGroup.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Search/ElemIter.h"

// Constant initialisation takes place before any constructor of a static object runs, so it can't
// overwrite the pointer that s_interface sets below.
DLLAccess_Gathra* DLLAccess_Gathra::s_pInstance = nullptr;

namespace {

class GroupInterface : public DLLAccess_Gathra {
public:
    bool isGroupElement(const Element* element) const override { return asKindOf<ElementGroup>(element) != nullptr; }
    bool isGroupType(const Element* type) const override { return asKindOf<GroupType>(type) != nullptr; }
    void addElementToCurrentGroup(ADocument* doc, ElementId id) override {
        if (auto* group = doc->getElementAs<ElementGroup>(getCurrentGroupId(doc)))
            group->addMember(id);
    }
    bool findCounterpart(const ADocument* doc, ElementId member, ElementId group, ElementId* found) const override {
        const Element* element = doc->getElement(member);
        const auto* own = element ? doc->getElementAs<ElementGroup>(element->getGroupId()) : nullptr;
        const auto* other = doc->getElementAs<ElementGroup>(group);
        // Indices are handed out by the type, so they only correspond between groups of the same
        // type. If the other group has lost the member, an invalid id is stored in found and the
        // result is false.
        if (!own || !other || own->getTypeId() != other->getTypeId())
            return false;
        *found = other->getMemberIdFromIndex(own->getMemberIndex(member));
        return found->isValid();
    }
    void getMembersNotToHost(const ADocument* doc, ElementId id, kvo::Set<ElementId>* members) const override {
        if (const auto* group = doc->getElementAs<ElementGroup>(id))
            group->insertMemberIds(members);
    }
    Err dissolve(ADocument* doc, ElementId id) override {
        const EarlierCalls::Whole call(doc);
        if (!doc->getElementAs<ElementGroup>(id))
            return Err_Failure;
        doc->deleteElementAndChildren(id);
        return Err_Success;
    }
    Err beginModification(ADocument*, Element* element, bool* started) override {
        auto* group = asKindOf<ElementGroup>(element);
        // Null and elements that aren't groups give Err_InvalidInput, and started is then set to
        // false rather than left as it was.
        const Err err = group ? group->beginModification() : Err_InvalidInput;
        if (started)
            *started = err == Err_Success;
        return err;
    }
    Err finishModification(ADocument* doc, bool, bool) override {
        const EarlierCalls::Whole call(doc);
        // The caller doesn't name the group, so this must run while the group still counts as
        // being modified. Without such a group it fails.
        auto* group = doc->getElementAs<ElementGroup>(getCurrentGroupId(doc));
        return group ? group->finishModification() : Err_Failure;
    }
    Err passOnMoves(ADocument* doc, const Arr<ElementId>& groups, bool* changed) override {
        // Ids that aren't groups are skipped. The first error ends the loop, and the remaining
        // groups aren't processed.
        for (ElementId id : groups)
            if (auto* group = doc->getElementAs<ElementGroup>(id))
                if (const Err err = group->passOnMoves(changed))
                    return err;
        return Err_Success;
    }
    bool followsOtherGroup(const Element* member) const override {
        const auto* group = member->getDocument()->getElementAs<ElementGroup>(member->getGroupId());
        return group && member->isInAFamily() && group->followsFirst();
    }
    ElementId getCurrentGroupId(const ADocument* doc) const override {
        // The search is limited to the class of groups, which the static_cast relies on. It ends
        // at the first match, so callers depend on there being one modified group at a time.
        for (ElemIter it(*doc, ElementGroup::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (static_cast<const ElementGroup*>(it.getElement())->isBeingModified())
                return it.elementId();
        return ElementId();
    }
};

// Its base constructor makes it the active instance when the module is loaded.
GroupInterface s_interface;

}  // namespace
