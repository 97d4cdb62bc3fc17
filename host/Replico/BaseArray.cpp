#define A_SOURCE "Replico\\BaseArray"
#include "Replico/BaseArray.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Replico/EndsOfCopies.h"
#include "Replico/OwnSettings.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Copying/PartsWithoutWhole.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PendingState.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/HostObj.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

A_RECORD_DEF(ArrayCopy)
A_FIELDS(ArrayCopy, 1, A_F(m_place), A_F(m_twins), A_F(m_leftOut))
A_CLASS_DEF(BaseArray, Element, A_CREATE)
A_FIELDS(BaseArray, 1, A_F(m_members), A_F(m_copies), A_F(m_firstMember), A_F(m_step), A_F(m_axis), A_F(m_countParamId))

const RegisterPendingState BaseArray::s_copiedFrom(&BaseArray::m_copiedFrom);
const RegisterPendingState BaseArray::s_earlierUpdate(&BaseArray::m_earlierUpdate);

BaseArray::BaseArray(ADocument* doc, const Arr<ElementId>& ids, const Trf& step)
    : Element(doc), m_members{ids}, m_step(step) {}

// In a damaged file, the numbers of copies and members may not match.
void BaseArray::fieldsReplaced_() {
    if (m_members.empty())
        m_members.push_back({});
    while (m_copies.size() >= m_members.size())
        m_copies.removeAt(m_copies.size() - 1);
    while (m_members.size() > m_copies.size() + 1)
        m_members.removeAt(m_members.size() - 1);
    Element::fieldsReplaced_();
}

// Includes sketches and similar elements, and openings cut into walls and floors at any time.
static kvo::Set<ElementId> withBelongings(const ADocument& doc, const Arr<ElementId>& ids,
                                          const kvo::Set<ElementId>& leftOut = {}) {
    Arr<ElementId> all = withOpenings(doc, ids);
    all.erase(std::remove_if(all.begin(), all.end(), [&](ElementId id) { return leftOut.count(id) != 0; }), all.end());
    return withCopyChildren(doc, all);
}

const Arr<ElementId>& BaseArray::getMember(int index) const {
    static const Arr<ElementId> none;
    if (index >= 0 && index < m_members.size())
        return m_members[index];
    A_WARN("An array has no member of that index");
    return none;
}

// Excludes planes and dimensions that constrain a family, and elements of the whole document, such as views and types.
static bool canStandInRow(const Element* element) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    return element && (!module || (element->isInAFamily() ? module->isArrayableElement(element)
                                                          : module->canCopyElementIntoFamily(element, nullptr)));
}

static const VWall* findWall(const ADocument& doc, ElementId id) {
    const auto* insert = doc.getElementAs<InsertableInst>(id);
    return insert ? doc.getElementAs<VWall>(insert->getHostId2Cut()) : nullptr;
}

// A door stays in its wall, so copies moved perpendicular to the wall would all coincide. Signs can leave their wall.
static bool leadsOffWall(const ADocument& doc, const Arr<ElementId>& ids, const Trf& step) {
    const XYZ way = step.getOrigin();
    if (!step.isTranslation() || std::abs(way.z) > kVecTolerance)
        return false;
    for (const ElementId id : ids) {
        const VWall* wall = findWall(doc, id);
        const auto* type = wall ? doc.getElementAs<ElementType>(doc.getElement(id)->getTypeId()) : nullptr;
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        const auto* line = wall ? asKindOf<GLine>(wall->getCurveDriver()->getCurve()) : nullptr;
        if (line && family && !family->isWorkPlaneBased() && !ids.contains(wall->getId()) &&
            std::abs(vecDot(way, line->getDirection())) < kVecTolerance)
            return true;
    }
    return false;
}

// Walls are repeated together with their inserts.
static Arr<ElementId> withDoors(const ADocument& doc, const Arr<ElementId>& ids) {
    Arr<ElementId> all = ids;
    for (const ElementId id : doc.getElement(ids[0])->isInAFamily() ? ids : withInserts(doc, ids))
        if (!all.contains(id) && doc.getElementAs<InsertableInst>(id))
            all.push_back(id);
    return all;
}

constexpr FailureDefinitionId kArrayInArray{"3D7A90F4-1B5E-4C28-86F1-0A9E4B7CD265"},
    kGroupInFamily{"87151BFC-E3D4-4301-B859-A2929D452B23"};
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kArrayInArray, FailureSeverity::Error, {"String_Replico_ArrayInArray", 60608}),
    defineFailure(kGroupInFamily, FailureSeverity::Error, ResourceId("String_Replico_GroupInFamily"))};

// Arrays can't be nested, because their members would have to follow two arrays. In families, groups can't be repeated
// either.
static bool refuseArraysAndGroups(ADocument* doc, const Arr<ElementId>& ids) {
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        const bool isInFamily = element && element->isInAFamily();
        if (!asKindOf<BaseArray>(element) && !(isInFamily && asKindOf<ElementGroup>(element)))
            continue;
        doc->postError(Owner<FailureMessage>(new FailureMessage(isInFamily ? kGroupInFamily : kArrayInArray, {id})));
        return true;
    }
    return false;
}

BaseArray* BaseArray::create(ADocument* doc, const Arr<ElementId>& ids, const Trf& step, int count) {
    if (count < kMinCount || count > kMaxCount || ids.empty() || !isUsablePlacement(step) ||
        refuseArraysAndGroups(doc, ids) || refusePartsWithoutWhole(doc, ids) || refuseTwins(doc, ids) ||
        leadsOffWall(*doc, ids, step) ||
        !std::all_of(ids.begin(), ids.end(), [doc](ElementId id) { return canStandInRow(doc->getElement(id)); }))
        return nullptr;
    const EarlierCalls::Whole call(doc);
    auto* array = new BaseArray(doc, withDoors(*doc, ids), step);
    doc->addElement(array);
    if (array->setCount(count) == Err_Success)
        return array;
    doc->deleteElementAndChildren(array->getId());
    return nullptr;
}

// If an array is moved with its members, its step is rotated with them, and a polar array also moves its centre.
class BaseArrayMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        auto* array = static_cast<BaseArray*>(getElement());
        if (atoms)
            return Err_Success;
        array->turnStep(trf);
        return Err_Success;
    }
    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override {
        const auto* array = static_cast<const BaseArray*>(getElement());
        for (int i = 0; picks && pick.isElement() && i < array->getCount(); ++i)
            for (const ElementId id : array->getMember(i))
                picks->append(new Pick(id));
    }

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate&, Arr<Atom>* atoms) override {
        return transform(trf, atoms);
    }
};

MoveHelper* BaseArray::getMoveHelper() { return makeOnce<BaseArrayMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* BaseArray::getMoveHelper() const { return const_cast<BaseArray*>(this)->getMoveHelper(); }

namespace {

kvo::Set<ElementId> listMembers(const BaseArray& array) {
    kvo::Set<ElementId> ids;
    for (int i = 0; i < array.getCount(); ++i)
        ids.insert(array.getMember(i).begin(), array.getMember(i).end());
    return ids;
}

// Elements hosted on another member that was deleted, such as a screen on its desk. The original would have no host,
// while the copies could not be created without the desk.
kvo::Set<ElementId> findElementsWithLostHost(const BaseArray& array) {
    const FormerElements former = CommitRounds::getFormerElements(*array.getDocument());
    const Element* const* before = kvo::find(former, array.getId());
    kvo::Set<ElementId> lost;
    if (array.isInAFamily() || !before || !*before)
        return lost;
    const kvo::Set<ElementId> members = listMembers(array),
                              formerMembers = listMembers(static_cast<const BaseArray&>(**before));
    if (std::ranges::all_of(formerMembers, [&](ElementId id) { return array.getDocument()->getElement(id); }))
        return lost;  // thousands of arrays may change together, and the search below covers all changes
    for (const auto& [id, carrier] : findElementsOfDeletedHosts(*array.getDocument()))
        if (members.count(id) && formerMembers.count(carrier))
            lost.insert(id);
    return lost;
}

template <class Kind>
class UpdateCopiesCallback : public Kind {
public:
    explicit UpdateCopiesCallback(ElementId array) : m_arrayId(array) {}
    Err operator()(ADocument* doc) const override {
        const auto* before = doc->getElementAs<BaseArray>(m_arrayId);
        if (const kvo::Set<ElementId> lost = before ? findElementsWithLostHost(*before) : kvo::Set<ElementId>();
            !lost.empty())
            doc->deleteElementsAndChildren(lost);
        auto* array = doc->getElementAs<BaseArray>(m_arrayId);
        return array ? array->updateCopies() : Err_Success;
    }

private:
    ElementId m_arrayId;
};

template <class Kind>
void postUpdate(const BaseArray& array) {
    array.getDocument()->postAfterExecutionCallback(new UpdateCopiesCallback<Kind>(array.getId()), nullptr);
}

}  // namespace

bool BaseArray::hasCopy(ElementId id) const {
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [original, twin] : copy.m_twins)
            if (twin == id)
                return true;
    return false;
}

// ---- Copies -------------------------------------------------------------------------------------------------------

// Adds the member in the first gap left by a deleted copy, otherwise at the end.
Err BaseArray::addMember() {
    int index = 0;
    while (index < m_copies.size() && m_copies[index].m_place == index + 1)
        ++index;
    m_copies.insertAt(index, {index + 1, {}, {}});
    m_members.insertAt(index + 1, {});
    return updateCopy(index + 1, withBelongings(*getDocument(), m_members[0]), {});
}

kvo::Set<ElementId> BaseArray::withoutLeftOut(const ArrayCopy& copy, const kvo::Set<ElementId>& originals) const {
    if (copy.m_leftOut.empty())
        return originals;
    Arr<ElementId> kept;
    for (const ElementId id : m_members[0])
        if (!copy.m_leftOut.count(id))
            kept.push_back(id);
    return withBelongings(*getDocument(), kept, copy.m_leftOut);
}

Err BaseArray::updateCopy(int index, const kvo::Set<ElementId>& all, const FormerOriginals& former) {
    ADocument* doc = getDocument();
    const kvo::Set<ElementId> originals = withoutLeftOut(m_copies[index - 1], all);
    const kvo::Map<ElementId, ElementId> before = m_copies[index - 1].m_twins;
    // The copy keeps the levels, ceilings and walls that it has found until it moves to another storey.
    const bool isNewRise = hasNewRise(former);
    const LevelPartners formerLevels = findLevelPartners(*doc, before, former);
    const LevelPartners levels = isNewRise ? LevelPartners() : formerLevels;
    const Trf way = getTransformToCopy(index, former);
    const TwinIds ownFaces =
        isInAFamily() || isNewRise ? TwinIds() : findOwnFaces(*doc, listTwinsWithoutMembers(index), former);
    const auto findOriginal = [&](ElementId id, ElementId twin) {
        const std::shared_ptr<const Element>* copied = kvo::find(m_copiedFrom, twin);
        const Element* const* found = kvo::find(former, id);
        return copied ? copied->get() : found && *found ? *found : doc->getElement(id);
    };
    const TwinIds ownHosts = findOwnHosts(index, former);
    // On another storey, its height above the level is that of the original above its level.
    const bool isOnStorey =
        std::ranges::all_of(formerLevels, [](const auto& pair) { return pair.first == pair.second; });
    const double rise = isOnStorey ? m_copies[index - 1].m_place * getFormerStep(former).getOrigin().z : 0.0;
    const OwnSettings own(doc, before, ownHosts, rise, findOriginal);
    if (const Err err = updateTwins(doc, originals, &m_copies[index - 1].m_twins, former))
        return err;
    // Elements that the copy no longer needs are deleted last, when nothing depends on them any more.
    Arr<ElementId> gone;
    for (const auto& [original, twin] : m_copies[index - 1].m_twins)
        if (originals.count(original) == 0)
            gone.push_back(twin);
    if (!gone.empty())
        doc->deleteElementsAndChildren(gone);  // notifies the array, which removes them
    const kvo::Map<ElementId, ElementId>& twins = m_copies[index - 1].m_twins;
    for (const auto& [original, twin] : twins) {
        PEP::clearBindings(doc->getElement(twin));  // they follow the original, even if they are higher
        if (auto* form = doc->getElementAs<GenSweep>(twin))
            joinLikeOriginal(*doc->getElementAs<GenSweep>(original), form);
    }
    Element* group = doc->getElement(getGroupId());
    for (const auto& [original, twin] : twins)
        if (group && !doc->getElement(twin)->getGroupId().isValid())
            group->getGroupHelperForWrite()->addMember(twin);  // the array's own group
    preTouch();  // repeated, because creating and deleting elements queries the array's references
    m_members[index].clear();
    for (ElementId id : m_members[0])
        if (const ElementId* twin = kvo::find(twins, id))
            m_members[index].push_back(*twin);
    if (const Err err = moveCopyToPlace(index, way, levels, ownFaces))
        return err;
    own.restoreSettings();
    return isInAFamily() ? Err_Success : findCarriers(index, false, isNewRise ? TwinIds() : ownHosts);
}

// The component itself, or its first part, such as the first support of a handrail.
static const Instance* findComponent(const ADocument& doc, ElementId id) {
    if (const auto* owner = doc.getElementAs<MemberOwner>(id))
        for (const auto& [number, memberId] : owner->getMembers())
            if (const auto* member = doc.getElementAs<Instance>(memberId))
                return member;
    return doc.getElementAs<Instance>(id);
}

// A component that was moved to another wall, while its copy is still on the old one; -1 if there is none. Walls
// repeated together with their components don't count.
ElementId BaseArray::findRehostedComponent(const FormerOriginals& former) const {
    const ADocument& doc = *getDocument();
    for (const ElementId id : m_copies.empty() ? Arr<ElementId>() : m_members[0]) {
        const ElementId* copy = kvo::find(m_copies[0].m_twins, id);
        const VWall *now = findWall(doc, id), *before = copy ? findWall(doc, *copy) : nullptr;
        const Element* const* original = kvo::find(former, id);
        const auto* component = original ? asKindOf<const InsertableInst>(*original) : nullptr;
        if (now && before && now != before && !hasCopy(before->getId()) && component &&
            component->getHostId2Cut() == before->getId())
            return id;
    }
    return ElementId();
}

// How the component has moved. Fails if it hasn't, or if it isn't a component.
static bool findTransform(const ADocument& doc, const FormerElements& former, ElementId id, const Trf& hand, Trf* way) {
    const Instance* now = findComponent(doc, id);
    const auto before = now ? former.find(now->getId()) : former.end();
    if (before == former.end() || !before->second)
        return false;
    *way = now->getTrf() * hand * static_cast<const Instance*>(before->second)->getTrf().invert();
    return true;
}

// Copies that were added in the same change have no former position.
static bool haveAllMovedAlike(const ADocument& doc, const FormerElements& former, const Arr<Arr<ElementId>>& members,
                              const Trf& hand, Trf* way) {
    const auto isNew = [&](const Arr<ElementId>& member) {
        const Instance* component = member.empty() ? nullptr : findComponent(doc, member[0]);
        const Element* const* before = component ? kvo::find(former, component->getId()) : nullptr;
        return before && !*before;
    };
    return !members[0].empty() && findTransform(doc, former, members[0][0], hand, way) &&
           std::ranges::count_if(members, isNew) < members.size() - 1 &&
           std::ranges::all_of(members, [&](const Arr<ElementId>& member) {
               Trf own;
               return isNew(member) ||
                      (!member.empty() && findTransform(doc, former, member[0], hand, &own) && own.isEqual(*way, 1e-6));
           });
}

// How the face of a host has moved on which the content of an in-place component is drawn. Only the content has moved
// then, not the component.
static bool findTransformOfContent(const ADocument& doc, const FormerElements& former, const ArrayCopy& copy,
                                   Trf* way) {
    for (const auto& [original, twin] : copy.m_twins) {
        const auto* plane = doc.getElementAs<SketchPlane>(original);
        const auto before = plane && plane->isInAFamily() ? former.find(original) : former.end();
        if (before == former.end() || !before->second || !asKindOf<HostObj>(plane->getRefElem_()))
            continue;
        *way = plane->getFrame() * static_cast<const SketchPlane*>(before->second)->getFrame().invert();
        return true;
    }
    return false;
}

// Mirrored components have another type, and stay right-handed.
static Trf getMirrorOfTypes() {
    Trf mirror;
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        module->getSymbolMirrorTrf(&mirror);
    return mirror;
}

// The distance or angle between members may have changed, too.
static bool isTurned(const Trf& before, const Trf& now) {
    if (before.isTranslation() && now.isTranslation())
        return !vecAlmostEqual(before.getOrigin().unit(), now.getOrigin().unit());
    XYZ axis, axisNow;
    double angle = 0.0, angleNow = 0.0;
    if (before.extractRotationAxisAndAngle(&axis, &angle) || now.extractRotationAxisAndAngle(&axisNow, &angleNow))
        return true;
    const bool isHalfTurn = almostEqual(std::max(angle, angleNow), std::numbers::pi);  // its axis has no direction
    return !(isHalfTurn ? vecsAreParallel(axis, axisNow) != 0 : vecAlmostEqual(axis, axisNow)) ||
           !(before * now).isEqual(now * before);  // parallel axes
}

// If the host of all members was rotated, such as a wall, the members have rotated with it, and the step must, too. The
// same applies if a component was moved to another wall. If the whole array was moved, the step is already updated.
void BaseArray::followCarrier() {
    const ADocument& doc = *getDocument();
    const DocTransactions::LatestChanges latest(&getDocument()->getTransactions());
    const FormerElements former = CommitRounds::getFormerElements(doc);
    if (isTurned(getFormerStep(former), m_step))
        return;
    const ElementId rehung = m_step.isTranslation() ? findRehostedComponent(former) : ElementId();
    Trf way;
    if ((!isInAFamily() && !m_copies.empty() && findTransformOfContent(doc, former, m_copies[0], &way)) ||
        (rehung.isValid() && findTransform(doc, former, rehung, Trf(), &way)) ||
        haveAllMovedAlike(doc, former, m_members, Trf(), &way) ||
        haveAllMovedAlike(doc, former, m_members, getMirrorOfTypes(), &way))
        turnStep(way);
}

// Each call of a transaction may rotate the host, or move the first member on it.
static void followCarriers(ADocument* doc) {
    for (ElemIter it(*doc, BaseArray::s_GetARunTimeClass()); !it.isDone(); it.increment())
        static_cast<BaseArray*>(it.getElement())->followCarrier();
}
static const RegisterSettledCheck kFollowCarriers(followCarriers, RegisterSettledCheck::Changes::AlsoMembers);

void BaseArray::turnStep(const Trf& way) {
    preTouch();
    bool isMirrored = false;
    way.isConformal(nullptr, &isMirrored);
    m_step = way * m_step * way.invert();
    m_axis = (isMirrored ? -1.0 : 1.0) * way.mapVector(m_axis);
}

kvo::Set<ElementId> BaseArray::listTwins() const {
    kvo::Set<ElementId> ids;
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [original, twin] : copy.m_twins)
            ids.insert(twin);
    return ids;
}

// The first member may still get another type or size in the same transaction.
void BaseArray::noteOriginals(const kvo::Set<ElementId>& earlierTwins) {
    kvo::Map<ElementId, std::shared_ptr<const Element>> originals;
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [id, twin] : copy.m_twins) {
            if (earlierTwins.count(twin) || !getDocument()->getElement(id))
                continue;
            std::shared_ptr<const Element>& original = originals[id];
            if (!original)
                original.reset(getDocument()->copyElement(id).release());
            m_copiedFrom[twin] = original;
        }
}

BaseArray::EarlierUpdate::EarlierUpdate(const ADocument& doc, const kvo::Set<ElementId>& ids)
    : m_transaction(doc.getTransactions().getStamp(0)) {
    for (const ElementId id : ids)
        if (doc.getElement(id))
            m_originals[id].reset(doc.copyElement(id).release());
}

void BaseArray::EarlierUpdate::replaceIn(FormerOriginals* former, const ADocument& doc) const {
    if (m_transaction == doc.getTransactions().getStamp(0))
        for (const auto& [id, original] : m_originals)
            if (const auto found = former->find(id); found != former->end())
                found->second = original.get();
}

// Copies in a ring of nested parts stand on planes of their own, and get new ones with each update.
static kvo::Set<ElementId> findFreePlanes(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    kvo::Set<ElementId> planes;
    for (const ElementId id : ids)
        if (const Element* element = doc.getElement(id); element && liesInFreePlane(*element))
            if (ElementId plane; WorkPlaneInterface::hasWorkPlaneParam(element, &plane))
                planes.insert(plane);
    return planes;
}
static void deleteUnusedPlanes(ADocument* doc, const kvo::Set<ElementId>& planes) {
    kvo::Set<ElementId> unused;
    for (const ElementId plane : planes)
        if (std::ranges::all_of(ElemDepFunctions::getUsers(doc, plane),
                                [doc](ElementId user) { return doc->getElementAs<FamilyBase>(user) != nullptr; }))
            unused.insert(plane);
    if (!unused.empty())
        doc->deleteElementsAndChildren(unused);
}

// Not a filtered copy of the whole list, which would take quadratic time when many arrays change together.
static kvo::Map<ElementId, const Element*> findFormerAmong(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    const FormerElements all = CommitRounds::getFormerElements(doc);
    kvo::Map<ElementId, const Element*> former;
    for (const ElementId id : ids)
        if (const auto found = all.find(id); found != all.end())
            former.insert(*found);
    return former;
}

Err BaseArray::updateCopies() {
    const std::int64_t now = describeFirstMember();
    if (now == m_firstMember)
        return Err_Success;
    preTouch();
    m_firstMember = now;
    followCarrier();
    const kvo::Set<ElementId> originals = withBelongings(*getDocument(), m_members[0]);
    kvo::Set<ElementId> noted = originals;
    noted.insert(getId());  // for its step
    FormerOriginals former = findFormerAmong(*getDocument(), noted);
    m_earlierUpdate.replaceIn(&former, *getDocument());
    const EndsOfCopies ends(getDocument(), m_copies);
    const kvo::Set<ElementId> formerPlanes =
        isInAFamily() ? findFreePlanes(*getDocument(), listTwins()) : kvo::Set<ElementId>();
    for (int i = 1; i < getCount(); ++i)
        if (const Err err = updateCopy(i, originals, former))
            return err;
    deleteUnusedPlanes(getDocument(), formerPlanes);
    m_copiedFrom.clear();
    if (!isInAFamily()) {
        ends.detachRemainingEnds(originals);
        m_earlierUpdate = EarlierUpdate(*getDocument(), noted);
    }
    kvo::Set<ElementId> options;
    for (const ElementId id : m_members[0])
        if (const Element* element = getDocument()->getElement(id))
            options.insert(element->getDesignOptionId());
    if (options.size() == 1 && !options.count(getDesignOptionId()))
        setDesignOptionId(*options.begin());  // otherwise it would be deleted with the option that they have left
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyParametricity);  // the copies may have lost their labels, too
    return Err_Success;
}

// The position of elements that store it relative to their plane. In a ring, their copies don't follow that plane.
static std::optional<XYZ> findPlaceInPlane(const Element& element) {
    if (const auto* part = asKindOf<Instance>(&element))
        return part->getTrf().getOrigin();
    const MoveHelper* helper = element.getMoveHelper();
    if (!dynamic_cast<const WorkPlaneUserMoveHelper*>(helper))
        return {};
    const auto* plane =
        element.getDocument()->getElementAs<SketchPlane>(element.getSketchHelper()->getWorkPlaneElementId());
    return plane ? plane->getOrigin() : std::optional<XYZ>();
}

// The checksum is stored, so it must be the same on every machine. It excludes settings that copies don't adopt, and
// members of groups, which are updated through their group. Members that still have to find their ceiling are included;
// otherwise copies created in the meantime would have none.
std::int64_t BaseArray::describeFirstMember() const {
    std::uint64_t sum = 14695981039346656037u;
    const kvo::Set<ElementId> all = withBelongings(*getDocument(), m_members[0]);
    for (ElementId id : all) {
        if (const Element* element = getDocument()->getElement(id); all.count(element->getGroupId())) {
            if (liesInFreePlane(*element))
                sum = (sum ^ static_cast<std::uint64_t>(id.getInt())) * 1099511628211u;
            continue;
        }
        const Owner<Element> copy = getDocument()->copyElement(id);
        copy->setGroupId(ElementId());
        copy->setSharedGRep(SharedConst<GRep>());  // computed data, shared in different ways
        forgetJoins(copy.get());
        PEP::clearBindings(copy.get());
        ObjectWriter writer;
        std::string text(writer.write(*copy));
        if (const std::optional<XYZ> place = findPlaceInPlane(*getDocument()->getElement(id));
            place && isInAFamily() && !m_step.isTranslation())
            text += AString::format(" %.6f %.6f %.6f", place->x, place->y, place->z).c_str();
        for (const char letter : text)
            sum = (sum ^ static_cast<unsigned char>(letter)) * 1099511628211u;
    }
    return static_cast<std::int64_t>(sum);
}

// Nothing may be deleted that callers could still hold.
static bool canBeUpdatedBetweenCalls(const BaseArray& array) {
    const auto isAnyDeleted = [doc = array.getDocument()](const ArrayCopy& copy) {
        return std::ranges::any_of(copy.m_twins, [doc](const auto& pair) { return !doc->getElement(pair.first); });
    };
    return !array.isInAFamily() && std::ranges::none_of(array.getCopies(), isAnyDeleted);
}

// Copies can't be changed during a regeneration.
Err BaseArray::finishOrGetParents(Arr<Atom>* parents) {
    if (parents)
        for (ElementId id : withBelongings(*getDocument(), m_members[0]))
            parents->push_back(Atom(AtomType::Finish, id));
    else if (const std::int64_t now = describeFirstMember(); now != m_firstMember) {
        if (getDocument()->isLoading() && !isInAFamily()) {
            preTouch();
            m_firstMember = now;  // the upgrade has also changed the copies, and they keep their own settings
        } else {
            postUpdate<AfterExecutionCallback>(*this);
            if (canBeUpdatedBetweenCalls(*this))
                callBeforeNextCall<&BaseArray::updateCopies>(*this);  // which may change the copies, too
        }
    } else if (!m_copiedFrom.empty()) {
        preTouch();
        m_copiedFrom.clear();
    }
    return Element::finishOrGetParents(parents);
}

Err BaseArray::setCount(int count) {
    const EarlierCalls::Whole call(getDocument());
    FamilyBase* family = m_countParamId.isValid() ? getFamilyOf(this) : nullptr;
    return family ? family->setValue(m_countParamId, count) : applyCount(count);
}

Err BaseArray::applyCount(int count) {
    if (count < kMinCount || count > kMaxCount)
        return Err_InvalidInput;
    const int before = getCount();
    if (count == before)
        return Err_Success;
    preTouch();
    if (count > before && areCopiesOutdated())
        m_firstMember = 0;  // the new copies differ from the others, even if the first member changes back
    Err err = Err_Success;
    const kvo::Set<ElementId> known = listMembers(*this), earlierTwins = listTwins();
    while (getCount() < count && err == Err_Success)
        err = addMember();
    if (!isInAFamily())
        noteOriginals(earlierTwins);
    const int wanted = err == Err_Success ? count : before;
    // If a second array repeats the whole first one (a grid), its copies get the same number of members.
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); wanted > before && !it.isDone(); it.increment()) {
        auto* raster = static_cast<BaseArray*>(it.getElement());
        if (raster == this ||
            !std::ranges::all_of(known, [&](ElementId id) { return raster->m_members[0].contains(id); }))
            continue;
        raster->preTouch();
        for (const ElementId id : listMembers(*this))
            if (!known.count(id))
                raster->m_members[0].push_back(id);
        raster->markAtomTouched(AtomType::Finish);
    }
    while (getCount() > wanted) {
        Arr<ElementId> last;
        for (const auto& [original, twin] : m_copies[getCount() - 2].m_twins)
            last.push_back(twin);
        m_copies.removeAt(getCount() - 2);
        m_members.removeAt(getCount() - 1);  // must come first, because the deletion queries the array
        getDocument()->deleteElementsAndChildren(last);
    }
    if (FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::Family131);
    return err;
}

void BaseArray::setCountParam(ElementId param) {
    if (param == m_countParamId)
        return;
    preTouch();
    m_countParamId = param;
    updateFamilyForLabel(this, 0, param);
}

namespace {

class BaseArrayPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    void insertMembers(kvo::Set<ElementId>* ids) const override {
        const kvo::Set<ElementId> members = listMembers(*static_cast<const BaseArray*>(getElement()));
        ids->insert(members.begin(), members.end());
    }
};

}  // namespace

PartitionHelper* BaseArray::getPartitionHelper() {
    return makeOnce<BaseArrayPartitionHelper>(m_oPartitionHelper, this);
}
const PartitionHelper* BaseArray::getPartitionHelper() const {
    return const_cast<BaseArray*>(this)->getPartitionHelper();
}

FamilyHelper* BaseArray::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* BaseArray::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// An array is deleted with its last member.
void BaseArray::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    DependencySets::DependencySet needed;
    for (const Arr<ElementId>& member : m_members)
        for (const ElementId id : member)
            needed.weights.emplace_back(id, 1);
    needed.threshold = static_cast<int>(needed.weights.size());
    if (dependencies && needed.threshold > 0)
        dependencies->addSet(std::move(needed));
    if (referenced)
        referenced->insert(m_members[0].begin(), m_members[0].end());
    for (int i = 0; referenced && i < m_copies.size(); ++i)
        for (const auto& [original, twin] : m_copies[i].m_twins) {
            referenced->insert(twin);
            if (getDocument()->getElementAs<Opening>(original))
                referenced->insert(original);  // an opening is no member, but is deleted from the copies, too
        }
    if (referenced && m_countParamId.isValid())
        referenced->insert(m_countParamId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void BaseArray::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    for (const Arr<ElementId>& member : m_members)
        for (const ElementId id : member)
            children->insert(id);
    for (const ArrayCopy& copy : m_copies)  // including planes that their members no longer use
        for (const auto& [original, twin] : copy.m_twins)
            children->insert(twin);
    Element::addCopyChildren(args, children, copied);
}

// Copies follow their original, not the parameters of the family. When it is gone, they follow what it did. Dimensions
// that held a deleted part are deleted with it: lock the next one to its planes again.
static void takeOverBindings(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins) {
    for (const auto& [originalId, twinId] : twins) {
        const Element* original = doc.getElement(originalId);
        Element* twin = doc.getElement(twinId);
        if (!original || !twin)
            continue;
        for (const auto& [propId, paramId] : PEP::listPropId2FamParmIdBindings(original))
            PEP::bindProp(twin, propId, paramId);
        if (ElementId paramId; PEP::isBoundSymbol(original, &paramId))
            PEP::bindSymbol(twin, paramId);
    }
}

// The members of a deleted array stay, and take over the bindings of their originals.
static void releaseMembers(ADocument* doc) {
    if (!doc->getOwnerFamilyBase() || doc->isLoading())
        return;
    for (const auto& [id, former] : CommitRounds::getFormerElements(*doc))
        if (const auto* array = doc->getElement(id) ? nullptr : asKindOf<const BaseArray>(former))
            for (const ArrayCopy& copy : array->getCopies())
                takeOverBindings(*doc, copy.m_twins);
}
static const RegisterCommitCheck kReleaseMembers(releaseMembers);

void BaseArray::beginWithNext() {
    const ArrayCopy first = m_copies[0];
    takeOverBindings(*getDocument(), first.m_twins);
    m_copies.removeAt(0);
    m_members.removeAt(0);
    for (ArrayCopy& copy : m_copies) {
        ArrayCopy now;
        now.m_place = copy.m_place - first.m_place;
        for (const auto& [original, next] : first.m_twins) {
            if (const ElementId* twin = kvo::find(copy.m_twins, original))
                now.m_twins[next] = *twin;
            if (copy.m_leftOut.count(original))
                now.m_leftOut.insert(next);
        }
        copy = now;
    }
}

void BaseArray::leaveOutHolesWithoutTwins() {
    for (const ElementId id : withOpenings(*getDocument(), m_members[0]))
        for (ArrayCopy& copy : m_copies)
            if (!m_members[0].contains(id) && !copy.m_twins.count(id) && !copy.m_leftOut.count(id)) {
                preTouch();
                copy.m_leftOut.insert(id);
            }
}
static const Upgrade kOldHoles("keepHolesOfFirstMembers", ReleaseVersion::Release11,
                               "5a1e9d73-c84f-4b06-92e7-3d60f8b1a4c5",
                               [](BaseArray& array) { array.leaveOutHolesWithoutTwins(); });

static bool forgetMissingMembers(ADocument* doc) {
    return forgetMissingElements(doc, BaseArray::s_GetARunTimeClass(), "arrays");
}
static const RegisterLoadRepair kForgetMissingMembers(forgetMissingMembers);

void BaseArray::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    const auto losesAny = [&](const Arr<ElementId>& ids) {
        return std::any_of(ids.begin(), ids.end(), [&](ElementId id) { return isDeleted(id); });
    };
    const auto twinsAreLost = [&](const kvo::Map<ElementId, ElementId>& twins) {
        return std::any_of(twins.begin(), twins.end(), [&](const auto& pair) { return isDeleted(pair.second); });
    };
    const bool areOriginalsLost = std::ranges::any_of(m_copies, [&](const ArrayCopy& copy) {
        return std::ranges::any_of(copy.m_twins, [&](const auto& pair) { return isDeleted(pair.first); });
    });
    bool isAnyLeft = false;
    for (int i = getCount() - 1; i >= 0; --i) {
        if (!losesAny(m_members[i]) && (i == 0 || !twinsAreLost(m_copies[i - 1].m_twins)))
            continue;
        preTouch();
        Arr<ElementId> left;
        for (ElementId id : m_members[i])
            if (!isDeleted(id))
                left.push_back(id);
        m_members[i] = left;
        isAnyLeft |= !left.empty();
        if (i == 0) {
            markAtomTouched(AtomType::Finish);  // removes the same elements from the copies
            continue;
        }
        ArrayCopy& copy = m_copies[i - 1];
        for (const auto& [id, twin] : copy.m_twins)
            if (isDeleted(twin) && !isDeleted(id) && (m_members[0].contains(id) || doc->getElementAs<Opening>(id)))
                copy.m_leftOut.insert(id);
        std::erase_if(copy.m_twins, [&](const auto& pair) { return isDeleted(pair.second); });
        if (left.empty()) {
            m_members.removeAt(i);
            m_copies.removeAt(i - 1);
        }
    }
    if (isAnyLeft)
        postUpdate<AfterExecutionCallback>(*this);
    if ((isAnyLeft || areOriginalsLost) && !isInAFamily() && EarlierCalls::isOutermost())
        postUpdate<CallbackBeforeNextCall>(*this);  // runs at the end of this deletion
    if (m_members[0].empty() && !m_copies.empty())
        beginWithNext();
    for (ArrayCopy& copy : m_copies)
        std::erase_if(copy.m_leftOut, [&](ElementId id) { return isDeleted(id); });
    if (m_countParamId.isValid() && isDeleted(m_countParamId))
        setCountParam(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}
