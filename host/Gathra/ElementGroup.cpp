/*
 * Manages groups of elements whose members correspond by index to those of the other groups of
 * their type. The type hands out the indices and carries a state that changes with each
 * modification, which is how pasted groups recognise whether a type still fits. Members get in
 * through takeIn and out through forgetMember or updateForDeletion, which keep the group's lists
 * up to date. m_drawn has the indices of members that stand for themselves; the others are parts
 * that came along, such as sketches. It must remain a subset of the indices in m_members.
 */
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Helpers/WholeMoveHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteArguments.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/OwnRegeneration.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Refusal.h"
#include "Wallix/InsertHosts.h"

#include <algorithm>
#include <cmath>

// Counted per type, and not reduced when a member leaves: if the latest member had index 6 and is
// removed, the next one gets 7. An old index thus can't come to mean a different element in
// another group.
int GroupType::takeNextIndex() {
    preTouch();
    return m_nextIndex++;
}

// Types with equal states are taken to have the same members, see keepTypeAsCopied. Each change of
// the member set therefore needs a new value.
void GroupType::noteModification() {
    preTouch();
    m_state = GUIDvalue::createNew();
}

namespace {

// A group is moved by moving its members, and stores its new transform.
class ElementGroupMoveHelper : public WholeMoveHelper {
public:
    using WholeMoveHelper::WholeMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms);
    }
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        // Wraps the ids in a predicate, so that transformGroup can tell which other elements take
        // part in the same move.
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms, &moved);
    }
};

class ElementGroupPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    Err updateAfterPasteInto(ADocument*, const kvo::Set<ElementId>&, const kvo::Set<ElementId>&,
                             UpdateAfterPasteArgs* args) override {
        auto* group = static_cast<ElementGroup*>(getElement());
        const Element* original = args->m_cutting->getCopy(args->m_originalId);
        // The type is read from the cutting rather than from the document, since the one in the
        // document may have been modified after copying.
        if (const auto* type = asKindOf<const GroupType>(args->m_cutting->getCopy(original->getTypeId())))
            group->keepTypeAsCopied(*type);
        return Err_Success;
    }
};

}  // namespace

// ---- Creating groups ----------------------------------------------------------------------------------------------

ElementGroup::ElementGroup() : GroupHelper(this) {}
ElementGroup::ElementGroup(ADocument* doc, ElementId typeId) : Element(doc), GroupHelper(this) {
    changeTypeIdInternal(typeId, nullptr, false);
}
ElementGroup::~ElementGroup() = default;

Err ElementGroup::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    // The indices of existing members only make sense with their own type, so only an empty group
    // can change to another one.
    if (!m_members.empty() && newTypeId != getTypeId())
        return Err_InvalidInput;
    return Element::changeTypeIdImpl(newTypeId, out, resetDoorFlip);
}

Err ElementGroup::move(const double* vector, Arr<Atom>* atoms) {
    // A null vector is treated as no movement.
    return transformGroup(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

static bool canBeGrouped(const Element* element) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    // Without the module, nothing but an existing group membership prevents grouping.
    return element && !element->getGroupId().isValid() &&
           (!module || module->canCopyElementIntoFamily(element, nullptr));
}

constexpr FailureDefinitionId kInOtherGroup{"A6E21D0B-7F43-4B9C-9D58-2C1E80F3B697"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kInOtherGroup, FailureSeverity::Error, {"String_Gathra_InOtherGroup", 60763});

// An element can't be in two groups, because it would have to match both.
static bool refuseMembers(ADocument* doc, const Arr<ElementId>& ids) {
    // All offending elements are collected first, so that a single message shows them together.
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
    // Comes before the general test, which would also reject grouped elements but without a
    // message.
    if (refuseMembers(doc, ids))
        return nullptr;
    if (!std::all_of(ids.begin(), ids.end(), [doc](ElementId id) { return canBeGrouped(doc->getElement(id)); }))
        return nullptr;
    // Excluding an empty list here is also what allows access to the first id below.
    if (ids.empty() || refuseTwins(doc, ids))
        return nullptr;
    auto* type = new GroupType(doc, name);
    // The type and the group must be in the document before members are added, because takeIn
    // looks up the type by its id and stores the group's id in the members.
    doc->addSymbol(type, ElementId());
    auto* group = new ElementGroup(doc, type->getId());
    doc->addElement(group);
    group->addWithDependents(withInserts(*doc, ids), {});
    group->noteLevels();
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
    // Starting from the drawn members only, the set is extended by free members of their owners
    // and by the elements that place them. Those can lie outside the group, so whatever isn't a
    // member is removed again at the end.
    MemberOwner::addFreeMembers(*getDocument(), &drawn);
    kvo::Set<ElementId> moved = withPlacingElements(getDocument(), drawn);
    std::erase_if(moved, [&](ElementId id) { return members.count(id) == 0; });
    return moved;
}

bool ElementGroup::addMember(ElementId id) {
    // Outside a modification nothing would update the other groups of the type, so a member can
    // then only be added if the group isn't in several places.
    if ((!isBeingModified() && isInSeveralPlaces()) || !addCreatedMember(id))
        return false;
    getDocument()->getElementAs<GroupType>(getTypeId())->noteModification();
    return true;
}

// Unlike addMember, this leaves the type's state as it is and doesn't ask whether the group is
// being modified.
bool ElementGroup::addCreatedMember(ElementId id) { return canBeGrouped(getDocument()->getElement(id)) && takeIn(id); }

// Makes the element a member or returns false without having changed anything. All tests precede
// the first change, so a refused element doesn't use up an index.
bool ElementGroup::takeIn(ElementId id) {
    Element* element = getDocument()->getElement(id);
    auto* type = getDocument()->getElementAs<GroupType>(getTypeId());
    if (!element || !type || element->getGroupId().isValid() || !element->getPasteHelper()->canGroupElement(nullptr))
        return false;
    // If this group is in a group of type B, then neither a group of type B nor one that contains
    // such a group can be added: every B would contain another B, without end.
    const Arr<ElementGroup*> around = withOuterGroups();
    for (const ElementId inner : withMembersOfGroups(getDocument(), {id}))
        if (const auto* group = getDocument()->getElementAs<ElementGroup>(inner))
            for (const ElementGroup* outer : around)
                if (outer->getTypeId() == group->getTypeId())
                    return false;  // groups of a type have the same members, so it would contain itself
    preTouch();
    const int index = type->takeNextIndex();
    m_members[index] = id;
    // Each new member counts as drawn at first; addWithDependents takes this back for mere parts.
    m_drawn.insert(index);
    element->setGroupId(getId());
    if (getDesignOptionId().isValid())
        element->setDesignOptionId(getDesignOptionId());
    // The steps of rows that repeat the group also depend on its members.
    getDocument()->getRegenDependencyIndex().markFollowersChanged(getId());
    return true;
}

// Planes move with their group and are deleted with it. Other elements on them, for instance signs that were added to a
// wall of the group, continue on a plane of their own.
void leavePlaneToMembers(ADocument* doc, ElementId planeId, const kvo::Set<ElementId>& members) {
    const auto* plane = doc->getElementAs<SketchPlane>(planeId);
    // A plane with a sketch is left as it is, with all its users.
    if (!plane || plane->getSketchId_().isValid())
        return;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, planeId)) {
        // Only elements outside the group that have exactly this plane as their work plane are
        // switched. Other children of the plane are passed over.
        Element* user = members.count(id) ? nullptr : doc->getElement(id);
        if (ElementId used; !WorkPlaneInterface::hasWorkPlaneParam(user, &used) || used != planeId)
            continue;
        // A new clone is made for each user, since it is handed over to chooseSketchPlane.
        Owner<SketchPlane> own = cloneSketchPlane(plane);
        WorkPlaneInterface::setWorkPlaneParam(user, doc, chooseSketchPlane(doc, 1, ElementId(), own, true, user));
    }
}

// Adds the elements, and everything that belongs to them or to existing members, such as the sketch of a floor, new
// supports of a lengthened handrail, or panels next to a new grid line. These move with their owners. For known members
// that were moved to a new face, also in inner groups, its plane isn't added, because their twins find their own.
void ElementGroup::addWithDependents(const Arr<ElementId>& ids, kvo::Set<ElementId> known) {
    // Includes members of nested groups, because the planes of those are also to be left out.
    known.merge(withMembersOfGroups(getDocument(), known));
    const kvo::Set<ElementId> drawn(ids.begin(), ids.end());
    kvo::Set<ElementId> all = drawn;
    for (const auto& [index, id] : m_members)
        all.insert(id);
    // Nested groups add elements that only belong to their members, but not the plane of a nested sign on a wall
    // outside.
    kvo::Set<ElementId> ofInner;
    // This has to be collected while the set still consists of given elements and members. Later
    // it also includes dependents, and a group among those would be treated as a nested one.
    for (const ElementId id : all)
        if (getDocument()->getElementAs<ElementGroup>(id))
            ofInner.merge(withCopyChildren(*getDocument(), {id}));
    const kvo::Set<ElementId> owners = withMembersOfGroups(getDocument(), all);
    all.merge(withCopyChildren(*getDocument(), {owners.begin(), owners.end()}));
    // What belongs to a nested group stays with it, unless the caller has explicitly asked for it.
    std::erase_if(all, [&](ElementId id) { return ofInner.count(id) && !drawn.count(id); });
    const auto isPlaneOfKnown = [&](ElementId id) {
        const bool isPlane = !known.empty() && getDocument()->getElementAs<SketchPlane>(id);
        const Arr<ElementId> users = isPlane ? ElemDepFunctions::getChildren(getDocument(), id) : Arr<ElementId>();
        // A plane without users must not count as one of known members, but all_of is true for an
        // empty list.
        return !users.empty() && std::ranges::all_of(users, [&](ElementId user) { return known.count(user) != 0; });
    };
    Arr<ElementId> parts;
    // Existing members are in the set, too, but takeIn refuses them as they already have a group.
    // The order of the conditions matters: drawn elements must also be taken in, and only the
    // others go on to become parts.
    for (const ElementId id : all)
        if (!isPlaneOfKnown(id) && takeIn(id) && !drawn.count(id)) {
            // Indices only increase, so the last entry of the map is the part that was just added.
            m_drawn.erase(m_members.rbegin()->first);
            parts.push_back(id);
        }
    const kvo::Set<ElementId> members = withMembersOfGroups(getDocument(), {getId()});  // known when all are taken in
    for (const ElementId id : parts)
        leavePlaneToMembers(getDocument(), id, members);
}

// Takes the element out of the group together with its inserts and the parts that only they need.
// If a floor is removed, its sketch goes as well, but a part that one of the remaining drawn
// members also uses stays. The elements themselves aren't deleted.
bool ElementGroup::removeMember(ElementId id) {
    const Arr<ElementId> removed = withInserts(*getDocument(), {id});
    if (!isBeingModified() || !forgetMember(id))
        return false;
    Arr<ElementId> left;
    // The element itself has already been forgotten, but its inserts are still listed and must be
    // skipped, otherwise their parts would seem to be needed.
    for (const int index : m_drawn)
        if (!removed.contains(m_members.at(index)))
            left.push_back(m_members.at(index));
    const kvo::Set<ElementId> needed = withCopyChildren(*getDocument(), left);
    for (const ElementId part : withCopyChildren(*getDocument(), removed))  // such as its sketch
        if (!needed.count(part))
            forgetMember(part);
    return true;
}

// Removes a member from the lists and clears its reference to the group. The index isn't entered
// in m_lost, in contrast to a deletion outside a modification.
bool ElementGroup::forgetMember(ElementId id) {
    const int index = getMemberIndex(id);
    if (index < 0)
        return false;
    preTouch();
    m_members.erase(index);
    m_drawn.erase(index);
    getDocument()->getRegenDependencyIndex().markFollowersChanged(getId());
    // The element may no longer exist, in which case only the lists need to change.
    if (Element* element = getDocument()->getElement(id))
        element->setGroupId(ElementId());
    OwnRegeneration::note(getDocument());  // columns follow their grid lines again
    return true;
}

// Creates another group of the same type, displaced by trf relative to this one. Returns null if
// the resulting position can't be used or if an error occurs.
ElementGroup* ElementGroup::place(const Trf& trf) {
    ADocument* doc = getDocument();
    const EarlierCalls::Whole call(doc);
    if (!isUsablePlacement(trf * m_place))
        return nullptr;
    noteLevels();
    ElementGroup* group = nullptr;
    const Err err = tryOrRefuse(doc, [&] {
        group = new ElementGroup(doc, getTypeId());
        doc->addElement(group);
        // The new group takes over the lost indices, so it lacks the same members as this one, and
        // it begins at the same level and place before trf is applied.
        group->m_lost = m_lost;
        group->m_levelId = m_levelId;
        group->m_place = m_place;
        group->moveToStorey({trf, findStoreyAbove(*doc, m_levelId, trf.getOrigin().z)});
        takePhasesOf(group, *this);
        if (const DesignOptionMgr* options = DesignOptionMgr::get(doc))
            options->takeIn(group);
        // Up to here the new group has no members; they are made after the model of this one.
        return updateGroups({group}, *this, {.areGroupsNew = true});
    });
    // After an error the pointer may already be set, so the result has to depend on the error.
    return err ? nullptr : group;
}

constexpr FailureDefinitionId kOwnType{"5F0C7D52-93C7-4B0E-8B1B-6A4E3D0F7C18"};
static const RegisterFailureDefinition kOwnTypeDefinition =
    defineFailure(kOwnType, FailureSeverity::Warning, {"String_Gathra_OwnType"});

// Makes sure that a pasted group has a type with the member set it was copied with. It keeps its
// type if the state matches, otherwise switches to a matching type in the document, and creates
// one only if there is none.
void ElementGroup::keepTypeAsCopied(const GroupType& copied) {
    ADocument* doc = getDocument();
    const auto hasSameMembers = [&](ElementId id) {
        const auto* type = doc->getElementAs<GroupType>(id);
        return type && type->m_state == copied.m_state && type->getFamilyId() == getFamilyId();
    };
    if (hasSameMembers(getTypeId()))
        return;
    const auto types = doc->getElementTable().getIds(GroupType::s_GetARunTimeClass());
    const auto same = std::ranges::find_if(types, hasSameMembers);
    ElementId typeId = same == types.end() ? ElementId() : *same;
    if (!typeId.isValid()) {
        AString name, newName;
        auto* type = new GroupType(doc, copied.getName(&name));
        // The counter must continue from the copied type. If the pasted group has a member with
        // index 4 and the counter were lower, a later member could get 4 again and replace it in
        // the map.
        type->m_nextIndex = copied.m_nextIndex;
        type->m_state = copied.m_state;
        doc->addSymbol(type, ElementId());
        NamingHelper::createHelper(type)->setNameUnique(doc, name);
        typeId = type->getId();
        Owner<FailureMessage> message(new FailureMessage(kOwnType, {getId()}));
        // Gives both the name in the copy and the one made unique, so it must follow the renaming.
        message->setMessageStrings(name, type->getName(&newName));
        doc->postFailure(std::move(message));
    }
    // Calls the base class directly, because the override refuses a new type for a group with
    // members. Here it is allowed, since the indices fit the new type equally well.
    Element::changeTypeIdImpl(typeId, nullptr, false);
}

// Clears only the group's own lists. The elements aren't accessed, so their group ids remain as
// they are.
void ElementGroup::forgetMembers() {
    m_members.clear();
    m_drawn.clear();
    m_lost.clear();
}

PasteHelper* ElementGroup::getPasteHelper() { return makeOnce<ElementGroupPasteHelper>(m_oPasteHelper, this); }
// The helper is created on first use, which is why the const version has to cast.
const PasteHelper* ElementGroup::getPasteHelper() const { return const_cast<ElementGroup*>(this)->getPasteHelper(); }
MoveHelper* ElementGroup::getMoveHelper() { return makeOnce<ElementGroupMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* ElementGroup::getMoveHelper() const { return const_cast<ElementGroup*>(this)->getMoveHelper(); }

// ---- Element ------------------------------------------------------------------------------------------------------

void ElementGroup::insertMemberIds(kvo::Set<ElementId>* ids) const {
    for (const auto& [index, id] : m_members)
        ids->insert(id);
}

// The map is ordered by index, so finding an id takes a search through all members. The result is
// -1 if it isn't one.
int ElementGroup::getMemberIndex(ElementId memberId) const {
    for (const auto& [index, id] : m_members)
        if (id == memberId)
            return index;
    return -1;
}

ElementId ElementGroup::getMemberIdFromIndex(int index) const {
    const ElementId* member = kvo::find(m_members, index);
    return member ? *member : ElementId();
}

void ElementGroup::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                   const kvo::Set<ElementId>& copied) const {
    // A group is copied with its members, parts included.
    insertMemberIds(children);
    Element::addCopyChildren(args, children, copied);
}

FamilyHelper* ElementGroup::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* ElementGroup::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// The group is notified when members are deleted. If the group is deleted, its members remain. It must be deleted with
// its level, otherwise the next change of another group could add members there.
void ElementGroup::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // Being a parent means that the group is deleted with its type. Members are only entered as
    // referenced, which leads to a notification instead.
    parents->insert(getTypeId());
    if (m_levelId.isValid())
        parents->insert(m_levelId);
    if (referenced)
        insertMemberIds(referenced);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// Removes deleted members from the lists and remembers which indices are missing, so that a
// deliberate gap can be told from a member not yet created.
void ElementGroup::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    kvo::Set<int> indices;
    Arr<ElementId> deleted;
    for (const auto& [index, id] : m_members)
        if (isDeleted(id)) {
            indices.insert(index);
            deleted.push_back(id);
        }
    if (!deleted.empty())
        preTouch();
    const auto isAmong = [&](int index) { return indices.count(index) != 0; };
    // If a floor with index 3 is deleted along with its sketch, index 4, both are lost. If only
    // the sketch is deleted, neither is. This must be decided before m_drawn is reduced below.
    if (!isBeingModified() && std::ranges::any_of(m_drawn, isAmong))  // otherwise they are parts that are replaced
        m_lost.insert(indices.begin(), indices.end());
    std::erase_if(m_members, [&](const auto& member) { return isAmong(member.first); });
    std::erase_if(m_drawn, isAmong);
    // The copies of a deleted row stay, and no longer move with it.
    const kvo::Set<ElementId> left = withCopyChildren(*doc, deleted);
    // Parts of a deleted member that still exist now stand for themselves, so they become drawn.
    // Planes are excepted, as they only serve other elements.
    for (const auto& [index, id] : m_members)
        if (left.count(id) && !doc->getElementAs<SketchPlane>(id) && !doc->getElementAs<DatumPlane>(id))
            m_drawn.insert(index);
    if (m_levelId.isValid() && isDeleted(m_levelId)) {  // in a copy that is pasted without it
        preTouch();
        m_levelId = ElementId();
    }
    Element::updateForDeletion(args, isDeleted, doc);
}
