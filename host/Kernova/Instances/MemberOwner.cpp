/*
 * Keeps elements, such as joists, in numbered places that their owner computes. The owner's
 * m_members maps place numbers to element ids, and a cell on the member holds the owner's id and
 * the number; both must agree. Finishing the owner schedules fillPlaces(), which makes and removes
 * members, and a regeneration step then moves each held member to its place. A locked member is
 * held; an unlocked one stays where it is. Joined ends may keep an offset from the place.
 */
#include "Kernova/Instances/MemberOwner.h"

#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>
#include <vector>

// ---- The cell of a member -----------------------------------------------------------------------------------------

constexpr int kNoPlace = -1;

// Ties a member to its owner and remembers where it was last laid. The recorded ends are those of
// the place, not the member's real ones, so the difference shows how far joined ends have followed
// other elements.
class MemberCell : public Cell {
    A_CLASS(MemberCell)
public:
    MemberCell() = default;
    MemberCell(ElementId ownerId, int place) : m_ownerId(ownerId), m_place(place) {}
    ElementId getOwnerId() const { return m_ownerId; }
    int getPlace() const { return m_place; }

    // Whether the owner put the member into this place. Joined ends may have moved since.
    bool isPositionedAt(const MemberPlace& place) const {
        return m_isLaid && vecAlmostEqual(m_start, place.start) && vecAlmostEqual(m_end, place.end);
    }
    // The ends in the given place, including the distance by which joined ends have followed other elements.
    void findEnds(const CurveDriver& driver, const MemberPlace& place, XYZ ends[2]) const;
    void setPositionedAt(const MemberPlace& place) {
        m_isLaid = true;
        m_start = place.start;
        m_end = place.end;
    }
    // Makes the next step lay the member anew. Without a valid record, findEnds() returns the
    // plain ends of the place, so offsets are dropped.
    void setAside() { m_isLaid = false; }
    // A copy is as long as its original, even where it isn't joined to anything.
    void setCopy() { m_isCopy = true; }
    bool isMirrored() const { return m_isMirrored; }
    void setMirrored(bool mirrored) { m_isMirrored = mirrored; }

    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void getDetermRegenSteps(const Element* member, Arr<RegenStep*>* steps) const override;
    void getAllAtoms(const Element* member, Arr<Atom>* atoms) const override {
        if (const MemberOwner* owner = MemberOwner::getOwnerOf(member))
            atoms->push_back(Atom(owner->getMemberAtomType(), member->getId()));
    }
    // Framing already depends on its host, which is the owner.
    void addDeletionParents(const Element* member, DeletionParentsArgs*, kvo::Set<ElementId>* parents, DependencySets*,
                            kvo::Set<ElementId>* referenced) const override {
        if (member->getCategoryId() != OST_StructuralFraming)
            parents->insert(m_ownerId);
        else if (referenced)
            referenced->insert(m_ownerId);
    }
    bool updateForDeletion(Element*, UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument*) override {
        return isDeleted(m_ownerId);
    }

private:
    ElementId m_ownerId;
    // Key in the owner's m_members, or kNoPlace for a part that fills no place.
    int m_place = kNoPlace;
    bool m_isLaid = false;
    XYZ m_start, m_end;
    // Mirroring toggles, so movePointMember() needs the present state to know whether another flip
    // is due.
    bool m_isMirrored = false;
    bool m_isCopy = false;
};
A_CLASS_DEF(MemberCell, Cell, A_CREATE)
A_FIELDS(MemberCell, 1, A_F(m_ownerId), A_F(m_place), A_F(m_isLaid), A_F(m_start), A_F(m_end), A_F(m_isMirrored),
         A_F(m_isCopy))

// If the member was moved together with everything that its ends are joined to, for instance in a copy of a group, its
// ends keep their offsets from the place.
void MemberCell::findEnds(const CurveDriver& driver, const MemberPlace& place, XYZ ends[2]) const {
    const XYZ before[] = {m_start, m_end}, now[] = {place.start, place.end};
    XYZ current[2], wayBefore = m_end - m_start, way = place.end - place.start;
    // The calls return true on failure. A member or place of zero length therefore counts as not
    // laid and gets the plain ends of the place.
    const bool isLaid = m_isLaid && !driver.getEnds(&current[0], &current[1]) && !vecUnit(&wayBefore) && !vecUnit(&way);
    for (const int end : {0, 1}) {
        ends[end] = now[end];
        if (!isLaid || !(m_isCopy || driver.isJoinedAtEnd(end)) || vecAlmostEqual(current[end], before[end]))
            continue;
        const XYZ left = current[end] - before[end], up(0.0, 0.0, left.z);
        const double along = vecDot(left, wayBefore);
        // With an unchanged direction the whole offset is kept. After a turn, only an offset along
        // the member and up or down is carried over: a level member laid from (0,0,0) to (10,0,0)
        // whose end stopped at (9.5,0,0) has along = -0.5, and in a place from (0,0,0) to (0,10,0)
        // that end gets (0,9.5,0). Any other offset is dropped.
        if (vecAlmostEqual(wayBefore, way))
            ends[end] = now[end] + left;
        else if (vecAlmostEqual(left, along * wayBefore + up))
            ends[end] = now[end] + along * way + up;
    }
}

A_CLASS_DEF(MemberOwner, Element, A_ABSTRACT)
A_FIELDS(MemberOwner, 1, A_F(m_members))

namespace {

const MemberCell* findCell(const Element* member) {
    return member ? member->getCells().getUniqueCell<MemberCell>() : nullptr;
}

// A point-based member belongs to its owner's storey, even if the owner is below its level.
bool movePointMember(const MemberPlace& place, ElementId levelId, Instance* member) {
    const bool isElsewhere = levelId.isValid() && member->getAssocLevelId() != levelId;
    if (isElsewhere)
        member->setAssocLevelIdIfSupported(levelId);
    const XYZ way = place.end - place.start;
    const bool hasGone = DLLAccess_Tarnhold::getInstance()->setInstancePlacement(member, place.start, way);
    if (findCell(member)->isMirrored() == place.isMirrored)
        return hasGone || isElsewhere;
    // A vertical plane through the start and along the member, so the flip swaps its sides but
    // keeps start and direction.
    const Plane alongWay(vecCross(way, {0.0, 0.0, 1.0}).unit(), place.start);
    member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setMirrored(place.isMirrored);
    member->getMoveHelper()->mirror(&alongWay, {}, nullptr);
    return true;
}

// False if it is already there.
bool moveToMemberPlace(const MemberPlace& place, ElementId levelId, Instance* member) {
    const CurveDriver* driver = member->getCurveDriver();
    if (!driver)
        return movePointMember(place, levelId, member);
    if (findCell(member)->isPositionedAt(place))
        return false;
    XYZ start, end, ends[2];
    // Must run before setPositionedAt(), because offsets are measured against the former place,
    // which that call overwrites.
    findCell(member)->findEnds(*driver, place, ends);
    member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setPositionedAt(place);
    if (!driver->getEnds(&start, &end) && vecAlmostEqual(start, ends[0]) && vecAlmostEqual(end, ends[1]))
        return false;
    member->getCurveDriverForWrite()->setLineEnds(member, ends[0], ends[1]);
    return true;
}

// Runs before all steps that determine the position of a member and its ends.
class KeepMemberInPlaceStep : public RegenStep {
public:
    using RegenStep::RegenStep;
    // With a list, adds the atoms that the step depends on; with null, moves the member. The step
    // reports that it did nothing if the member isn't held, its place can't be determined or it is
    // there already.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* member = doc->getElementAs<Instance>(getElementId());
        bool isHeld = false;
        const MemberOwner* owner = MemberOwner::getOwnerOf(member, &isHeld);
        MemberPlace place;
        if (owner && parents) {
            owner->getPlaceParents(parents);
            // Without a curve, the member's own placement, level and elevation are parents and so
            // come before this step.
            for (const int own : {AtomType::InstancePlacement, AtomType::AssocLevel, AtomType::Elevation})
                if (!member->getCurveDriver())
                    parents->push_back(Atom(own, member->getId()));
        } else if (!parents && !(isHeld && owner->getPlace(findCell(member)->getPlace(), &place) &&
                                 moveToMemberPlace(place, owner->getAssocLevelId(), member))) {
            setStepDidNothing();
        }
        return Err_Success;
    }
};

// A released member has no owner.
void cutOff(Element* member) {
    // getOwnerOf() relies on the cell, so callers must read the owner and the place number before
    // this.
    if (const MemberCell* cell = findCell(member))
        member->removeCell(cell);
    if (member->isLockedByElement())
        member->setLocked_(false);
    member->markAtomTouched(AtomType::CurveSketchPlane);
}

}  // namespace

void MemberCell::getDetermRegenSteps(const Element* member, Arr<RegenStep*>* steps) const {
    if (const MemberOwner* owner = MemberOwner::getOwnerOf(member))
        steps->push_back(new KeepMemberInPlaceStep(owner->getMemberAtomType(), member->getId()));
}

// ---- Membership ---------------------------------------------------------------------------------------------------

MemberOwner* MemberOwner::getOwnerOf(const Element* member, bool* isHeld) {
    // Checks the link from both sides: the cell names an owner and a place, and the owner must
    // list this very element there. A replaced member, a copy that still names the original's
    // owner or a part from addPart() yields null. A null member is allowed.
    const MemberCell* cell = findCell(member);
    const ADocument* doc = cell ? member->getDocument() : nullptr;
    auto* owner = doc ? const_cast<MemberOwner*>(doc->getElementAs<MemberOwner>(cell->getOwnerId())) : nullptr;
    const ElementId* listed = owner ? kvo::find(owner->m_members, cell->getPlace()) : nullptr;
    const bool isMember = listed && *listed == member->getId();
    if (isHeld)
        *isHeld = isMember && member->isLockedByElement();
    return isMember ? owner : nullptr;
}

bool MemberOwner::hasMember(ElementId id) const { return getOwnerOf(getDocument()->getElement(id)) == this; }

void MemberOwner::addFreeMembers(const ADocument& doc, kvo::Set<ElementId>* ids) {
    // Iterates over a copy, since ids are inserted into the set meanwhile.
    for (const ElementId ownerId : kvo::Set<ElementId>(*ids))
        if (const auto* owner = doc.getElementAs<MemberOwner>(ownerId))
            for (const auto& [number, id] : owner->m_members)
                if (const Element* member = doc.getElement(id); member && !member->isLockedByElement())
                    ids->insert(id);
}

// Returns a held member to its plain place: clearing the record makes the touched step lay it
// again. Unlocked members are left alone.
void MemberOwner::onMemberDrawn(Element* member) {
    bool isHeld = false;
    const MemberOwner* owner = getOwnerOf(member, &isHeld);
    if (!isHeld)
        return;
    member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setAside();
    member->markAtomTouched(owner->getMemberAtomType());
}

void MemberOwner::bindMember(Element* member, ElementId ownerId) const {
    DLLAccess_Tarnhold::getInstance()->setHostId(member, ownerId);
}

// The place stays in m_members with an invalid id, so needsFilling() counts it as taken and no new
// member appears there. An unlisted element that names this owner, such as a part, only loses its
// host, cell and lock.
void MemberOwner::release(Element* member) {
    const MemberCell* cell = findCell(member);
    if (!cell || cell->getOwnerId() != getId())
        return;
    if (getOwnerOf(member) == this) {
        preTouch();
        m_members[cell->getPlace()] = ElementId();
        markAtomTouched(AtomType::Finish);  // for arrays and groups that repeat the owner
    }
    bindMember(member, ElementId());
    cutOff(member);
}

// The former member keeps its cell, but getOwnerOf() no longer accepts it because the place now
// lists the new id. The lock is passed on, so an unlocked member is replaced by an unlocked one.
void MemberOwner::replaceMember(Element* former, Element* by) {
    const MemberCell* cell = findCell(former);
    if (!cell || cell->getOwnerId() != getId())
        return;
    preTouch();
    m_members[cell->getPlace()] = by->getId();
    by->addCell(new MemberCell(getId(), cell->getPlace()));
    bindMember(by, getId());
    by->setLocked_(former->isLockedByElement());
    takeBack(by);
}

// ---- Filling the places -------------------------------------------------------------------------------------------

// Where the girder crosses the vertical plane through the joist.
static bool findCrossing(const GCurve& girder, const XYZ& start, const XYZ& end, XYZ* point) {
    // A vertical or zero-length joist spans no plane. That case, no crossing and several crossings
    // all return false and leave *point unchanged.
    XYZ across;
    Arr<XYZ> crossings;
    if (vecCrossUnit(end - start, {0.0, 0.0, 1.0}, &across) ||
        intersectSurfWithCurve(Plane(across, start), girder, true, true, nullptr, &crossings) !=
            IntersectionResult::Points ||
        crossings.size() != 1)
        return false;
    *point = crossings[0];
    return true;
}

// The girder may have been rotated or tilted. Then its distance and height differ from place to place.
static bool extendToGirder(const CurveDriver& other, int end, const MemberPlace& place, const ADocument& doc,
                           XYZ* point) {
    // Uses the first element at whose side the other joist ends and whose curve crosses the planes
    // of both joists. The new end takes x and y from the crossing here, while z changes by the
    // girder's height difference: crossings at 3.2 here and 3.0 at the other joist raise it by
    // 0.2. Otherwise *point stays as it was.
    Arr<EndInfo> joined;
    other.getElemsAtControlJoin(end, &joined);
    for (const EndInfo& one : joined) {
        const Element* girder = one.isSide() ? doc.getElement(one.getElementId()) : nullptr;
        const GCurve* line = girder && girder->getCurveDriver() ? girder->getCurveDriver()->getCurve() : nullptr;
        XYZ crossing, otherCrossing;
        if (line && findCrossing(*line, place.start, place.end, &crossing) &&
            findCrossing(*line, other.getStart(), other.getCurve()->getEnd(1), &otherCrossing)) {
            *point = {crossing.x, crossing.y, point->z + crossing.z - otherCrossing.z};
            return true;
        }
    }
    return false;
}

// Girders may have moved since the floor was drawn. A joist that is added later ends at the same ones as another one.
// So do the free ends of existing joists, if the girders pass there.
static void alignWith(const Element* other, const MemberPlace& place, Instance* member, bool isNew) {
    if (!other || !other->getCurveDriver() || !member->getCurveDriver())
        return;
    const CurveDriver &driver = *other->getCurveDriver(), &own = *member->getCurveDriver();
    XYZ ends[2], before[2];
    findCell(other)->findEnds(driver, place, ends);
    findCell(member)->findEnds(own, place, before);
    // Where no girder is found, a new member takes over the other joist's offset, while an
    // existing one keeps its own end.
    for (const int end : {0, 1})
        if (!extendToGirder(driver, end, place, *other->getDocument(), &ends[end]) && !isNew)
            ends[end] = before[end];
    member->getCurveDriverForWrite()->setLineEnds(member, ends[0], ends[1]);
    // Recording the place makes the regeneration step leave the aligned ends alone.
    member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setPositionedAt(place);
}

// Has a held member laid again without offsets and its ends joined anew later.
void MemberOwner::takeBack(Element* member) {
    if (findCell(member))
        member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setAside();
    member->markAtomTouched(getMemberAtomType());
    autoJoinLater(getDocument(), {member->getId()});
}

// The regeneration will move the members. Here they are only moved temporarily, to test which elements they leave.
void MemberOwner::unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved) {
    detachRemainingEnds(moved);
    // Members with a loose end wait until the loop is done, because the one to align them with,
    // joined at both ends, may come later.
    std::vector<std::pair<Instance*, MemberPlace>> free;
    const Instance* joined = nullptr;
    for (const auto& [number, id] : m_members) {
        auto* member = getDocument()->getElementAs<Instance>(id);
        CurveDriver* driver = member && member->isLockedByElement() ? member->getCurveDriverForWrite() : nullptr;
        MemberPlace place;
        XYZ before[2], ends[2];
        if (!driver || driver->getEnds(&before[0], &before[1]) || !getPlace(number, &place))
            continue;
        // Has to precede takeBack(), which invalidates the record that the offsets are measured
        // from.
        findCell(member)->findEnds(*driver, place, ends);
        driver->setLineEnds(member, ends[0], ends[1], false);
        const bool hasLeft = member->getMoveHelper()->unjoinStationaryElements(trf, moved);
        driver->setLineEnds(member, before[0], before[1], false);
        if (driver->isJoinedAtEnd(0) && driver->isJoinedAtEnd(1))
            joined = member;
        else
            free.emplace_back(member, place);
        if (!hasLeft)
            continue;
        takeBack(member);
        // Ends adapted to the girders may differ from the place, and the member would then miss the girders on the
        // other side.
        if (almostEqual(vecDist(ends[0], ends[1]), vecDist(place.start, place.end))) {
            // Reverses the setAside() in takeBack(), so the step leaves the member here. If the
            // place is 10 long but the adapted ends are 9.5 apart, this is skipped and the step
            // lays the full 10.
            driver->setLineEnds(member, ends[0], ends[1]);
            member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setPositionedAt(place);
        }
    }
    for (const auto& [member, place] : free)
        alignWith(joined, place, member, false);
}

void MemberOwner::leaveFormerPlaces() {
    // Only the owner itself is passed as moved; detachRemainingEnds() adds its members through
    // hasMember().
    const kvo::Set<ElementId> own{getId()};
    unjoinStationaryElements(Trf(), PickIsMemberOfElementIdSet(own));
}

void MemberOwner::detachRemainingEnds(const MovePickPredicate& moved) {
    // Members move together, so an end joined to another member of this owner isn't treated as
    // left behind.
    const kvo::Closure1<ElementId, bool> isMovedToo = [&](ElementId id) { return hasMember(id) || moved.isMoved(id); };
    for (const auto& [number, id] : m_members) {
        Element* member = getDocument()->getElement(id);
        const CurveDriver* driver = member && member->isLockedByElement() ? member->getCurveDriver() : nullptr;
        MemberPlace place;
        XYZ before[2], ends[2];
        if (!driver || driver->getEnds(&before[0], &before[1]) || !getPlace(number, &place))
            continue;
        findCell(member)->findEnds(*driver, place, ends);
        if (::detachRemainingEnds(getDocument(), id, before, ends, isMovedToo))
            takeBack(member);
    }
}

void MemberOwner::rejoinEnds(int end) {
    // Detaches this end of held members only; takeBack() then has them laid and joined again.
    for (const auto& [number, id] : m_members) {
        Element* member = getDocument()->getElement(id);
        bool isChanged = false;
        if (!member || !member->isLockedByElement() || !member->getCurveDriver())
            continue;
        member->getCurveDriverForWrite()->structDetachEnd(end, &isChanged);
        detachEntEnd(getDocument(), member, end);
        takeBack(member);
    }
}

// Compares numbers only, so one with an invalid id counts as filled. Equal sizes aren't enough:
// places 0 to 3 and members at 0, 1, 2 and 4 are four each, yet 3 is missing. getPlaceNumbers()
// must not repeat a number, or the sizes would differ even after filling.
bool MemberOwner::needsFilling() const {
    const Arr<int> numbers = getPlaceNumbers();
    return numbers.size() != static_cast<int>(m_members.size()) ||
           std::any_of(numbers.begin(), numbers.end(), [&](int number) { return !m_members.count(number); });
}

// Deletes members of places that no longer exist, unless the user has moved them.
void MemberOwner::keepOnlyPlaces(const kvo::Set<int>& left) {
    ADocument* doc = getDocument();
    // Collected first, because release() and deletions change m_members.
    Arr<ElementId> leaving;
    for (const auto& [number, id] : m_members)
        if (!left.count(number))
            leaving.push_back(id);
    for (ElementId id : leaving) {
        Element* member = doc->getElement(id);
        if (member && !member->isLockedByElement())
            release(member);
        else if (member)
            doc->deleteElementAndChildren(id);
    }
    preTouch();
    // Forgets empty places too. If five places shrink to three and grow back to five, 3 and 4 get
    // new members, even if one had been deleted by then.
    std::erase_if(m_members, [&](const auto& member) { return !left.count(member.first); });
}

// With kNoPlace, getOwnerOf() yields null and no step moves the part, but its cell still ties it
// to the owner's deletion. No real place may use that number.
void MemberOwner::addPart(Element* part) { part->addCell(new MemberCell(getId(), kNoPlace)); }

void MemberOwner::clearPlaces() {
    keepOnlyPlaces({});
    markAtomTouched(AtomType::Finish);
}

// Entries that are present are skipped even if their id is invalid, so a place whose member was
// deleted or released stays empty. A place that getPlace() can't determine isn't listed and is
// tried again next time.
Err MemberOwner::fillPlaces() {
    if (!needsFilling())
        return Err_Success;
    const Arr<int> numbers = getPlaceNumbers();
    keepOnlyPlaces(kvo::Set<int>(numbers.begin(), numbers.end()));
    Arr<ElementId> added;
    // With places 0 to 4 and held members at 0 to 2, the new ones at 3 and 4 are both aligned with
    // 2. If no held member precedes a new one, this is invalid and the step lays the new one in
    // its plain place.
    ElementId last;  // of those that were there before and are held
    for (int number : numbers) {
        MemberPlace place;
        if (const ElementId* present = kvo::find(m_members, number)) {
            const Element* element = getDocument()->getElement(*present);
            if (element && element->isLockedByElement())
                last = *present;
            continue;
        }
        if (!getPlace(number, &place))
            continue;
        Instance* member = makeMember(place);
        if (!member)
            return Err_Failure;
        preTouch();  // again, because setting an option looks up dependencies
        m_members[number] = member->getId();
        // Needed before alignWith(), which reads and writes the cell.
        member->addCell(new MemberCell(getId(), number));
        alignWith(getDocument()->getElement(last), place, member, true);
        bindMember(member, getId());
        takePhasesOf(member, *this);
        member->setDesignOptionId(getDesignOptionId());
        member->setLocked_(true);
        member->markAtomTouched(getMemberAtomType());  // point-based members aren't rotated correctly yet
        added.push_back(member->getId());
    }
    if (!added.empty()) {
        autoJoinLater(getDocument(), added);
        onMembersAdded();
    }
    return Err_Success;
}

int MemberOwner::countPlaces(double length, double spacing) {
    // The tolerance keeps an exact fit from losing a place: 0.3 / 0.1 comes out slightly below 3
    // and would be cut to 2.
    const double count = spacing > 0.0 ? length / spacing + kVecTolerance : 0.0;
    // Counts one more than the gaps: a length of 10 with a spacing of 2.5 gives 4 + 1 = 5. The
    // limit comes before the conversion, since a double too large for int must not be converted. A
    // spacing of zero or less gives 1.
    return count > 0.0 ? static_cast<int>(std::min<double>(count, kMaxMembers)) + 1 : 1;
}

Arr<int> MemberOwner::countUp(int count) {
    Arr<int> numbers;
    // Applies the limit again, because countPlaces() can return kMaxMembers + 1.
    for (int i = 0; i < std::min(count, kMaxMembers); ++i)
        numbers.push_back(i);
    return numbers;
}

// Unlocked members and those that have been given another type keep theirs.
void MemberOwner::changeMemberTypes(ElementId from, ElementId to) {
    for (const auto& [number, id] : m_members)
        if (Element* member = getDocument()->getElement(id);
            member && member->isLockedByElement() && member->getTypeId() == from) {
            member->setLocked_(false);  // a locked member can't change its type
            member->changeTypeIdInternal(to, nullptr, false);
            member->setLocked_(true);
        }
}

// ---- Element ------------------------------------------------------------------------------------------------------

void MemberOwner::getAllAtoms(Arr<Atom>* atoms) const {
    Element::getAllAtoms(atoms);
    atoms->push_back(Atom(getOwnAtomType(), getId()));
}

Err MemberOwner::finishOrGetParents(Arr<Atom>* parents) {
    // Filling makes and deletes elements, so it is only scheduled here. The choice depends on
    // entries, not on living members: an owner whose members were all deleted still has its
    // numbers and isn't treated like a new or cleared one.
    if (parents)
        getPlaceParents(parents);
    else if (m_members.empty() && needsFilling())
        callBeforeNextCall<&MemberOwner::fillPlaces>(*this);
    else if (needsFilling())
        callLater<&MemberOwner::fillPlaces>(*this);
    return Element::finishOrGetParents(parents);
}

void MemberOwner::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                     DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // Members are referenced and not added as parents, so deleting one doesn't take the owner with
    // it; updateForDeletion() empties the place instead.
    if (referenced)
        for (const auto& [number, id] : m_members)
            if (id.isValid())
                referenced->insert(id);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void MemberOwner::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                    ADocument* doc) {
    preTouch();
    for (auto& [number, id] : m_members)
        if (id.isValid() && isDeleted(id)) {
            // Kept as an empty entry. If it were erased, needsFilling() would be true and the
            // deleted member would be made again.
            id = ElementId();
            markAtomTouched(AtomType::Finish);
        }
    Element::updateForDeletion(args, isDeleted, doc);
}

void MemberOwner::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                  const kvo::Set<ElementId>& copied) const {
    // Takes unlocked members along as well, since they are still listed.
    for (const auto& [number, id] : m_members)
        if (id.isValid())
            children->insert(id);
    Element::addCopyChildren(args, children, copied);
}

// ---- Copies: a member copied without its owner becomes independent ------------------------------------------------

struct MemberCopies {
    // Joins them like newly drawn members, because the elements at which their originals end may not have been copied.
    static void rejoinLater(const MemberOwner& owner) {
        // takeBack() would be wrong here: it clears the record, and the copies would lose the
        // offsets that setCopy() preserves.
        Arr<ElementId> held;
        for (const auto& [number, id] : owner.m_members)
            if (Element* member = owner.getDocument()->getElement(id);
                member && member->isLockedByElement() && member->getCurveDriver()) {
                member->getCellsForWrite().getUniqueCellFW<MemberCell>()->setCopy();
                held.push_back(id);
            }
        if (!held.empty())
            autoJoinLater(owner.getDocument(), held);
    }
    static void repair(ADocument* doc, const kvo::Set<ElementId>& copies) {
        for (ElementId id : copies) {
            Element* copy = doc->getElement(id);
            if (auto* owner = asKindOf<MemberOwner>(copy)) {
                owner->preTouch();
                // Entries whose element wasn't copied are erased, so their places count as missing
                // and get new members. Invalid ids stay, so places left empty in the original
                // remain empty in the copy.
                std::erase_if(owner->m_members, [&](const auto& member) {
                    return member.second.isValid() && !copies.count(member.second);
                });
                rejoinLater(*owner);
            } else if (const MemberCell* cell = findCell(copy); cell && !copies.count(cell->getOwnerId())) {
                // The copied cell still names the original's owner. Unless the copy is cut off, it
                // would stay tied to that owner's deletion.
                if (const auto* owner = doc->getElementAs<MemberOwner>(cell->getOwnerId()))
                    owner->bindMember(copy, ElementId());
                cutOff(copy);
            }
        }
    }
};

namespace {
// Constructing this object at load time registers repair() for copied elements.
const RegisterCopyRepair kRepair(&MemberCopies::repair);
}
