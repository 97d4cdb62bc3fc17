// Updates the other groups of a type when one of them was modified.
#include "Gathra/ElementGroup.h"

#include "Gathra/GroupMembers.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Instances/TwinCarriers.h"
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
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/PendingState.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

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

Err ElementGroup::beginModification() {
    if (isBeingModified())
        return Err_Failure;
    const EarlierCalls::Whole call(getDocument());
    const auto modification = std::make_shared<Modification>();
    modification->texts = describeMembers();
    for (const auto& [index, id] : m_members)
        modification->members[id].reset(getDocument()->copyElement(id).release());
    for (const ElementId id : withMembersOfGroups(getDocument(), {getId()}))  // members, including nested ones
        if (getDocument()->getElementAs<ElementGroup>(id))
            modification->members[id].reset(getDocument()->copyElement(id).release());
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* group = static_cast<const ElementGroup*>(it.getElement());
        if (group->getTypeId() == getTypeId())
            for (const auto& [index, id] : group->m_members)
                if (double height = 0.0; asKindOf<const InsertableInst>(getDocument()->getElement(id)) &&
                                         findHeightParam(*getDocument()->getElement(id), &height).isValid())
                    modification->heights[id] = height;
    }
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
// by being built into them, or if another group has lost a member, which is now created again.
kvo::Set<int> ElementGroup::findUnchanged(const std::map<int, std::string>& before) const {
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* other = static_cast<const ElementGroup*>(it.getElement());
        if (other->getTypeId() == getTypeId() && std::ranges::any_of(before, [&](const auto& member) {
                return m_members.count(member.first) && !other->m_members.count(member.first);
            }))
            return {};
    }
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

// Members of the other group that were already missing in this one before the modification, because their wall, level
// or design option had been deleted. The other group keeps them where they are, with their planes.
kvo::Set<int> ElementGroup::findMembersLostBefore(const Modification& modification, const ElementGroup& other) const {
    const ADocument* doc = getDocument();
    const auto wasLost = [&](int index) { return !m_members.count(index) && !modification.texts.count(index); };
    Arr<ElementId> lost;
    for (const int index : other.m_drawn)
        if (wasLost(index))
            lost.push_back(other.m_members.at(index));
    const kvo::Set<ElementId> all = withCopyChildren(*doc, lost);
    const auto isLost = [&](ElementId id) { return all.count(id) != 0; };
    kvo::Set<int> indices;
    for (const auto& [index, id] : other.m_members)
        if ((wasLost(index) && isLost(id)) || (!lost.empty() && doc->getElementAs<SketchPlane>(id) &&
                                               std::ranges::any_of(ElemDepFunctions::getChildren(doc, id), isLost)))
            indices.insert(index);
    return indices;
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
    m_heightsBefore.clear();
    if (modification) {
        m_heightsBefore = modification->heights;
        for (const auto& [id, member] : modification->members)
            former[id] = member.get();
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
        if (!modification || modification->texts.count(index))
            known.insert(id);
        else
            openings.append(withInserts(*doc, {id}));
    }
    const Arr<int> belongings = addWithDependents(openings, withInnerMembers(*doc, known));
    const kvo::Set<int> unchanged =
        modification && belongings.empty() ? findUnchanged(modification->texts) : kvo::Set<int>();
    Arr<ElementId> others;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* other = static_cast<ElementGroup*>(it.getElement());
        if (other == this || other->getTypeId() != getTypeId() || (!modification && other->isHeldFromOutside()))
            continue;
        kvo::Set<ElementId> theirs;
        other->getGroupHelper()->insertMemberIds(&theirs);
        // Elements that the other group has created itself are replaced with twins of those in this group.
        other->addWithDependents({}, withInnerMembers(*doc, theirs));
        kvo::Set<int> staying = unchanged;
        if (modification)
            staying.merge(findMembersLostBefore(*modification, *other));
        if (const Err err = other->follow(*this, former, staying))
            return err;
        others.push_back(other->getId());
        for (const int index : belongings)
            if (Element* twin = doc->getElement(other->m_members[index]))
                if (MemberOwner* owner = MemberOwner::getOwnerOf(twin))
                    owner->takeBack(twin);
    }
    return findCarriersOf(doc, others, *this, unchanged);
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
    std::uint64_t sum = 14695981039346656037u;  // stored, so it must be the same on every machine
    for (const auto& [index, text] : describeMembers())
        for (const char letter : text)
            sum = (sum ^ static_cast<unsigned char>(letter)) * 1099511628211u;
    const auto now = static_cast<std::int64_t>(sum);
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

static const ElementGroup* findFormerGroup(const kvo::Map<ElementId, const Element*>& former, ElementId id) {
    const Element* const* group = kvo::find(former, id);
    return group ? asKindOf<const ElementGroup>(*group) : nullptr;
}

// Deleting a group normally keeps its members. Those of a twin are deleted with it, unless the members of the original
// group still exist without it. `kept` gets these members and their twins.
static void addWithRemovedMembers(const ADocument& doc, ElementId id, const ElementId* original,
                                  const kvo::Map<ElementId, const Element*>& former, Arr<ElementId>* gone,
                                  kvo::Map<ElementId, ElementId>* kept) {
    gone->push_back(id);
    const auto* group = doc.getElementAs<ElementGroup>(id);
    const ElementGroup* formerGroup = group && original ? findFormerGroup(former, *original) : nullptr;
    if (!formerGroup)
        return;
    for (const auto& [index, member] : group->getMembers())
        if (const ElementId* its = kvo::find(formerGroup->getMembers(), index); !its)
            continue;
        else if (doc.getElement(*original) || !doc.getElement(*its))
            addWithRemovedMembers(doc, member, its, former, gone, kept);
        else
            (*kept)[*its] = member;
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

}  // namespace

// Copies the other group's members; existing twins keep their ids.
Err ElementGroup::follow(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                         const kvo::Set<int>& unchanged) {
    ADocument* doc = getDocument();
    const Opened opened(&m_isUpdating);
    preTouch();
    const OtherInserts others(doc, getId());
    followLevels(source, former);
    noteOwnHosts(source, former);
    Arr<ElementId> gone;
    kvo::Map<ElementId, ElementId> kept;
    const ElementGroup* formerSource = findFormerGroup(former, source.getId());
    for (const auto& [index, id] : m_members) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        if (source.m_members.count(index) == 0 && !unchanged.count(index) &&
            !(plane && plane->getSketchId_().isValid()))  // deleted with its sketch
            addWithRemovedMembers(*doc, id, formerSource ? kvo::find(formerSource->m_members, index) : nullptr, former,
                                  &gone, &kept);
    }
    doc->deleteElementsAndChildren(gone);
    for (const auto& [original, id] : kept)
        if (const int index = source.getGroupHelper()->getMemberIndex(original); index >= 0) {
            m_members[index] = id;
            doc->getElement(id)->setGroupId(getId());
        }

    const kvo::Map<ElementId, ElementId> twins = findTwins(source);
    LevelPartners levels = findLevelPartners(*doc, twins, former);
    if (levels.empty())
        levels = followInnerLevels(source, former);
    const ElementId level = source.getLevelId(), ownLevel = getLevelId();
    if (levels.empty() && level.isValid() && ownLevel.isValid())
        levels[level] = ownLevel;
    const Trf toHere = m_trf * source.m_trf.invert();
    kvo::Set<ElementId> before;
    getGroupHelper()->insertMemberIds(&before);
    if (const Err err = moveInnerGroups(source, former, toHere))
        return err;
    TwinIds ownFaces = findOwnFaces(*doc, findTwins(source), former);
    kvo::Set<ElementId> staying;
    for (const int index : unchanged)
        if (const ElementId* id = kvo::find(m_members, index))
            staying.insert(*id);
    std::erase_if(ownFaces, [&](const auto& face) { return !staying.insert(face.first).second; });
    if (const Err err = copyMembers(source, former, unchanged))
        return err;
    settleTwins(source, before);
    std::erase_if(m_drawn, [&](int index) { return source.m_members.count(index) != 0; });
    m_drawn.insert(source.m_drawn.begin(), source.m_drawn.end());
    kvo::Set<ElementId> moved = detachFromFaces(doc, findTwins(source), staying);
    const kvo::Set<ElementId> wanted = getMoved();
    for (const auto& [index, id] : m_members)
        if (wanted.count(id) && !unchanged.count(index) && !(doc->getElementAs<ElementGroup>(id) && before.count(id)))
            moved.insert(id);
    const Trf way = getTransformFrom(source, levels);
    kvo::Set<ElementId> carriers;  // the twins are still hosted by those of the source
    for (const int index : unchanged)
        if (const ElementId* id = kvo::find(source.m_members, index))
            carriers.insert(*id);
    kvo::Set<ElementId> all = moved;
    for (const auto& [original, twin] : findTwinsAround(source))
        all.insert(twin);
    // The walls of inner groups are in place already. Otherwise a rotated or mirrored wall would leave its corner.
    for (const ElementId id : withMembersOfGroups(doc, before))
        if (!before.count(id) && doc->getElementAs<VWall>(id))
            all.insert(id);
    if (const Err err = transformToStorey(
            doc, moved, {way, toHere.getOrigin().z, levels, m_aboveLevels - source.m_aboveLevels, carriers}, &all))
        return err;
    if (const Err err = returnToFaces(doc, findTwins(source), way, ownFaces))
        return err;
    others.rise();
    if (levels.empty()) {
        // Pipes and roofs find their levels later. These only count if both are equally high above them.
        levels = findLevelPartners(*doc, findTwins(source), {});
        const double above = levels.empty() ? 0.0 : toHere.getOrigin().z - getRise(*doc, levels);
        m_aboveLevels = source.m_aboveLevels + above;
    }
    return Err_Success;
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

// Nested groups manage their own members; this group only determines their position. They may have been added after the
// heights of levels had changed, so they only rise as far as the originals have been raised.
Err ElementGroup::moveInnerGroups(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                                  const Trf& toHere) {
    ADocument* doc = getDocument();
    for (const auto& [original, id] : findTwins(source)) {
        const auto* inner = doc->getElementAs<ElementGroup>(original);
        auto* twin = doc->getElementAs<ElementGroup>(id);
        if (!inner || !twin)
            continue;
        const ElementGroup* before = getFamilyId().isValid() ? nullptr : findFormerGroup(former, original);
        const double tooHigh = before ? (toHere * before->m_trf * twin->m_trf.invert()).getOrigin().z : 0.0;
        const Trf way = Trf::translation({0.0, 0.0, -tooHigh}) * toHere * inner->m_trf * twin->m_trf.invert();
        // If it stays, its signs must follow their wall, which may get thicker.
        if (const Err err = way.isIdentity() ? Err_Success : twin->transformGroup(way, nullptr))
            return err;
    }
    return Err_Success;
}

static void addWithMembers(const ADocument& doc, ElementId id, kvo::Set<ElementId>* all) {
    all->insert(id);
    if (const auto* group = doc.getElementAs<ElementGroup>(id))
        for (const auto& [index, member] : group->getMembers())
            addWithMembers(doc, member, all);
}

// Elements on such a plane are not recreated, and would be moved twice if the plane were replaced.
bool ElementGroup::isPlaneOfInnerGroups(ElementId id) const {
    const Arr<ElementId> users = getDocument()->getElementAs<SketchPlane>(id)
                                     ? ElemDepFunctions::getChildren(getDocument(), id)
                                     : Arr<ElementId>();
    return !users.empty() && std::none_of(users.begin(), users.end(), [this](ElementId user) {
        return getGroupHelper()->getMemberIndex(user) >= 0;
    });
}

// New nested groups are copied with their members, which may be hosted by members of this group.
Err ElementGroup::copyMembers(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                              const kvo::Set<int>& unchanged) {
    ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> twins = findTwinsAround(source);
    twins[source.getId()] = getId();
    kvo::Set<ElementId> originals;
    for (const auto& [index, id] : source.m_members) {
        if (const auto found = m_members.find(index); found != m_members.end())
            twins[id] = found->second;
        if (!m_members.count(index))
            addWithMembers(*doc, id, &originals);
        else if (!doc->getElementAs<ElementGroup>(id) && !unchanged.count(index) && !source.isPlaneOfInnerGroups(id))
            originals.insert(id);
    }
    // An in-place component moves with its entire content, including copies of walls that belong to an outer group.
    for (const ElementId id : kvo::Set<ElementId>(originals))
        if (const auto* family = doc->getElementAs<FamilyBase>(id); family && family->isInPlace())
            for (const ElementId part : family->getContents().getIds())
                if (twins.count(part))
                    originals.insert(part);
    if (const Err err = updateTwins(doc, originals, &twins, former))
        return err;
    preTouch();
    for (const auto& [index, id] : source.m_members)
        m_members[index] = twins[id];
    doc->getRegenDependencyIndex().markFollowersChanged(getId());
    return Err_Success;
}
