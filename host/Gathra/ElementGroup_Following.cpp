// Updates the other groups of a type when one of them was modified.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupUpdate.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/Checksum.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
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

constexpr FailureDefinitionId kOtherIsOpen{"10728CD0-8BFF-4340-976F-67734894D9B9"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kOtherIsOpen, FailureSeverity::Error, ResourceId("String_Gathra_OtherIsOpen"));

// All groups of the same type, including this one.
Arr<ElementGroup*> ElementGroup::findGroupsOfType() const {
    Arr<ElementGroup*> groups;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (it.getElement()->getTypeId() == getTypeId())
            groups.push_back(static_cast<ElementGroup*>(it.getElement()));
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

static double findRise(const ADocument& doc, ElementId from, ElementId to) {
    const auto *lower = doc.getElementAs<InsertableInst>(from), *upper = doc.getElementAs<InsertableInst>(to);
    double height = 0.0, heightAbove = 0.0;
    return lower && upper && findHeightParam(*lower, &height).isValid() &&
                   findHeightParam(*upper, &heightAbove).isValid()
               ? heightAbove - height
               : 0.0;
}

Err ElementGroup::beginModification() {
    if (isBeingModified() || isOtherOpen(*this))
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());
    noteLevels();
    const auto former = std::make_shared<FormerState>();
    kvo::Set<ElementId> all = withMembersOfGroups(getDocument(), {getId()});  // also those of inner groups
    getGroupHelper()->insertMemberIds(&all);
    for (const ElementId id : all)
        former->elements[id] = getDocument()->copyElement(id);
    for (const ElementGroup* group : findGroupsOfType()) {
        kvo::Map<ElementId, ElementId> twins = group->findTwins(*this);
        addTwinsInGroups(*getDocument(), &twins);
        for (const auto& [member, twin] : twins)
            if (const double rise = findRise(*getDocument(), member, twin); !almostEqual(rise, 0.0))
                former->rises[twin] = rise;
    }
    preTouch();
    m_former = former;
    return Err_Success;
}

const RegisterPendingState ElementGroup::s_modification(&ElementGroup::m_former);

void ElementGroup::fieldsReplaced_() {
    m_former.reset();
    m_isUpdating = false;
    std::erase_if(m_drawn, [this](int index) { return m_members.count(index) == 0; });  // happens in a damaged file
    Element::fieldsReplaced_();
}

Err ElementGroup::finishModification() {
    if (!m_former)
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());  // members follow each other before the other groups do
    preTouch();
    const std::shared_ptr<const FormerState> former = std::exchange(m_former, nullptr);
    const bool isSame = getBefore(*former).m_members == m_members && findUnchanged(*former).size() == m_members.size();
    if (isSame)
        return Err_Success;
    kvo::Set<ElementId> types;  // includes those of outer groups
    for (const ElementGroup* group : findGroupsOfType())
        for (; group; group = getDocument()->getElementAs<ElementGroup>(group->getGroupId()))
            types.insert(group->getTypeId());
    for (const ElementId id : types)
        getDocument()->getElementAs<GroupType>(id)->noteModification();
    return updateOtherGroups(former.get());
}

const ElementGroup& ElementGroup::getBefore(const FormerState& former) const {
    return static_cast<const ElementGroup&>(*former.elements.at(getId()));
}

// Members whose twins needn't be updated. There are none if any changed member may also affect others, as their host or
// by being built into them.
kvo::Set<int> ElementGroup::findUnchanged(const FormerState& former) const {
    kvo::Set<int> unchanged;
    const kvo::Set<ElementId> moved = getMoved();
    for (const auto& [index, id] : m_members) {
        const Element* element = getDocument()->getElement(id);
        if (getBefore(former).m_members.count(index) &&
            ObjectWriter().write(*former.elements.at(id)) == ObjectWriter().write(*element)) {
            unchanged.insert(index);
            continue;
        }
        kvo::Set<ElementId> parents;
        element->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        if (!moved.count(id) || !asKindOf<const Instance>(element) ||
            std::ranges::any_of(parents, [&](ElementId id) { return getGroupHelper()->getMemberIndex(id) >= 0; }))
            return {};
    }
    return unchanged;
}

// Adds what is on these members, what would be deleted with them, and what only they need, such as outlines.
kvo::Set<int> ElementGroup::withDependents(const kvo::Set<int>& indices) const {
    if (indices.empty())
        return {};
    const ADocument* doc = getDocument();
    const auto getPlaneId = [doc](ElementId id) {
        ElementId plane;
        WorkPlaneInterface::hasWorkPlaneParam(doc->getElement(id), &plane);
        return plane;
    };
    Arr<ElementId> ids, left;
    for (const auto& [index, id] : m_members) {
        const auto* face = doc->getElementAs<SketchPlane>(getPlaneId(id));
        if (indices.count(index) || (face && indices.count(getGroupHelper()->getMemberIndex(face->getRefElemId_()))))
            ids.push_back(id);
    }
    kvo::Set<ElementId> all;
    doc->computeDeletionClosure(ids, &all, nullptr, false);
    for (const auto& [index, id] : m_members)
        if (m_drawn.count(index) && !all.count(id))
            left.push_back(id);
    const kvo::Set<ElementId> belongings = withCopyChildren(*doc, {all.begin(), all.end()}),
                              needed = withCopyChildren(*doc, left);
    kvo::Set<int> found;
    for (const auto& [index, id] : m_members)
        if (all.count(id) || (belongings.count(id) && !needed.count(id)))
            found.insert({index, getGroupHelper()->getMemberIndex(getPlaneId(id))});
    found.erase(-1);
    return found;
}

// Groups that are held from outside only follow modifications.
Err ElementGroup::updateOtherGroups(const FormerState* modification) {
    ADocument* doc = getDocument();
    GroupChanges changes;
    changes.former = CommitRounds::getFormerElements(*doc);
    if (modification) {
        for (const auto& [id, member] : modification->elements)
            changes.former[id] = member.get();
        changes.rises = modification->rises;
    }
    if (!getFamilyId().isValid()) {  // elements that depend on a changed member are members, too
        const RegenerateOptions options("ElementGroup::updateOtherGroups");
        doc->regenerate(options);
        doc->getAfterExecutionQueue().run();  // creates supports for a longer handrail, and moves signs to new faces
        doc->regenerate(options);
    }
    kvo::Set<ElementId> known;
    Arr<ElementId> openings;
    for (const auto& [index, id] : m_members) {
        if (!modification || getBefore(*modification).m_members.count(index))
            known.insert(id);
        else
            openings.append(withInserts(*doc, {id}));
    }
    if (!addWithDependents(openings, known) && modification)
        changes.unchanged = findUnchanged(*modification);
    Arr<ElementGroup*> others;
    for (ElementGroup* other : findGroupsOfType()) {
        if (other == this || (!modification && other->isHeldFromOutside()))
            continue;
        others.push_back(other);
        kvo::Set<ElementId> theirs;
        other->getGroupHelper()->insertMemberIds(&theirs);
        // Elements that the other group has created itself are replaced with twins of those in this group.
        other->addWithDependents({}, theirs);
    }
    return updateGroups(others, *this, changes);
}

// Whether a member is constrained by a dimension outside the group.
bool ElementGroup::isHeldFromOutside() const {
    const ADocument* doc = getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(getFamilyId());
    kvo::Set<ElementId> members;
    getGroupHelper()->insertMemberIds(&members);
    for (ElementId id : family ? family->getContents().getIds() : Arr<ElementId>()) {
        const auto* dimension = doc->getElementAs<Dimension>(id);
        if (!dimension || !dimension->isConstraint() || members.count(id))
            continue;
        ElementEvaluator evaluator;
        for (int i = 0; i < dimension->getNumWitnessRefs(evaluator); ++i) {
            const GeomRef* ref = dimension->getWitnessRef(evaluator, i)->getDefiningGeomRef();
            if (ref && members.count(ref->getElementId()))
                return true;
        }
    }
    return false;
}

bool ElementGroup::isLeading() const {
    return isHeldFromOutside() || std::ranges::none_of(findGroupsOfType(), [this](const ElementGroup* other) {
               return other->getId() < getId() || other->isHeldFromOutside();
           });
}

Err ElementGroup::passOnMoves(bool* hasMoved) {
    if (isBeingModified() || !isLeading())
        return Err_Success;
    std::string all;
    for (const auto& [index, id] : m_members)
        all += ObjectWriter().write(*getDocument()->getElement(id));
    const std::int64_t now = getChecksum(all);
    if (now == m_lastMembers)
        return Err_Success;
    preTouch();
    m_lastMembers = now;
    if (hasMoved)
        *hasMoved = true;
    return updateOtherGroups(nullptr);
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

// The hosts of members in the outer groups of both, if these groups have the same index there. Sketches find their own
// planes.
kvo::Map<ElementId, ElementId> ElementGroup::findTwinsAround(const ElementGroup& source) const {
    const auto *outer = getDocument()->getElementAs<ElementGroup>(getGroupId()),
               *other = getDocument()->getElementAs<ElementGroup>(source.getGroupId());
    if (!outer || !other || outer == other || outer->getTypeId() != other->getTypeId() ||
        outer->getGroupHelper()->getMemberIndex(getId()) != other->getGroupHelper()->getMemberIndex(source.getId()))
        return {};
    kvo::Map<ElementId, ElementId> twins = outer->findTwins(*other);
    twins.merge(outer->findTwinsAround(*other));
    std::erase_if(twins, [this](const auto& pair) { return getDocument()->getElementAs<SketchPlane>(pair.first); });
    return twins;
}
