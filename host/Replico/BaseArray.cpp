// Repeats a set of elements in a row: checks what may be repeated, creates the row, raises or
// lowers its count and converts rows from older files. create() adds the row with member 0 alone
// and lets setCount() make the copies. setCount() goes through the family parameter if there is
// one, otherwise straight to applyCount(), which adds or removes copies and has the remaining ones
// updated later. Member i is stored as m_copies[i - 1], whose m_twins leads from each original to
// its twin; the lists, searches and deletions here read that map.
#define A_SOURCE "Replico\\BaseArray"
#include "Replico/BaseArray.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Copying/PartsWithoutWhole.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/MissingElements.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

A_RECORD_DEF(ArrayCopy)
A_FIELDS(ArrayCopy, 1, A_F(m_place), A_F(m_twins), A_F(m_leftOut), A_F(m_own))
A_CLASS_DEF(BaseArray, Element, A_CREATE)
struct OldArray {
    Arr<Arr<ElementId>> m_members;  // of all copies, too
};
A_FIELDS(BaseArray, 1, A_F(m_first), A_F(m_copies), A_F(m_firstMember), A_F(m_step), A_F(m_axis), A_F(m_countParamId),
         A_F(m_carrierId), A_F(m_carrierFrame), A_F(m_dissolved),
         A_RETIRED(OldArray, m_members, [](BaseArray& array, Arr<Arr<ElementId>>& members, const ClassUpgradeContext&) {
             // Entry 0 becomes member 0. The other entries aren't turned into copies here, and an
             // empty list leaves m_first empty.
             array.m_first = members.empty() ? Arr<ElementId>() : members[0];
         }))

BaseArray::BaseArray(ADocument* doc, const Arr<ElementId>& ids, const Trf& step)
    : Element(doc), m_first(ids), m_step(step) {}

// Follows the order of m_first and skips originals without a twin in this copy. If m_first is {A,
// B, C} and B was deleted from copy 2, getMember(2) returns the twins of A and C, so positions in
// two members can't be matched with each other. Twins of originals that aren't in m_first don't
// appear either.
Arr<ElementId> BaseArray::getMember(int index) const {
    if (index == 0)
        return m_first;
    Arr<ElementId> twins;
    if (index < 0 || index >= getCount())
        A_WARN("An array has no member of that index");
    else
        for (const ElementId id : m_first)
            if (const ElementId* twin = kvo::find(m_copies[index - 1].m_twins, id))
                twins.push_back(*twin);
    return twins;
}

// Excludes planes and dimensions that constrain a family, and elements of the whole document, such as views and types.
static bool canStandInRow(const Element* element) {
    // Without the module, any existing element is accepted.
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    return element && (!module || (element->isInAFamily() ? module->isArrayableElement(element)
                                                          : module->canCopyElementIntoFamily(element, nullptr)));
}

// A door stays in its wall, so copies moved perpendicular to the wall would all coincide. Signs can leave their wall.
static bool leadsOffWall(const ADocument& doc, const Arr<ElementId>& ids, const Trf& step) {
    const XYZ way = step.getOrigin();
    // Only level translations are tested. A step of (0, 3, 3) passes, because its copies differ in
    // height.
    if (!step.isTranslation() || std::abs(way.z) > kVecTolerance)
        return false;
    for (const ElementId id : ids) {
        const auto* wall = doc.getElementAs<VWall>(findHost(doc, doc.getElement(id)));
        const auto* type = wall ? doc.getElementAs<ElementType>(doc.getElement(id)->getTypeId()) : nullptr;
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        // Null for a curved wall, which therefore passes: it has no single direction to compare
        // the step with.
        const auto* line = wall ? asKindOf<GLine>(wall->getCurveDriver()->getCurve()) : nullptr;
        // For a wall along x, a step of (0, 3, 0) has the product 0 and is refused, whereas (2, 3,
        // 0) has a product other than 0 and passes. If the wall is among the ids, it is repeated
        // with its door, so the copies don't coincide.
        if (line && family && !family->isWorkPlaneBased() && !ids.contains(wall->getId()) &&
            std::abs(vecDot(way, line->getDirection())) < kVecTolerance)
            return true;
    }
    return false;
}

// Walls are repeated together with their inserts.
static Arr<ElementId> withDoors(const ADocument& doc, const Arr<ElementId>& ids) {
    Arr<ElementId> all = ids;
    // Needs at least one id, and the first must exist; create() has checked both. In a family, the
    // loop runs over the ids themselves and adds nothing.
    for (const ElementId id : doc.getElement(ids[0])->isInAFamily() ? ids : withInserts(doc, ids))
        if (!all.contains(id) && doc.getElementAs<InsertableInst>(id))
            all.push_back(id);
    return all;
}

constexpr FailureDefinitionId kArrayInArray{"3D7A90F4-1B5E-4C28-86F1-0A9E4B7CD265"},
    kGroupInFamily{"87151BFC-E3D4-4301-B859-A2929D452B23"}, kGroupsAndOthers{"0809A0BD-5385-41D3-965F-048D7C4CE737"};
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kArrayInArray, FailureSeverity::Error, {"String_Replico_ArrayInArray", 60608}),
    defineFailure(kGroupInFamily, FailureSeverity::Error, ResourceId("String_Replico_GroupInFamily")),
    defineFailure(kGroupsAndOthers, FailureSeverity::Error, ResourceId("String_Replico_GroupsAndOthers"))};

// Arrays can't be nested, because their members would have to follow two arrays. In families, groups can't be repeated
// either, and elsewhere not together with other elements, because groups have their own way of following each other.
static bool refuseArraysAndGroups(ADocument* doc, const Arr<ElementId>& ids) {
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        const bool isInFamily = element && element->isInAFamily();
        if (!asKindOf<BaseArray>(element) && !(isInFamily && asKindOf<ElementGroup>(element)))
            continue;
        doc->postError(Owner<FailureMessage>(new FailureMessage(isInFamily ? kGroupInFamily : kArrayInArray, {id})));
        return true;
    }
    const auto isGroup = [doc](ElementId id) { return doc->getElementAs<ElementGroup>(id) != nullptr; };
    // Two groups pass, and so do two walls, but a group and a wall together are refused.
    if (std::ranges::none_of(ids, isGroup) || std::ranges::all_of(ids, isGroup))
        return false;
    doc->postError(Owner<FailureMessage>(new FailureMessage(kGroupsAndOthers, {ids.begin(), ids.end()})));
    return true;
}

BaseArray* BaseArray::create(ADocument* doc, const Arr<ElementId>& ids, const Trf& step, int count) {
    // The checks run from left to right, and ids.empty() has to stay before those that look at the
    // elements. Nothing has been added to the document yet, so a refusal leaves nothing to undo.
    if (count < kMinCount || count > kMaxCount || ids.empty() || !isUsablePlacement(step) ||
        refuseArraysAndGroups(doc, ids) || refusePartsWithoutWhole(doc, ids) || refuseTwins(doc, ids) ||
        leadsOffWall(*doc, ids, step) ||
        !std::all_of(ids.begin(), ids.end(), [doc](ElementId id) { return canStandInRow(doc->getElement(id)); }))
        return nullptr;
    const EarlierCalls::Whole call(doc);
    // The document takes the array over, which is why a failure below deletes it by its id. The
    // new array has a count of 1, so setCount() has at least one copy to make.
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
    // The step is turned only if no atoms are passed. With atoms, the array stays as it is, and
    // the call still succeeds.
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        if (!atoms)
            static_cast<BaseArray*>(getElement())->turnStep(trf);
        return Err_Success;
    }
    // Copies can't be moved individually, so picking the array picks the elements of all its
    // members, including member 0. Picks of anything but a whole element add nothing.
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
// The cast lets both overloads share one helper, which is made when first needed.
const MoveHelper* BaseArray::getMoveHelper() const { return const_cast<BaseArray*>(this)->getMoveHelper(); }

// Searches the values of the maps, because they are keyed by original; the time grows with the
// number of all twins. False for the elements of member 0.
bool BaseArray::hasCopy(ElementId id) const {
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [original, twin] : copy.m_twins)
            if (twin == id)
                return true;
    return false;
}

// Based on getMember(), so it includes member 0 but no twins of parts that aren't listed in
// m_first. Use listTwins() for those.
kvo::Set<ElementId> BaseArray::listMembers() const {
    kvo::Set<ElementId> ids;
    for (int i = 0; i < getCount(); ++i)
        for (const ElementId id : getMember(i))
            ids.insert(id);
    return ids;
}

// Unlike listMembers(), leaves out member 0 and includes twins whose originals aren't in m_first.
kvo::Set<ElementId> BaseArray::listTwins() const {
    kvo::Set<ElementId> ids;
    for (const ArrayCopy& copy : m_copies)
        for (const auto& [original, twin] : copy.m_twins)
            ids.insert(twin);
    return ids;
}

// Groups are deleted with their members, which may have been added since.
void BaseArray::deleteTwins(kvo::Set<ElementId> twins) {
    twins.merge(withMembersOfGroups(getDocument(), twins));
    getDocument()->deleteElementsAndChildren(twins);
}

// The index must be at least 1, because member 0 has no entry in m_copies. Copies behind the
// removed one move up by one index but keep their m_place, and so their position.
void BaseArray::removeCopy(int index) {
    kvo::Set<ElementId> twins;
    // The ids are collected before the entry that holds them is removed.
    for (const auto& [original, twin] : m_copies[index - 1].m_twins)
        twins.insert(twin);
    m_copies.removeAt(index - 1);  // must come first, because the deletion queries the array
    deleteTwins(std::move(twins));
}

Err BaseArray::setCount(int count) {
    const EarlierCalls::Whole call(getDocument());
    if (refuseChangeOfMember(*this))
        return Err_Forbidden;
    // With a label, the value is given to the parameter, and the copies aren't changed here. The
    // range is checked in applyCount(), not in this method.
    FamilyBase* family = m_countParamId.isValid() ? getFamilyOf(this) : nullptr;
    return family ? family->setValue(m_countParamId, count) : applyCount(count);
}

Err BaseArray::applyCount(int count) {
    if (count < kMinCount || count > kMaxCount)
        return Err_InvalidInput;
    const int before = getCount();
    // Returns before preTouch(), so setting the same count neither touches the row nor schedules
    // an update.
    if (count == before)
        return Err_Success;
    preTouch();
    // Example: the copies show state X, member 0 is now in state Y, and new copies are made from
    // Y. If member 0 returned to X, the old checksum would match again, and the new copies would
    // stay at Y. This must be tested before any copy is added.
    if (count > before && areCopiesOutdated())
        m_firstMember = 0;  // the new copies differ from the others, even if the first member changes back
    Err err = Err_Success;
    // Taken before the row grows, to tell new elements from old ones below.
    const kvo::Set<ElementId> known = listMembers();
    // Ends only because addMember() either raises the count or returns an error.
    while (getCount() < count && err == Err_Success)
        err = addMember();
    // If going from 3 to 6 fails when there are 5 members, wanted is 3, and the loop below removes
    // members from the end until 3 are left. The second array is then left alone as well.
    const int wanted = err == Err_Success ? count : before;
    // If a second array repeats the whole first one (a grid), its copies get the same number of members.
    for (ElemIter it(*getDocument(), s_GetARunTimeClass()); wanted > before && !it.isDone(); it.increment()) {
        auto* grid = static_cast<BaseArray*>(it.getElement());
        if (grid == this || !std::ranges::all_of(known, [&](ElementId id) { return grid->m_first.contains(id); }))
            continue;
        grid->preTouch();
        // Only the new elements are appended, so that those the second array already repeats don't
        // appear twice in its member 0.
        for (const ElementId id : listMembers())
            if (!known.count(id))
                grid->m_first.push_back(id);
        grid->markAtomTouched(AtomType::Finish);
    }
    // Serves both a smaller count and a failed increase. Going from 5 to 3 removes index 4, then
    // 3; working from the end leaves the other indices unchanged.
    while (getCount() > wanted)
        removeCopy(getCount() - 1);
    if (FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::FamilyArrayCount);
    else
        callBeforeNextCall<&BaseArray::updateCopies>(*this);  // which may change them
    return err;
}

// An invalid id removes the label, after which setCount() changes the row directly again.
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
    // Adds to the set and keeps what the caller has already put into it.
    void insertMembers(kvo::Set<ElementId>* ids) const override {
        const kvo::Set<ElementId> members = static_cast<const BaseArray*>(getElement())->listMembers();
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

// ---- Files ---------------------------------------------------------------------------------------------------------

// Older versions repeated groups with their members, and together with other elements. The groups of such an array stay
// where they are, and no longer belong to it.
void BaseArray::upgrade() {
    const auto isGroup = [this](ElementId id) { return getDocument()->getElementAs<ElementGroup>(id) != nullptr; };
    // Must be determined before groups are taken out of m_first, because the twins below have to
    // be cleared of them even when none are left there.
    const bool hasGroups = !isInAFamily() && std::ranges::any_of(m_first, isGroup);
    preTouch();
    // {wall, group} becomes {wall}, while a row of groups alone keeps them all.
    if (hasGroups && !std::ranges::all_of(m_first, isGroup))
        m_first.erase(std::remove_if(m_first.begin(), m_first.end(), isGroup), m_first.end());
    // Listed after the groups have been taken out, so that the pairs of those groups are dropped
    // from each copy. Dropping a pair doesn't delete the twin.
    const kvo::Set<ElementId> originals = listOriginals();
    const Arr<ElementId> withHoles = withOpenings(*getDocument(), m_first);
    for (ArrayCopy& copy : m_copies) {
        if (hasGroups)
            std::erase_if(copy.m_twins, [&](const auto& pair) { return !originals.count(pair.first); });
        // An original without a twin would otherwise look as if it still had to be copied. Noting
        // it as left out keeps it missing from this copy.
        for (const ElementId id : withHoles)
            if (!copy.m_twins.count(id))
                copy.m_leftOut.insert(id);  // holes weren't repeated
    }
    noteCarrier();
    noteAllDifferences();
}
static void upgradeArray(BaseArray& array) { array.upgrade(); }

// They could also begin a row in one group with an element of another group of the same type, if its own first element
// had been deleted.
static void leaveOutMembersOfOtherGroups(BaseArray& row) {
    ADocument* doc = row.getDocument();
    const Element* group = doc->getElement(row.getGroupId());
    // Stays empty if the row isn't in a group, so nothing is done. This also protects the lambda,
    // which uses group only for elements found in this set.
    const kvo::Set<ElementId> members = group ? row.listMembers() : kvo::Set<ElementId>();
    const kvo::Closure1<ElementId, bool> isElsewhere = [&](ElementId id) {
        const Element* member = members.count(id) ? doc->getElement(id) : nullptr;
        const Element* other = member ? doc->getElement(member->getGroupId()) : nullptr;
        return other && other != group && other->getTypeId() == group->getTypeId();
    };
    UpdateForDeletionArgs args;
    // The row is told that these elements were deleted, and drops them as it would after a real
    // deletion, but they stay in the document. Rows without such elements aren't touched.
    if (std::ranges::any_of(members, isElsewhere))
        row.updateForDeletion(&args, isElsewhere, doc);
}

// Several entries share upgradeArray, so upgrade() has to tolerate rows that it has already
// converted.
static const Upgrade kUpgrades[] = {
    {"leaveOutMembersOfOtherGroups", ReleaseVersion::Release11, "dd979059-6614-43cb-abcb-53a6fa6d3f4c",
     leaveOutMembersOfOtherGroups},
    {"keepHolesOfFirstMembers", ReleaseVersion::Release11, "5a1e9d73-c84f-4b06-92e7-3d60f8b1a4c5", upgradeArray},
    {"noteOwnSettingsInRows", ReleaseVersion::Release11, "c0a6e5b7-2f14-4d93-8e6a-71b9d3f0482c", upgradeArray},
    {"noteCarriersOfRows", ReleaseVersion::Release11, "1aa3fe77-7b97-47a3-8cae-4f02ff9ce4ef", upgradeArray},
    {"separateRowsOfGroups", ReleaseVersion::Release11, "1fbfae2c-e09e-4a8d-b0e1-8e2345fe399e", upgradeArray}};

static bool forgetMissingMembers(ADocument* doc) {
    return forgetMissingElements(doc, BaseArray::s_GetARunTimeClass(), "arrays");
}
// Constructing this object registers the repair, so it is needed although nothing refers to it.
static const RegisterLoadRepair kForgetMissingMembers(forgetMissingMembers);
