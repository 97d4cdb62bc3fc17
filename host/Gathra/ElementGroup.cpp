#define A_SOURCE "Gathra\\ElementGroup"
#include "Gathra/ElementGroup.h"

#include "Formex/Plane.h"
#include "Gathra/CarriersAfterMove.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/LinkRings.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Helpers/WholeMoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Project/Wholes.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

A_CLASS_DEF(GroupType, ElementType, A_CREATE)
A_FIELDS(GroupType, 1, A_F(m_nextIndex))
A_CLASS_DEF(ElementGroup, Element, A_CREATE)
A_FIELDS(ElementGroup, 1, A_F(m_members), A_F(m_drawn), A_F(m_trf), A_F(m_aboveLevels), A_F(m_lastMembers))

int GroupType::takeNextIndex() {
    preTouch();
    return m_nextIndex++;
}

namespace {

class ElementGroupHelper : public GroupHelper {
public:
    using GroupHelper::GroupHelper;
    void insertMemberIds(kvo::Set<ElementId>* ids) const override {
        for (const auto& [index, id] : group()->getMembers())
            ids->insert(id);
    }
    bool isLeftBehind(ElementId memberId) const override { return group()->isLeftBehind(memberId); }
    int getMemberIndex(ElementId memberId) const override {
        for (const auto& [index, id] : group()->getMembers())
            if (id == memberId)
                return index;
        return -1;
    }
    ElementId getMemberIdFromIndex(int index) const override {
        const auto found = group()->getMembers().find(index);
        return found == group()->getMembers().end() ? ElementId() : found->second;
    }
    bool addMember(ElementId id) override { return group()->addMember(id); }
    bool removeMember(ElementId id) override { return group()->removeMember(id); }
    bool isBeingModified() const override { return group()->isBeingModified(); }
    bool followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf) override {
        return group()->followCarriers(moved, trf);
    }

private:
    ElementGroup* group() const { return static_cast<ElementGroup*>(getElement()); }
};

// A group moves by its members, and remembers where it went.
class ElementGroupMoveHelper : public WholeMoveHelper {
public:
    using WholeMoveHelper::WholeMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms);
    }
    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return static_cast<ElementGroup*>(getElement())->transformGroup(trf, atoms, &moved);
    }
};

class ElementGroupPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    void insertMembers(kvo::Set<ElementId>* ids) const override {
        for (const auto& [index, id] : static_cast<const ElementGroup*>(getElement())->getMembers())
            ids->insert(id);
    }
};

// The group changes its members itself.
class Opened {
public:
    explicit Opened(bool* flag) : m_flag(flag), m_before(std::exchange(*flag, true)) {}
    ~Opened() { *m_flag = m_before; }
    Opened(const Opened&) = delete;
    Opened& operator=(const Opened&) = delete;

private:
    bool *m_flag, m_before;
};

}  // namespace

// ---- Making groups ------------------------------------------------------------------------------------------------

ElementGroup::ElementGroup() = default;
ElementGroup::ElementGroup(ADocument* doc, ElementId typeId, const Trf& trf) : Element(doc), m_trf(trf) {
    changeTypeIdInternal(typeId, nullptr, false);
}
ElementGroup::~ElementGroup() = default;

Err ElementGroup::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    if (!m_members.empty() && newTypeId != getTypeId())
        return Err_InvalidInput;
    return Element::changeTypeIdImpl(newTypeId, out, resetDoorFlip);
}

Err ElementGroup::move(const double* vector, Arr<Atom>* atoms) {
    return transformGroup(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

// Skylights and other holes belong to the roof in which they were drawn.
static Arr<ElementId> withOpenings(const ADocument& doc, const Arr<ElementId>& ids) {
    Arr<ElementId> all = ids;
    for (const ElementId id : ids)
        for (const ElementId child :
             asKindOf<const HostObj>(doc.getElement(id)) ? ElemDepFunctions::getChildren(&doc, id) : Arr<ElementId>())
            if (const auto* opening = doc.getElementAs<Opening>(child);
                opening && opening->getHostId() == id && !all.contains(child))
                all.push_back(child);
    return all;
}

ElementGroup* ElementGroup::create(ADocument* doc, const Arr<ElementId>& ids, const AString& name) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    for (ElementId id : ids)
        if (const Element* element = doc->getElement(id);
            !element || element->getGroupId().isValid() ||
            (module && !module->canCopyElementIntoFamily(element, nullptr)))
            return nullptr;
    if (ids.empty() || !canHaveTwins(*doc, ids))
        return nullptr;
    auto* type = new GroupType(doc, name);
    doc->addSymbol(type, ElementId());
    auto* group = new ElementGroup(doc, type->getId(), Trf());
    doc->addElement(group);
    group->takeInWithBelongings(withOpenings(*doc, ids), {});
    const ElementId option = doc->getElement(ids[0])->getDesignOptionId();
    if (std::all_of(ids.begin(), ids.end(),
                    [&](ElementId id) { return doc->getElement(id)->getDesignOptionId() == option; }))
        group->setDesignOptionId(option);
    return group;
}

// With the members of rows and assemblies.
kvo::Set<ElementId> ElementGroup::getMoved() const {
    kvo::Set<ElementId> drawn, members;
    for (const auto& [index, id] : m_members) {
        members.insert(id);
        if (m_drawn.count(index))
            drawn.insert(id);
    }
    kvo::Set<ElementId> moved = withPlacingElements(getDocument(), drawn);
    std::erase_if(moved, [&](ElementId id) { return members.count(id) == 0; });
    return moved;
}

// New twins of members of another group are in this one's design option, and are demolished with it if the originals
// are with theirs.
void ElementGroup::settleTwins(const ElementGroup& source, const kvo::Set<ElementId>& former) {
    for (Element* member : getMembersInBuilding(*this)) {
        if (former.count(member->getId()))
            continue;
        member->setDesignOptionId(getDesignOptionId());
        if (getCreatedPhaseId().isValid() && member->getCreatedPhaseId() == source.getCreatedPhaseId())
            member->setPhaseCreated_(getCreatedPhaseId());
        if (member->getDemolishedPhaseId() == source.getDemolishedPhaseId())
            member->setPhaseDemolished_(getDemolishedPhaseId());
    }
}

bool ElementGroup::addMember(ElementId id) {
    Element* element = getDocument()->getElement(id);
    auto* type = getDocument()->getElementAs<GroupType>(getTypeId());
    if (!element || !type || element->getGroupId().isValid() || !element->getPasteHelper()->canGroupElement(nullptr))
        return false;
    for (const Element* outer = this; outer; outer = getDocument()->getElement(outer->getGroupId()))
        if (outer == element)
            return false;  // a group inside itself
    preTouch();
    const int index = type->takeNextIndex();
    m_members[index] = id;
    m_drawn.insert(index);
    element->setGroupId(getId());
    return true;
}

// The elements, and what belongs to them and to the members: the sketch of a floor, the supports that a longer handrail
// has got, the panes beside a new grid line. These move with their owners, and are returned. Known members that have
// gone over to a new face leave its plane out, as their twins find their own.
Arr<int> ElementGroup::takeInWithBelongings(const Arr<ElementId>& ids, const kvo::Set<ElementId>& known) {
    const kvo::Set<ElementId> drawn(ids.begin(), ids.end());
    Arr<ElementId> owners = ids;
    for (const auto& [index, id] : m_members)
        owners.push_back(id);
    const auto isPlaneOfKnown = [&](ElementId id) {
        const Arr<ElementId> users = getDocument()->getElementAs<SketchPlane>(id) && !known.empty()
                                         ? ElemDepFunctions::getChildren(getDocument(), id)
                                         : Arr<ElementId>();
        return !users.empty() &&
               std::all_of(users.begin(), users.end(), [&](ElementId user) { return known.count(user) != 0; });
    };
    Arr<int> belongings;
    for (const ElementId id : withCopyChildren(*getDocument(), owners))
        if (!isPlaneOfKnown(id) && addMember(id) && !drawn.count(id)) {
            belongings.push_back(m_members.rbegin()->first);
            m_drawn.erase(belongings.back());
        }
    return belongings;
}

// Taken out of one group only, it would be missing there, and come back with the next change of another.
bool ElementGroup::removeMember(ElementId id) {
    if (!m_isBeingModified || !forgetMember(id))
        return false;
    const Arr<ElementId> removed = withOpenings(*getDocument(), {id});
    Arr<ElementId> left;
    for (const int index : m_drawn)
        if (!removed.contains(m_members.at(index)))
            left.push_back(m_members.at(index));
    const kvo::Set<ElementId> needed = withCopyChildren(*getDocument(), left);
    for (const ElementId part : withCopyChildren(*getDocument(), removed))  // such as its sketch
        if (!needed.count(part))
            forgetMember(part);
    return true;
}

bool ElementGroup::forgetMember(ElementId id) {
    const int index = getGroupHelper()->getMemberIndex(id);
    if (index < 0)
        return false;
    preTouch();
    m_members.erase(index);
    m_drawn.erase(index);
    if (Element* element = getDocument()->getElement(id))
        element->setGroupId(ElementId());
    return true;
}

ElementGroup* ElementGroup::place(const Trf& trf) {
    ElementGroup* group = placeMembers(trf);
    if (!group || findCarriersOf(getDocument(), {group->getId()}, *this, {}) == Err_Success)
        return group;
    group->deleteWithMembers();
    return nullptr;
}

// They still hang on what carries the originals.
ElementGroup* ElementGroup::placeMembers(const Trf& trf) {
    if (!isUsablePlacement(trf * m_trf))
        return nullptr;
    ADocument* doc = getDocument();
    auto* group = new ElementGroup(doc, getTypeId(), trf * m_trf);
    doc->addElement(group);
    takePhasesOf(group, *this);
    if (const DesignOptionMgr* options = DesignOptionMgr::get(doc))
        options->takeIn(group);
    if (group->follow(*this, {}) == Err_Success)
        return group;
    group->deleteWithMembers();
    return nullptr;
}

void ElementGroup::deleteWithMembers() {
    kvo::Set<ElementId> all{getId()};
    getGroupHelper()->insertMemberIds(&all);
    getDocument()->deleteElementsAndChildren(all);
}

// Groups that a damaged file puts into each other: one of them stands alone again.
static bool repairNesting(ADocument* doc) {
    kvo::Map<ElementId, ElementId> outer;
    for (ElemIter it(*doc, ElementGroup::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const ElementId id = it.getElement()->getGroupId(); id.isValid())
            outer[it.elementId()] = id;
    const auto cut = [&](ElementId id) {
        if (auto* around = doc->getElementAs<ElementGroup>(outer[id]))
            around->forgetMember(id);
        doc->getElement(id)->setGroupId(ElementId());
    };
    return cutLinkRings(outer, cut, "groups that contain each other");
}
static const RegisterLoadRepair kRepairNesting(repairNesting);

static bool forgetMissingMembers(ADocument* doc) {
    return forgetMissingElements(doc, ElementGroup::s_GetARunTimeClass(), "groups");
}
static const RegisterLoadRepair kForgetMissingMembers(forgetMissingMembers);

// ---- Members are alike ------------------------------------------------------------------------------------------

namespace {

constexpr FailureDefinitionId kMembersAreAlike{"5C7D3F0E-2A6B-4E0B-8C1D-60B3A95E7F14"};
const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kMembersAreAlike, FailureSeverity::Error, {"String_Gathra_MembersAreAlike", 60611}, A_SOURCE, __LINE__);

// A wall that was dragged by its end. Ends that are joined follow what stands beside the group, in each place another.
bool isReshaped(const Element& before, const Element& now) {
    const CurveDriver* drivers[] = {before.getCurveDriver(), now.getCurveDriver()};
    if (!asKindOf<const VWall>(&now) || !drivers[0] || !drivers[0]->getCurve() || !drivers[1]->getCurve())
        return false;
    const auto isElsewhere = [&](double place) {
        const XYZ way = drivers[1]->getCurve()->getPoint(place) - drivers[0]->getCurve()->getPoint(place);
        return std::hypot(way.x, way.y) > kVecTolerance;
    };
    const auto isOutside = [&](const EndInfo& joined) {
        const Element* other = now.getDocument()->getElement(joined.getElementId());
        return !other || other->getGroupId() != now.getGroupId();
    };
    bool isAnyEndElsewhere = false;
    for (const int end : {0, 1}) {
        if (!isElsewhere(end))
            continue;
        isAnyEndElsewhere = true;
        Arr<EndInfo> joined;
        for (const CurveDriver* driver : drivers)
            driver->getElemsAtControlJoin(end, &joined);
        if (std::none_of(joined.begin(), joined.end(), isOutside))
            return true;
    }
    return !isAnyEndElsewhere && isElsewhere(0.5);
}

// What is set on members of groups that nobody modifies would be lost with the next change of another group.
void checkMembers(ADocument* doc) {
    const auto former = CommitRounds::getFormerElements(*doc);
    kvo::Set<ElementId> changed;
    for (const auto& [id, before] : former) {
        const Element* member = doc->getElement(id);
        const ElementId groupId = member ? member->getGroupId() : ElementId();
        if (!before || !groupId.isValid() || member->isInAFamily() || before->getGroupId() != groupId ||
            former.count(groupId) || !doc->getElement(before->getTypeId()))
            continue;
        if (RegisterSettings::areOthers({*before, *member, {}}) || isReshaped(*before, *member))
            changed.insert(id);
    }
    if (!changed.empty())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kMembersAreAlike, changed)));
}

const RegisterCommitCheck kCheckMembers(checkMembers);

}  // namespace

// ---- Changes ------------------------------------------------------------------------------------------------------

std::map<int, std::string> ElementGroup::describeMembers() const {
    std::map<int, std::string> texts;
    for (const auto& [index, id] : m_members)
        if (const Element* element = getDocument()->getElement(id))
            texts[index] = ObjectWriter().write(*element);
    return texts;
}

// Above its level. None for what has no such height.
static ElementId findHeightParam(const Element& element, double* height) {
    for (const ElementId id : {INSTANCE_ELEVATION_PARAM, INSTANCE_SILL_HEIGHT_PARAM})
        if (const Owner<ParameterValue> value = element.getParameterValue(id); value && value->isDouble()) {
            *height = value->asDouble();
            return id;
        }
    return ElementId();
}

Err ElementGroup::beginModification() {
    if (m_isBeingModified)
        return Err_Failure;
    preTouch();  // or nobody would tell the group when the change is taken back
    m_isBeingModified = true;
    m_before = describeMembers();
    m_heightsBefore.clear();
    for (const auto& [index, id] : m_members)
        if (double height = 0.0; asKindOf<const InsertableInst>(getDocument()->getElement(id)) &&
                                 findHeightParam(*getDocument()->getElement(id), &height).isValid())
            m_heightsBefore[index] = height;
    return Err_Success;
}

void ElementGroup::fieldsReplaced_() {
    m_isBeingModified = false;
    m_before.clear();
    std::erase_if(m_drawn, [this](int index) { return m_members.count(index) == 0; });  // of a damaged file
    Element::fieldsReplaced_();
}

Err ElementGroup::finishModification() {
    if (!m_isBeingModified)
        return Err_Failure;
    RegisterSettledCheck::callThoseThatChangeMembers(getDocument());
    m_isBeingModified = false;
    const std::map<int, std::string> before = std::move(m_before);
    m_before.clear();
    return before == describeMembers() ? Err_Success : letOthersFollow(true, &before);
}

// Members of which the others have no need to be made anew. What is built into others, or carries them, changes these
// too: then there are none.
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

Err ElementGroup::letOthersFollow(bool alsoHeld, const std::map<int, std::string>* before) {
    ADocument* doc = getDocument();
    const auto former = CommitRounds::getFormerElements(*doc);
    if (!getFamilyId().isValid()) {  // what follows a changed member is a member, too
        const RegenerateOptions options("ElementGroup::letOthersFollow");
        doc->regenerate(options);
        doc->getAfterExecutionQueue().run();  // a longer handrail gets its supports, a sign goes over to a new face
        doc->regenerate(options);
    }
    kvo::Set<ElementId> known;
    Arr<ElementId> openings;
    for (const auto& [index, id] : m_members) {
        if (!before || before->count(index))
            known.insert(id);
        else
            openings.append(withOpenings(*doc, {id}));
    }
    const Arr<int> belongings = takeInWithBelongings(openings, known);
    const kvo::Set<int> unchanged = before && belongings.empty() ? findUnchanged(*before) : kvo::Set<int>();
    Arr<ElementId> others;
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        auto* other = static_cast<ElementGroup*>(it.getElement());
        if (other == this || other->getTypeId() != getTypeId() || (!alsoHeld && other->isHeldFromOutside()))
            continue;
        kvo::Set<ElementId> theirs;
        other->getGroupHelper()->insertMemberIds(&theirs);
        other->takeInWithBelongings({}, theirs);  // what it made by itself: it gets twins of those that are here
        if (const Err err = other->follow(*this, former, unchanged))
            return err;
        others.push_back(other->getId());
        for (const int index : belongings)
            if (Element* twin = doc->getElement(other->m_members[index]))
                if (MemberOwner* owner = MemberOwner::getOwnerOf(twin))
                    owner->takeBack(twin);
    }
    return findCarriersOf(doc, others, *this, unchanged);
}

// Whether a dimension ties a member to something else.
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
        const int numRefs = dimension->getNumWitnessRefs(evaluator);
        int numInside = 0;
        for (int i = 0; i < numRefs; ++i) {
            const GeomRef* ref = dimension->getWitnessRef(evaluator, i)->getDefiningGeomRef();
            numInside += ref && members.count(ref->getElementId());
        }
        if (numInside > 0 && numInside < numRefs)
            return true;
    }
    return false;
}

Err ElementGroup::passOnMoves(bool* hasMoved) {
    if (m_isBeingModified || !isHeldFromOutside())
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
    m_heightsBefore.clear();
    if (hasMoved)
        *hasMoved = true;
    return letOthersFollow(false);
}

namespace {
class PassOnMovesCallback : public AfterExecutionCallback {
public:
    explicit PassOnMovesCallback(ElementId group) : m_groupId(group) {}
    Err operator()(ADocument* doc) const override {
        auto* group = doc->getElementAs<ElementGroup>(m_groupId);
        return group ? group->passOnMoves() : Err_Success;
    }

private:
    ElementId m_groupId;
};
}  // namespace

// Other groups cannot be changed while the document regenerates.
Err ElementGroup::finishOrGetParents(Arr<Atom>* parents) {
    if (getFamilyId().isValid() && parents)
        for (const auto& [index, id] : m_members)
            parents->push_back(Atom(AtomType::Finish, id));
    else if (getFamilyId().isValid())
        getDocument()->postAfterExecutionCallback(new PassOnMovesCallback(getId()), nullptr);
    return Element::finishOrGetParents(parents);
}

// Takes over the other group's members: those that are here keep their ids.
Err ElementGroup::follow(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                         const kvo::Set<int>& unchanged) {
    ADocument* doc = getDocument();
    const Opened opened(&m_isBeingModified);
    preTouch();
    Arr<ElementId> gone;
    for (const auto& [index, id] : m_members)
        if (source.m_members.count(index) == 0)
            gone.push_back(id);
    doc->deleteElementsAndChildren(gone);

    const kvo::Map<ElementId, ElementId> twins = findTwins(source);
    const LevelPartners levels = findLevelPartners(*doc, twins, former);
    const Trf toHere = m_trf * source.m_trf.invert();
    kvo::Set<ElementId> before;
    getGroupHelper()->insertMemberIds(&before);
    if (const Err err = followInnerGroups(source, toHere))
        return err;
    const kvo::Map<ElementId, ElementId> ownFaces = findFacesOutside(source, former, unchanged);
    noteOwnHosts(source, former);
    if (const Err err = copyMembers(source, former, unchanged))
        return err;
    settleTwins(source, before);
    m_drawn = source.m_drawn;
    kvo::Set<ElementId> moved = leaveFaces(source, unchanged, ownFaces);
    const kvo::Set<ElementId> wanted = getMoved();
    for (const auto& [index, id] : m_members)
        if (wanted.count(id) && !doc->getElementAs<ElementGroup>(id) && !unchanged.count(index))
            moved.insert(id);
    const Trf way = getWayFrom(source, levels);
    if (const Err err = transformToStorey(doc, moved, way, levels, m_aboveLevels - source.m_aboveLevels))
        return err;
    if (const Err err = returnToFaces(source, way, ownFaces))
        return err;
    if (twins.empty())
        m_aboveLevels = source.m_aboveLevels + toHere.getOrigin().z - source.getRiseOfLevels(findTwins(source));
    return Err_Success;
}

// The work plane of a member, and the element whose face it is; neither for what stands on levels or within the group.
static std::pair<ElementId, ElementId> findFaceOutside(const ElementGroup& group, const Element* member) {
    ElementId id;
    const SketchHelper* helper = member ? member->getSketchHelper() : nullptr;
    const auto* plane = helper && !helper->getSketch() && helper->hasWorkPlaneParam(&id)
                            ? group.getDocument()->getElementAs<SketchPlane>(id)
                            : nullptr;
    const Element* host = plane ? plane->getRefElem_() : nullptr;
    const bool isOutside = host && !asKindOf<const Level>(host) && group.getGroupHelper()->getMemberIndex(id) < 0;
    return isOutside ? std::pair(id, host->getId()) : std::pair(ElementId(), ElementId());
}

// What stands on a face of something else, such as a socket on the floor, stands on another one in each group. Whose
// original has gone over to a new face follows it.
kvo::Map<ElementId, ElementId> ElementGroup::findFacesOutside(const ElementGroup& source,
                                                              const kvo::Map<ElementId, const Element*>& former,
                                                              const kvo::Set<int>& unchanged) const {
    const ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> faces;
    for (const auto& [original, twin] : findTwins(source)) {
        if (unchanged.count(source.getGroupHelper()->getMemberIndex(original)))
            continue;
        const Element* const* before = kvo::find(former, original);
        const auto [own, ownHost] = findFaceOutside(*this, doc->getElement(twin));
        const auto [now, host] = findFaceOutside(source, doc->getElement(original));
        const ElementId formerHost = before ? findFaceOutside(source, *before).second : host;
        if (own.isValid() && now.isValid() && (formerHost == host || !formerHost.isValid()))
            faces[twin] = own;
    }
    return faces;
}

// A door or shelf that stands in a wall outside of the group stays in it when the wall of its original has moved.
void ElementGroup::noteOwnHosts(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former) {
    const ADocument* doc = getDocument();
    const auto getHost = [&](const Element* element) {
        const auto* insert = asKindOf<const InsertableInst>(element);
        return insert ? insert->getHostId2Cut() : ElementId();
    };
    m_ownHosts.clear();
    m_ownRises.clear();
    for (const auto& [original, twin] : findTwins(source)) {
        const Element* const* before = kvo::find(former, original);
        const ElementId own = getHost(doc->getElement(twin)), host = getHost(doc->getElement(original));
        if (own.isValid() && own != host && getGroupHelper()->getMemberIndex(own) < 0 &&
            (!before || !*before || getHost(*before) == host)) {
            m_ownHosts[twin] = own;
            const auto height = source.m_heightsBefore.find(source.getGroupHelper()->getMemberIndex(original));
            double ownHeight = 0.0;
            if (height != source.m_heightsBefore.end() && findHeightParam(*doc->getElement(twin), &ownHeight).isValid())
                m_ownRises[twin] = ownHeight - height->second;
        }
    }
}

// As high above them as the originals are above theirs.
Err ElementGroup::returnToFaces(const ElementGroup& source, const Trf& toHere,
                                const kvo::Map<ElementId, ElementId>& faces) {
    ADocument* doc = getDocument();
    for (const auto& [original, twin] : findTwins(source)) {
        const ElementId* own = kvo::find(faces, twin);
        ElementId theirs;
        if (!own || !WorkPlaneInterface::hasWorkPlaneParam(doc->getElement(original), &theirs) || theirs == *own)
            continue;
        const auto *plane = doc->getElementAs<SketchPlane>(*own),
                   *originalPlane = doc->getElementAs<SketchPlane>(theirs);
        if (!plane || !originalPlane)
            continue;
        const XYZ normal = plane->getZVector();
        const double left = vecDot(plane->getOrigin() - toHere.mapPoint(originalPlane->getOrigin()), normal);
        if (const Err err = transformTwins(doc, {twin}, Trf::translation(left * normal)))
            return err;
        if (const Err err = WorkPlaneInterface::setWorkPlaneParam(doc->getElement(twin), doc, *own))
            return err;
    }
    return Err_Success;
}

// What hangs on a face outside of the group leaves it like a pasted copy, on a plane that goes along. The planes are
// returned.
kvo::Set<ElementId> ElementGroup::leaveFaces(const ElementGroup& source, const kvo::Set<int>& unchanged,
                                             const kvo::Map<ElementId, ElementId>& ownFaces) {
    ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> planes;
    kvo::Set<ElementId> added;
    for (const auto& [original, twin] : findTwins(source)) {
        Element* element = doc->getElement(twin);
        const auto [face, host] = findFaceOutside(source, doc->getElement(original));
        if (!face.isValid() || ownFaces.count(twin) ||
            unchanged.count(source.getGroupHelper()->getMemberIndex(original)) || !asKindOf<const Instance>(element) ||
            asKindOf<const DatumPlane>(doc->getElement(host)))
            continue;
        ElementId& plane = planes[face];
        if (!plane.isValid()) {
            const Trf frame = doc->getElementAs<SketchPlane>(face)->getFrame();
            plane =
                doc->addElement(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId(), &frame));
            added.insert(plane);
        }
        WorkPlaneInterface::setWorkPlaneParam(element, doc, plane);
    }
    return added;
}

// Levels may have been raised since.
Trf ElementGroup::getWayFrom(const ElementGroup& source, const LevelPartners& levels) const {
    Trf way = m_trf * source.m_trf.invert();
    if (levels.empty() || !vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0}))
        return way;
    XYZ origin = way.getOrigin();
    origin.z =
        getRise(*getDocument(), levels.begin()->first, levels.begin()->second) + m_aboveLevels - source.m_aboveLevels;
    way.setOrigin(origin);
    return way;
}

// To what does each member belong now? What hangs on something that is no member, such as a shelf on a wall, hangs in
// each group on that which is there. Members of inner groups may hang on those of outer ones.
Err ElementGroup::findCarriers(const ElementGroup& source, const kvo::Set<int>& unchanged, bool isRegenerated,
                               bool* waits) {
    ADocument* doc = getDocument();
    const Opened opened(&m_isBeingModified);
    const kvo::Map<ElementId, ElementId> twins = findTwins(source);
    const Trf way = getWayFrom(source, findLevelPartners(*doc, twins, {}));
    kvo::Map<ElementId, ElementId> originals;
    for (const auto& [original, twin] : twins)
        if (!unchanged.count(source.getGroupHelper()->getMemberIndex(original)))
            originals[twin] = original;
    for (const auto& [twin, original] : originals) {
        Element* element = doc->getElement(twin);
        const auto* innerSource = doc->getElementAs<ElementGroup>(original);
        if (auto* inner = asKindOf<ElementGroup>(element); inner && innerSource) {
            if (const Err err = inner->findCarriers(*innerSource, {}, isRegenerated, waits))
                return err;
            continue;
        }
        if (!asKindOf<const Instance>(element))
            continue;
        FindNewHostArgs::IdMap hosts;
        const auto* insert = doc->getElementAs<InsertableInst>(original);
        if (const ElementId* own = kvo::find(m_ownHosts, twin); own && insert)
            hosts[insert->getHostId2Cut()] = *own;
        FindNewHostArgs args(doc, element, &hosts, nullptr, nullptr);
        args.setOriginals(&originals);
        args.setWay(&way, isRegenerated);
        args.setModifyElementsIfNoHostFound(false);
        if (const Err err = element->getPasteHelper()->replaceDummyParentsPublic(doc, {}, &args))
            return err;
        *waits |= args.waitsForRegeneration();
        const double* rise = isRegenerated ? nullptr : kvo::find(m_ownRises, twin);
        double height = 0.0;
        if (const ElementId param = rise && insert ? findHeightParam(*insert, &height) : ElementId(); param.isValid()) {
            const DoubleParameterValue own(height + *rise);
            element->setParameterValue(param, &own);
        }
    }
    return Err_Success;
}

Err ElementGroup::findCarriersOf(ADocument* doc, const Arr<ElementId>& groups, const ElementGroup& source,
                                 const kvo::Set<int>& unchanged) {
    for (const bool isRegenerated : {false, true}) {
        bool waits = false;
        for (const ElementId id : groups)
            if (const Err err =
                    doc->getElementAs<ElementGroup>(id)->findCarriers(source, unchanged, isRegenerated, &waits))
                return err;
        if (!waits || source.getFamilyId().isValid())
            break;
        doc->regenerate(RegenerateOptions("ElementGroup::findCarriersOf"));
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

// Between members and their twins: as far as the first that stand on levels.
double ElementGroup::getRiseOfLevels(const kvo::Map<ElementId, ElementId>& twins) const {
    const LevelPartners levels = findLevelPartners(*getDocument(), twins, {});
    return levels.empty() ? 0.0 : getRise(*getDocument(), levels.begin()->first, levels.begin()->second);
}

// Groups inside have members and twins of their own; only their place is this group's business.
Err ElementGroup::followInnerGroups(const ElementGroup& source, const Trf& toHere) {
    ADocument* doc = getDocument();
    for (const auto& [index, id] : source.m_members) {
        auto* inner = doc->getElementAs<ElementGroup>(id);
        if (!inner)
            continue;
        const auto found = m_members.find(index);
        const bool isNew = found == m_members.end();
        auto* twin = isNew ? inner->placeMembers(toHere) : doc->getElementAs<ElementGroup>(found->second);
        if (!twin)
            return Err_Failure;
        preTouch();  // anew: making and deleting elements asked this group what it refers to
        m_members[index] = twin->getId();
        twin->setGroupId(getId());
        if (const Err err =
                isNew ? Err_Success : twin->transformGroup(toHere * inner->m_trf * twin->m_trf.invert(), nullptr))
            return err;
    }
    return Err_Success;
}

Err ElementGroup::copyMembers(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                              const kvo::Set<int>& unchanged) {
    ADocument* doc = getDocument();
    kvo::Map<ElementId, ElementId> twins{{source.getId(), getId()}};
    kvo::Set<ElementId> originals;
    for (const auto& [index, id] : source.m_members) {
        if (const auto found = m_members.find(index); found != m_members.end())
            twins[id] = found->second;
        if (!doc->getElementAs<ElementGroup>(id) && (!unchanged.count(index) || !m_members.count(index)))
            originals.insert(id);
    }
    if (const Err err = updateTwins(doc, originals, &twins, former))
        return err;
    preTouch();
    for (const auto& [index, id] : source.m_members)
        m_members[index] = twins[id];
    return Err_Success;
}

Err ElementGroup::transformGroup(const Trf& trf, Arr<Atom>* atoms) { return transformGroup(trf, atoms, nullptr); }

Err ElementGroup::transformGroup(const Trf& trf, Arr<Atom>* atoms, const MovePickPredicate* moved) {
    if (!isUsablePlacement(trf * m_trf))
        return Err_InvalidInput;
    kvo::Set<ElementId> ids = getMoved();
    if (!atoms) {
        preTouch();
        m_trf = trf * m_trf;
    }
    if (atoms)
        return transformTwins(getDocument(), ids, trf, atoms);
    const Opened opened(&m_isBeingModified);
    const std::optional<CarriersAfterMove> carriers =
        moved ? std::optional<CarriersAfterMove>(std::in_place, *this, *moved) : std::nullopt;
    kvo::Set<ElementId> all = ids;
    if (moved) {
        moved->addKnownIds(&all);
        if (const Err err = transformOnMovedLevels(trf, *moved, all, &ids))
            return err;
    }
    const Element* first = findMemberOnLevel();
    const ElementId level = first ? first->getAssocLevelId() : ElementId();
    if (const Err err = transformToStorey(getDocument(), ids, trf, {}, 0.0, &all))
        return err;
    if (first && !(moved && moved->isMoved(level)))
        m_aboveLevels += trf.getOrigin().z - getRise(*getDocument(), level, first->getAssocLevelId());
    return carriers ? carriers->find(trf) : Err_Success;
}

bool ElementGroup::isLeftBehind(ElementId memberId) const {
    const Element* member = getDocument()->getElement(memberId);
    if (const auto* plane = asKindOf<const SketchPlane>(member))
        return plane->getRefElemId_().isValid() && isLeftBehind(plane->getRefElemId_());
    const int index = asKindOf<const DatumPlane>(member) ? getGroupHelper()->getMemberIndex(memberId) : -1;
    return index >= 0 && !m_drawn.count(index);
}

// What stands on levels that moved is as high as it should be. The others are left in the set.
Err ElementGroup::transformOnMovedLevels(const Trf& trf, const MovePickPredicate& moved,
                                         const kvo::Set<ElementId>& allMoved, kvo::Set<ElementId>* ids) {
    ADocument* doc = getDocument();
    const kvo::Set<ElementId> all = *ids;
    kvo::Set<ElementId> onLevels;
    for (const ElementId id : all)
        if (auto* inner = doc->getElementAs<ElementGroup>(id)) {
            ids->erase(id);
            if (const Err err = inner->transformGroup(trf, nullptr, &moved))
                return err;
        } else if (const Element* member = doc->getElement(id);
                   member && doc->getElementAs<Level>(member->getAssocLevelId()) &&
                   !all.count(member->getAssocLevelId()) && moved.isMoved(member->getAssocLevelId())) {
            ids->erase(id);
            onLevels.insert(id);
        }
    return transformTwins(doc, onLevels, Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf, nullptr, &allMoved);
}

// Otherwise members would come back from where they were carried when another group of the type is changed.
bool ElementGroup::followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf) {
    kvo::Set<ElementId> all = moved, left;
    const kvo::Set<ElementId> drawn = getMoved();
    bool isAnyByItself = drawn.empty();
    for (const ElementId id : drawn) {
        if (auto* inner = getDocument()->getElementAs<ElementGroup>(id))
            isAnyByItself |= !inner->followCarriers(moved, trf);
        else
            left.insert(id);
        isAnyByItself |= moved.count(id) != 0;
    }
    const auto follows = [&](ElementId id) {
        const Element* element = getDocument()->getElement(id);
        SuppressGenTrfArgs args;
        OwnerArr<Pick> members;  // of an array, which goes with these
        if (element)
            element->getMoveHelper()->expandMovePick(Pick(id), &members);
        const bool isCarried =
            !element ||
            element->getMoveHelper()->shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(all), &args) ||
            (!members.empty() && std::all_of(members.begin(), members.end(),
                                             [&](const Pick* pick) { return all.count(pick->getElemId()); }));
        if (isCarried)
            all.insert(id);
        return isCarried;
    };
    while (!isAnyByItself && std::erase_if(left, follows) > 0)
        ;  // what hangs on a window goes with that
    if (isAnyByItself || !left.empty())
        return false;
    preTouch();
    const bool isUpright = vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0});  // heights are those of faces and levels
    m_trf = (isUpright ? Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf : trf) * m_trf;
    return true;
}

const Element* ElementGroup::findMemberOnLevel() const {
    for (const auto& [index, id] : m_members)
        if (const Element* member = getDocument()->getElement(id);
            member && getDocument()->getElementAs<Level>(getOwnLevelId(*member)) &&
            getGroupHelper()->getMemberIndex(member->getAssocLevelId()) < 0)
            return member;
    return nullptr;
}

PartitionHelper* ElementGroup::getPartitionHelper() {
    return makeOnce<ElementGroupPartitionHelper>(m_oPartitionHelper, this);
}
const PartitionHelper* ElementGroup::getPartitionHelper() const {
    return const_cast<ElementGroup*>(this)->getPartitionHelper();
}
MoveHelper* ElementGroup::getMoveHelper() { return makeOnce<ElementGroupMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* ElementGroup::getMoveHelper() const { return const_cast<ElementGroup*>(this)->getMoveHelper(); }

// ---- Element ------------------------------------------------------------------------------------------------------

GroupHelper* ElementGroup::getGroupHelperForWrite() { return makeOnce<ElementGroupHelper>(m_oGroupHelper, this); }
const GroupHelper* ElementGroup::getGroupHelper() const {
    return const_cast<ElementGroup*>(this)->getGroupHelperForWrite();
}

void ElementGroup::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                   const kvo::Set<ElementId>& copied) const {
    for (const auto& [index, id] : m_members)
        children->insert(id);
    Element::addCopyChildren(args, children, copied);
}

FamilyHelper* ElementGroup::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* ElementGroup::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// The group is told when members go. Those of a deleted group stand alone. It goes with the level on which it stands,
// or the next change of another group would bring its members back.
void ElementGroup::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(getTypeId());
    if (const Element* first = findMemberOnLevel())
        parents->insert(first->getAssocLevelId());
    for (const auto& [index, id] : m_members)
        if (referenced)
            referenced->insert(id);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void ElementGroup::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    const kvo::Map<int, ElementId> members = m_members;
    for (const auto& [index, id] : members)
        if (isDeleted(id)) {
            preTouch();
            m_members.erase(index);
            m_drawn.erase(index);
        }
    Element::updateForDeletion(args, isDeleted, doc);
}
