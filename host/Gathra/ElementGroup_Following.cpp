// Updates the other groups of a type when one of them was modified.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupMembers.h"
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

std::map<int, std::string> ElementGroup::describeMembers() const {
    std::map<int, std::string> texts;
    for (const auto& [index, id] : m_members)
        if (const Element* element = getDocument()->getElement(id))
            texts[index] = ObjectWriter().write(*element);
    return texts;
}

ElementId findHeightParam(const Element& element, double* height) {
    if (ElementId plane; WorkPlaneInterface::hasWorkPlaneParam(&element, &plane))
        return ElementId();  // the height of a sign is measured from its wall
    for (const ElementId id : {INSTANCE_ELEVATION_PARAM, INSTANCE_SILL_HEIGHT_PARAM})
        if (const Owner<ParameterValue> value = element.getParameterValue(id); value && value->isDouble()) {
            *height = value->asDouble();
            return id;
        }
    return ElementId();
}

static double findRise(const ADocument& doc, ElementId from, ElementId to) {
    const auto *lower = doc.getElementAs<InsertableInst>(from), *upper = doc.getElementAs<InsertableInst>(to);
    double height = 0.0, heightAbove = 0.0;
    return lower && upper && findHeightParam(*lower, &height).isValid() &&
                   findHeightParam(*upper, &heightAbove).isValid()
               ? heightAbove - height
               : 0.0;
}

constexpr FailureDefinitionId kOtherIsOpen{"10728CD0-8BFF-4340-976F-67734894D9B9"};
static const RegisterFailureDefinition kDefinition =
    defineFailure(kOtherIsOpen, FailureSeverity::Error, ResourceId("String_Gathra_OtherIsOpen"));

// Two groups of a type can't be open at the same time, because each would undo what was changed in the other.
static bool isOtherOpen(const ElementGroup& group) {
    for (ElemIter it(*group.getDocument(), ElementGroup::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const auto* other = static_cast<const ElementGroup*>(it.getElement());
            other->getTypeId() == group.getTypeId() && other->isBeingModified()) {
            group.getDocument()->postError(Owner<FailureMessage>(new FailureMessage(kOtherIsOpen, {other->getId()})));
            return true;
        }
    return false;
}

Err ElementGroup::beginModification() {
    if (isBeingModified() || isOtherOpen(*this))
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());
    const auto modification = std::make_shared<Modification>();
    modification->texts = describeMembers();
    for (const auto& [index, id] : m_members)
        modification->members[id].reset(getDocument()->copyElement(id).release());
    for (const ElementId id : withMembersOfGroups(getDocument(), {getId()}))  // members, including nested ones
        if (const auto* group = getDocument()->getElementAs<ElementGroup>(id)) {
            auto* former = static_cast<ElementGroup*>(getDocument()->copyElement(id).release());
            former->m_emptiedLevelId = group->getLevelId();  // the members that it has now may be deleted
            modification->members[id].reset(former);
        }
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const auto* group = static_cast<const ElementGroup*>(it.getElement()); group->getTypeId() == getTypeId())
            for (const auto& [member, twin] : group->findTwins(*this))
                if (const double rise = findRise(*getDocument(), member, twin); !almostEqual(rise, 0.0))
                    modification->rises[twin] = rise;
    preTouch();
    m_modification = modification;
    return Err_Success;
}

const RegisterPendingState ElementGroup::s_modification(&ElementGroup::m_modification);

void ElementGroup::fieldsReplaced_() {
    m_modification.reset();
    m_isUpdating = false;
    std::erase_if(m_drawn, [this](int index) { return m_members.count(index) == 0; });  // happens in a damaged file
    Element::fieldsReplaced_();
}

// The inner groups that no longer exist, but whose members do. These belong to the outer group now.
static Arr<const ElementGroup*> findDissolved(const ElementGroup& outer,
                                              const kvo::Map<ElementId, std::shared_ptr<const Element>>& former) {
    const ADocument* doc = outer.getDocument();
    Arr<const ElementGroup*> dissolved;
    for (const auto& [id, member] : former) {
        const auto* inner = asKindOf<const ElementGroup>(member.get());
        ElementId around = inner && !doc->getElement(id) ? inner->getGroupId() : ElementId();
        while (around.isValid() && !doc->getElement(around) && former.count(around))
            around = former.at(around)->getGroupId();
        if (around == outer.getId())
            dissolved.push_back(inner);
    }
    return dissolved;
}

Err ElementGroup::finishModification() {
    if (!m_modification)
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());  // members follow each other before the other groups do
    preTouch();
    const std::shared_ptr<const Modification> modification = m_modification;
    for (const ElementGroup* inner : findDissolved(*this, modification->members))
        for (const auto& [index, id] : inner->m_members)
            if (takeIn(id) && !inner->m_drawn.count(index))
                m_drawn.erase(m_members.rbegin()->first);
    m_modification.reset();
    return modification->texts == describeMembers() ? Err_Success : updateOtherGroups(modification.get());
}

// Members whose twins needn't be updated. There are none if any changed member may also affect others, as their host or
// by being built into them.
kvo::Set<int> ElementGroup::findUnchanged(const std::map<int, std::string>& before) const {
    kvo::Set<int> unchanged;
    const kvo::Set<ElementId> moved = getMoved();
    for (const auto& [index, text] : describeMembers()) {
        const auto found = before.find(index);
        if (found != before.end() && found->second == text) {
            unchanged.insert(index);
            continue;
        }
        const Element* element = getDocument()->getElement(m_members.at(index));
        kvo::Set<ElementId> parents;
        element->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        if (!moved.count(element->getId()) || !asKindOf<const Instance>(element) ||
            std::any_of(parents.begin(), parents.end(),
                        [&](ElementId id) { return getGroupHelper()->getMemberIndex(id) >= 0; }))
            return {};
    }
    return unchanged;
}

// Adds what would be deleted with these members, and what only they need, such as outlines.
kvo::Set<int> ElementGroup::withDependents(const kvo::Set<int>& indices) const {
    Arr<ElementId> ids, left;
    for (const int index : indices)
        if (const ElementId* id = kvo::find(m_members, index))
            ids.push_back(*id);
    if (ids.empty())
        return {};
    kvo::Set<ElementId> all;
    getDocument()->computeDeletionClosure(ids, &all, nullptr, false);
    for (const auto& [index, id] : m_members)
        if (m_drawn.count(index) && !all.count(id))
            left.push_back(id);
    const kvo::Set<ElementId> belongings = withCopyChildren(*getDocument(), {all.begin(), all.end()}),
                              needed = withCopyChildren(*getDocument(), left);
    kvo::Set<int> found;
    for (const auto& [index, id] : m_members)
        if (all.count(id) || (belongings.count(id) && !needed.count(id)))
            found.insert(index);
    return found;
}

kvo::Set<int> ElementGroup::findSignsOn(const kvo::Set<int>& indices) const {
    kvo::Set<int> signs;
    for (const auto& [index, id] : indices.empty() ? kvo::Map<int, ElementId>() : m_members) {
        ElementId plane;
        WorkPlaneInterface::hasWorkPlaneParam(getDocument()->getElement(id), &plane);
        const auto* face = getDocument()->getElementAs<SketchPlane>(plane);
        if (face && indices.count(getGroupHelper()->getMemberIndex(face->getRefElemId_())))
            signs.insert(index);
    }
    return signs;
}

// Planes that are only used by these elements aren't required by the outer group either.
static kvo::Set<ElementId> withInnerMembers(const ADocument& doc, const kvo::Set<ElementId>& members) {
    kvo::Set<ElementId> all = withMembersOfGroups(&doc, members);
    all.insert(members.begin(), members.end());
    return all;
}

// Groups that are held from outside only follow modifications.
Err ElementGroup::updateOtherGroups(const Modification* modification) {
    ADocument* doc = getDocument();
    kvo::Map<ElementId, const Element*> former = CommitRounds::getFormerElements(*doc);
    if (modification)
        for (const auto& [id, member] : modification->members)
            former[id] = member.get();
    if (!getFamilyId().isValid()) {  // elements that depend on a changed member are members, too
        const RegenerateOptions options("ElementGroup::updateOtherGroups");
        doc->regenerate(options);
        doc->getAfterExecutionQueue().run();  // creates supports for a longer handrail, and moves signs to new faces
        doc->regenerate(options);
    }
    kvo::Set<ElementId> known;
    Arr<ElementId> openings;
    for (const auto& [index, id] : m_members) {
        if (!modification || modification->texts.count(index))
            known.insert(id);
        else
            openings.append(withInserts(*doc, {id}));
    }
    const Arr<int> belongings = addWithDependents(openings, withInnerMembers(*doc, known));
    const kvo::Set<int> unchanged =
        modification && belongings.empty() ? findUnchanged(modification->texts) : kvo::Set<int>();
    std::vector<std::unique_ptr<GroupUpdate>> updates;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* other = static_cast<ElementGroup*>(it.getElement());
        if (other == this || other->getTypeId() != getTypeId() || (!modification && other->isHeldFromOutside()))
            continue;
        kvo::Set<ElementId> theirs;
        other->getGroupHelper()->insertMemberIds(&theirs);
        // Elements that the other group has created itself are replaced with twins of those in this group.
        other->addWithDependents({}, withInnerMembers(*doc, theirs));
        updates.push_back(std::make_unique<GroupUpdate>(*other, *this, former, unchanged));
        if (modification)
            updates.back()->keepRises(modification->rises);
        if (const Err err = updates.back()->run())
            return err;
    }
    return GroupUpdate::findAllCarriers(updates);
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
    if (isHeldFromOutside())
        return true;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* other = static_cast<const ElementGroup*>(it.getElement());
        if (other->getTypeId() == getTypeId() && (it.elementId() < getId() || other->isHeldFromOutside()))
            return false;
    }
    return true;
}

Err ElementGroup::passOnMoves(bool* hasMoved) {
    if (isBeingModified() || !isLeading())
        return Err_Success;
    std::string all;
    for (const auto& [index, text] : describeMembers())
        all += text;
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
