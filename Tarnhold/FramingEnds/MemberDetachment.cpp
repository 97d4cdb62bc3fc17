// Unjoins beams and braces from their neighbours: from elements that never exist at the same time, from those that
// weren't copied with them, and from those left behind when a member or one of its ends moves.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace {

// True if any of them supported the end.
template <class Test>
bool removeSupports(FamilyInstance* member, int end, const Test& isLeft) {
    // The test is asked about each valid support of the end, and only those it accepts are
    // cleared. Other supports at the same end stay.
    const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
    bool hasLeft = false;
    for (const int slot : FamInstCurveDriver::getCarrierSlots(end))
        if (driver->getStructRef(slot).isValid() && isLeft(driver->getStructRef(slot))) {
            member->getFamInstCurveDriverForWrite()->clearAttachmentData(member, end);
            member->getFamInstCurveDriverForWrite()->setStructRef(member, ElementId(), slot);
            // Marks the end as changed, so that whatever depends on it can tell that its support
            // is gone.
            member->markAtomTouched(AtomType::CurveEnd, end);
            hasLeft = true;
        }
    // The face that the end refers to is kept separately from the slots. Removing it doesn't count
    // as losing a support, so it has no influence on the result.
    if (const Pick* face = driver->getEndRef(end); face && !face->isNull() && isLeft(face->getElemId()))
        member->getFamInstCurveDriverForWrite()->removeEndRef(end);
    return hasLeft;
}

}  // namespace

// Non-bearing walls only cut members if the user has made them do so. Those cuts are kept.
static bool hasStoppedBearing(const ADocument& doc, ElementId wallId) {
    // True only for a wall that was bearing in its former state and isn't now. A wall without a
    // former state, or one that never was bearing, gives false, so its cuts are kept.
    const auto* wall = doc.getElementAs<VWall>(wallId);
    if (!wall || wall->isStructural_(false))
        return false;
    const auto* former = findFormer<VWall>(CommitRounds::getFormerElements(doc), doc, wallId);
    return former && former->isStructural_(false);
}

void unjoinElementsThatNeverCoexist(FamilyInstance* member) {
    // An element that can't be found in the document doesn't count as never there, so references
    // to it aren't removed here.
    const auto isNeverThere = [member](ElementId id) {
        const Element* other = member->getDocument()->getElement(id);
        return other && !mayRelyOn(member, other);
    };
    for (const int end : {0, 1})
        removeSupports(member, end, isNeverThere);
    for (const CutPairGStep* cut : CutPairGStep::getAllCutPairSteps(member))
        if (const ElementId cutter = cut->getWithId();
            isNeverThere(cutter) || hasStoppedBearing(*member->getDocument(), cutter))
            CutPairGStep::removeCutPairStep(member, cutter);
}

void rejoinAfterMaterialChange(const FamilyInstance& member) {
    if (!isStructuralMember(member) || member.isInAFamily())
        return;
    // The members that this one carries are joined again in the same call, because their ends
    // depend on how this one is joined.
    Arr<EndInfo> carried;
    FamInstCurveDriver::getStructJoinChildren(member.getDocument(), &member, carried);
    Arr<ElementId> ids{member.getId()};
    for (const EndInfo& info : carried)
        ids.push_back(info.getElementId());
    autoJoinAtEnd(member.getDocument(), ids);
}

// Runs as a deferred call, so the category is checked at that time. If it is structural again by
// then, the joins stay.
static void detachUnlessStructural(FamilyInstance* former) {
    if (!former->getFamInstCurveDriver() || isStructuralMember(*former))
        return;
    for (const int end : {0, 1})
        removeSupports(former, end, [](ElementId) { return true; });
    detachAll(former->getDocument(), former);
}

void unjoinAfterCategoryChange(const FamilyInstance& former) { callLater<detachUnlessStructural>(former); }

// ---- Copies --------------------------------------------------------------------------------------------------------

namespace {

// A copy ends at elements copied with it, not at the supports of its original. Otherwise it would move back there.
void removeForeignSupports(FamilyInstance* member, const kvo::Set<ElementId>& copies) {
    for (const int end : {0, 1}) {
        removeSupports(member, end, [&](ElementId carrier) { return !copies.count(carrier); });
        member->markAtomTouched(AtomType::CurveEnd, end);  // the original may be set back from another element
    }
}

// The members to change and the elements to keep are separate sets. A new copy may stay on any
// element of the second set, not just on those of the first.
void removeForeignSupports(ADocument* doc, const kvo::Set<ElementId>& newCopies, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : newCopies)
        if (auto* member = doc->getElementAs<FamilyInstance>(id); member && member->getFamInstCurveDriver())
            removeForeignSupports(member, copies);
}

// In an array, the far end of a beam is supported by the next post, which is itself a copy. Each beam therefore keeps
// its own support.
void keepRefsToOriginals(Element* copy, const kvo::Set<ElementId>& originals) {
    // Here the kept set consists of the originals, so the copy loses the supports that aren't
    // among them.
    if (auto* member = asKindOf<FamilyInstance>(copy); member && member->getFamInstCurveDriver())
        removeForeignSupports(member, originals);
}
// Gives the copy the supports and cuts of the former element, except for those by twins. A slot
// that the copy already uses isn't overwritten.
void keepOwnSupports(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    const auto* before = asKindOf<const FamilyInstance>(&former);
    auto* member = asKindOf<FamilyInstance>(copy);
    if (!before || !before->getFamInstCurveDriver() || !member || !member->getFamInstCurveDriver())
        return;
    for (int slot = 0; slot < 4; ++slot)
        if (const ElementId id = before->getFamInstCurveDriver()->getStructRef(slot);
            id.isValid() && !twins.count(id) && !member->getFamInstCurveDriver()->getStructRef(slot).isValid())
            member->getFamInstCurveDriverForWrite()->setStructRef(member, id, slot);
    for (const CutPairGStep* cut : CutPairGStep::getAllCutPairSteps(before))
        if (!twins.count(cut->getWithId()))
            CutPairGStep::addCutPairStep(member, cut->getWithId());
    CutPairGStep::removeCutPairStep(member, before->getId());  // the original may be cut by this very copy
}
// If the original had a support at an end before and has none now, the copy loses its supports at
// that end too. An end that was free already, or is still supported, changes nothing.
void detachLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const auto *former = asKindOf<const FamilyInstance>(before), *first = asKindOf<const FamilyInstance>(&original);
    auto* member = asKindOf<FamilyInstance>(copy);
    for (const int end : {0, 1})
        if (former && former->getFamInstCurveDriver() && former->getFamInstCurveDriver()->hasCarrier(end) && first &&
            first->getFamInstCurveDriver() && !first->getFamInstCurveDriver()->hasCarrier(end) && member)
            removeSupports(member, end, [](ElementId) { return true; });
}
const RegisterCopyRepair kRemoveForeignSupports(nullptr, keepRefsToOriginals, keepOwnSupports, removeForeignSupports,
                                                detachLikeOriginal);

}  // namespace

// ---- Moves ---------------------------------------------------------------------------------------------------------

namespace {

// The copies in an array follow only after regeneration.
void rejoinAfterRowUpdate(const Element* other) { autoJoinLater(other->getDocument(), {other->getId()}); }

// Lives for one move. The curve of the member is already at its new position, while its solid and
// the neighbours that stay are not. The transform and the predicate are held by reference, so they
// must outlive this object.
class MovedMember {
public:
    MovedMember(FamilyInstance* member, const Trf& trf, const MovePickPredicate& moved)
        : m_member(member), m_trf(trf), m_moved(moved), m_doc(member->getDocument()) {}

    bool unjoinStationaryElements() {
        const FamInstCurveDriver& driver = getDriver();
        // The checks below use these ends and the length and direction derived from them. If the
        // ends can't be read, nothing is unjoined.
        if (driver.getEnds(&m_ends[0], &m_ends[1]))
            return false;
        m_along = m_ends[1] - m_ends[0];
        m_length = vecLength(m_along);
        vecUnit(&m_along);
        // Done first, because it can change an end and the length, and the next check compares
        // distances with half of that length.
        for (const int end : {0, 1})
            slideAlongColumn(end);
        // Sliding too far at one end gives up the stationary neighbours at both ends. The check
        // covers both before anything is unjoined, so removing joins at the first end can't affect
        // the answer for the second.
        const bool isGone = hasSlidPastNeighbor(0) || hasSlidPastNeighbor(1);
        // Has to come before the joins are judged. A neighbour that has been pulled to the new end
        // no longer counts as off its join, so the corner stays together.
        for (const int end : {0, 1})
            if (!isGone)
                moveLastNeighbor(end);
        bool hasLeft = false;
        for (const int end : {0, 1}) {
            const auto isLeft = [&](ElementId id) { return stays(id) && (isGone || !isStillCarriedBy(id, end)); };
            // The call stands before the former value, so it is made for the second end even if
            // the first has already lost something. The next line keeps to the same order.
            hasLeft = removeSupports(m_member, end, isLeft) || hasLeft;
            hasLeft = ((isGone || isOffItsJoin(end)) && leaveJoin(end)) || hasLeft;
        }
        return hasLeft;
    }

    // Other members that end at this one follow it as long as their line still meets it, and no other member remains in
    // its place.
    Arr<ElementId> unjoinUnreachedMembers() const {
        // Collected first and unjoined afterwards, because unjoining changes the side joins and
        // end joins that these loops read.
        Arr<EndInfo> leaving;
        for (int i = 0; isBeam() && i < getDriver().getNumSideJoins(); ++i)
            for (const EndInfo& info : getDriver().getSideJoinInfo(i).getMembers())
                if (!info.isSide() && stays(info.getElementId()) && (isBeyondReachOf(info) || isReplacedAt(info)))
                    leaving.push_back(info);
        // Members at the ends are given up only if another one has taken the place. Whether the
        // ends themselves still fit is decided in unjoinStationaryElements.
        for (const int end : {0, 1})
            for (const EndInfo& info : isBeam() ? getStayingInJoin(end) : Arr<EndInfo>())
                if (!info.isSide() && isReplacedAt(info))
                    leaving.push_back(info);
        Arr<ElementId> ids;
        for (const EndInfo& info : leaving) {
            unjoinEnd(m_doc, info);
            ids.push_back(info.getElementId());
        }
        return ids;
    }

private:
    const FamInstCurveDriver& getDriver() const { return *m_member->getFamInstCurveDriver(); }

    // Elements that were moved, or whose host was moved, go along. A beam of a joist system that
    // isn't held stays even if its host moves. Something that is no FamilyInstance, such as a
    // wall, stays unless it was moved itself.
    bool stays(ElementId id) const {
        if (id == m_member->getId() || m_moved.isMoved(id))
            return false;
        const auto* other = m_doc->getElementAs<FamilyInstance>(id);
        bool isHeld = true;
        return !other || !m_moved.isMoved(other->getHostId()) || (other->isJoistSystemBeam(&isHeld) && !isHeld);
    }
    Arr<EndInfo> getStayingInJoin(int end) const {
        Arr<EndInfo> joined, staying;
        getDriver().getElemsAtControlJoin(end, &joined);
        for (const EndInfo& info : joined)
            if (stays(info.getElementId()))
                staying.push_back(info);
        return staying;
    }

    // ---- Supports of an end
    bool isStillCarriedBy(ElementId id, int end) const {
        // The support still holds if the end wouldn't have to move to reach it and their heights
        // still meet. The second check is needed for vertical moves, which the first may not
        // notice.
        XYZ way;
        return !getDriver().getEndMoveBasedOnJoin(m_member, end, false, &way, id, true) && vecIsNull(way) &&
               isAtHeightOf(id, end);
    }
    // The solid hasn't moved yet, so add the distance that it is going to move.
    bool isAtHeightOf(ElementId id, int end) const {
        // The end is mapped back to its former place to find how far it has risen. If it is now at
        // 12 and was at 10, the rise is 2.
        const double rise = m_ends[end].z - m_trf.invert().mapPoint(m_ends[end]).z;
        const auto* carrier = m_doc->getElementAs<FamilyInstance>(id);
        Outline own, theirs;
        // Without a vertical move, or without both boxes, the support is kept. It is also kept if
        // the end point itself lies in the box of the carrier.
        if (std::abs(rise) <= kVecTolerance || !carrier || !m_member->getBBox(&own) || !carrier->getBBox(&theirs) ||
            FamInstUtil::isEndPointInBBox(m_member, end, carrier, kJoinReach))
            return true;
        // A beam from 9 to 10 that rises by 2 will span 11 to 12. Above a carrier whose top is at
        // 10 it is too high, because 11 is more than 10 plus the reach.
        return own.getMin().z + rise <= theirs.getMax().z + kJoinReach &&
               own.getMax().z + rise >= theirs.getMin().z - kJoinReach;
    }

    // In plan, the other member's line misses this member or runs beside it. Or it meets the member only beyond the
    // other's far end, or overlaps it.
    bool isBeyondReachOf(const EndInfo& info) const {
        const Element* other = m_doc->getElement(info.getElementId());
        const GCurve* theirs = other && other->getCurveDriver() ? other->getCurveDriver()->getCurve() : nullptr;
        const GCurve& own = *getDriver().getCurve();
        XYZ along = own.getEnd(1) - own.getEnd(0);
        if (!theirs || vecUnit(&along))
            return false;
        const XYZ away = theirs->getEnd(info.getEnd()) - own.getEnd(0), way = theirs->getTangent(info.getEnd());
        // In plan this is zero if both lines run the same way, and then they have no single
        // crossing point.
        const double across = vecCross(along, way).z;
        const bool isParallel = std::abs(across) <= kVecTolerance;
        // Parallel lines that are further apart than the reach can't meet, however far they are
        // lengthened.
        if (isParallel && std::abs(vecCross(along, away).z) > kJoinReach)
            return true;
        // The distance from the start of this member to the crossing, along its line. If it starts
        // at (0, 0) along x, and the other ends at (4, 3) and runs along y, this is 4 / 1 = 4. For
        // parallel lines the end of the other one is projected instead.
        const double place = isParallel ? vecDot(away, along) : vecCross(away, way).z / across;
        // A parallel member that ends between the ends of this one would overlap it.
        if (vecsAreParallel(along, way) && place > kJoinReach && place < own.approxLength() - kJoinReach)
            return true;
        const XYZ meeting = own.getEnd(0) + place * along, farEnd = theirs->getEnd(1 - info.getEnd());
        // Points from the joined end towards the far end. The tangent at end 1 points out of the
        // curve, so it is reversed.
        const XYZ inwards = info.getEnd() == 0 ? way : -way;
        ElementId carrierId;  // of the far end, which may move as well
        const bool isHeld =
            !other->getCurveDriver()->isEndAtSideJoin(1 - info.getEnd(), &carrierId) || stays(carrierId);
        // The other member would have to turn round to reach the crossing. If it runs from x = 0
        // to its far end at x = 10 and the crossing is at x = 12, the far end is 2 behind it. This
        // isn't concluded if the far end's carrier moves along.
        const bool isBehind =
            isHeld && asKindOf<const GLine>(theirs) && vecDot(farEnd - meeting, inwards) < -kJoinReach;
        // A crossing just past an end is accepted up to the reach. On a member 20 long, 20.05
        // still holds, but 20.2 doesn't.
        return isBehind || place < -kJoinReach || place > own.approxLength() + kJoinReach;
    }

    // Whether another member runs along the line that this one has left, such as the first girder of an added bay. If
    // it is already joined to the end, nothing changes.
    bool isReplacedAt(const EndInfo& info) const {
        const CurveDriver& ending = *m_doc->getElement(info.getElementId())->getCurveDriver();
        // The ending member hasn't moved, so its end still marks where this member used to be.
        const XYZ end = ending.getCurve()->getEnd(info.getEnd());
        const GCurve& own = *getDriver().getCurve();
        // The direction is mapped back as well. Otherwise a rotated member would be compared with
        // its new direction rather than the line it has left.
        const XYZ along = m_trf.invert().mapVector(own.getEnd(1) - own.getEnd(0));
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(m_doc)->findNear(Outline(end, end), &near);
        return std::ranges::any_of(near, [&](ElementId id) {
            const auto* other = m_doc->getElementAs<FamilyInstance>(id);
            // Only an element that stays can take over. The ending member itself and those it is
            // already attached to are left out.
            const bool isOther =
                other && id != info.getElementId() && stays(id) && !ending.isAttachedAtEndTo(info.getEnd(), id);
            const CurveDriver* driver = isOther ? other->getFamInstCurveDriver() : nullptr;
            const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
            double distance = 0.0;
            return line && vecsAreParallel(line->getDirection(), along) &&
                   !line->closestPoint(end, nullptr, nullptr, false, &distance) && distance <= kJoinReach;
        });
    }

    // ---- Joined members
    // The point where the member's line, lengthened or shortened, meets the other one.
    std::optional<XYZ> findMeeting(int end, const EndInfo& info) const {
        const Element* other = m_doc->getElement(info.getElementId());
        const GCurve* curve = other && other->getCurveDriver() ? other->getCurveDriver()->getCurve() : nullptr;
        // Horizontal and at right angles to the member. For a vertical member it has no length, so
        // no meeting is reported.
        XYZ across(-m_along.y, m_along.x, 0);
        if (!curve || vecUnit(&across))
            return std::nullopt;
        if (!info.isSide())
            return curve->getEnd(info.getEnd());
        // The upright plane contains the line of the member, so a neighbour at another height or
        // with a slope still gives a crossing.
        const Plane upright(across, m_ends[end]);
        Arr<XYZ> points;
        intersectSurfWithCurve(upright, *curve, true, false, nullptr, &points);
        // A neighbour that stops 0.05 before the plane has no crossing, but its end is within the
        // reach and is used as one.
        for (const int other : {0, 1})  // slightly beyond the end the join still holds
            if (std::abs(vecDot(curve->getEnd(other) - m_ends[end], across)) <= kJoinReach)
                points.push_back(curve->getEnd(other));
        const auto isNearer = [&](const XYZ& a, const XYZ& b) {
            // A curved neighbour can cross the plane more than once. The crossing nearest to the
            // end in plan is taken.
            return vecDist2d(a, m_ends[end]) < vecDist2d(b, m_ends[end]);
        };
        return points.empty() ? std::nullopt : std::optional(*std::min_element(points.begin(), points.end(), isNearer));
    }
    // The checks built on a meeting need a straight line. For braces and curved beams this is
    // false, and the callers then see no neighbours.
    bool isBeam() const {
        return m_member->getStructType() == StructuralType::Beam && asKindOf<const GLine>(getDriver().getCurve());
    }
    bool hasSlidPastNeighbor(int end) const {
        const Arr<EndInfo> staying = isBeam() ? getStayingInJoin(end) : Arr<EndInfo>();
        return std::any_of(staying.begin(), staying.end(), [&](const EndInfo& info) {
            const std::optional<XYZ> meeting = findMeeting(end, info);
            // Measured along the line of the member. With a length of 10, a neighbour met 4 from
            // the end can be followed, while one met 6 away is given up.
            return meeting && std::abs(vecDot(*meeting - m_ends[end], m_along)) > 0.5 * m_length + kVecTolerance;
        });
    }
    // A single neighbour at the end follows the member. Several neighbours don't, and leaning columns follow only their
    // first beam.
    bool isOffItsJoin(int end) const {
        const Arr<EndInfo> staying = isBeam() ? getStayingInJoin(end) : Arr<EndInfo>();
        Arr<EndInfo> joined;
        getDriver().getElemsAtControlJoin(end, &joined);
        return std::any_of(staying.begin(), staying.end(), [&](const EndInfo& info) {
            const auto* other = m_doc->getElementAs<FamilyInstance>(info.getElementId());
            // A leaning column follows its first beam, so that beam is never off it. Other beams
            // have to be still carried at their new place.
            if (other && other->isCurveDrivenColumn())
                return !getDriver().isPrimaryBeamInColumnJoin(m_member, end) && !isStillCarriedBy(other->getId(), end);
            const std::optional<XYZ> meeting = findMeeting(end, info);
            // A side neighbour is lost if there is no meeting, or if the end is now at a joint of
            // that neighbour. An end neighbour is lost if it no longer touches and can't follow.
            // The joined list includes the member itself, so more than 2 means at least two
            // neighbours.
            return info.isSide() ? !meeting || isAtJointOf(info.getElementId(), end)
                                 : meeting && !vecAlmostEqual(*meeting, m_ends[end]) &&
                                       (joined.size() > 2 || liesBesideLineOf(info, *meeting - m_ends[end]));
        });
    }
    // Whether the member that carried the end on its side is joined to another one there. All three form a joint then.
    bool isAtJointOf(ElementId id, int end) const {
        const CurveDriver& driver = *m_doc->getElement(id)->getCurveDriver();
        return std::ranges::any_of(std::array{0, 1}, [&](int other) {
            return driver.isJoinedAtEnd(other) && vecAlmostEqual(driver.getCurve()->getEnd(other), m_ends[end]);
        });
    }
    // A neighbour that continues the member's line can't follow it sideways.
    bool liesBesideLineOf(const EndInfo& info, const XYZ& way) const {
        const XYZ theirs =
            m_doc->getElement(info.getElementId())->getCurveDriver()->getCurve()->getTangent(info.getEnd());
        // For a member and a neighbour along x, a way of (0, 2) is sideways and separates them.
        // With (3, 0) the neighbour only has to become longer or shorter.
        return std::abs(vecCross(theirs, m_along).z) <= kVecTolerance &&
               std::abs(vecCross(way, m_along).z) > kVecTolerance;
    }
    // If a beam between leaning columns is moved up or down, it still ends at their axes.
    void slideAlongColumn(int end) {
        for (const EndInfo& info : isBeam() ? getStayingInJoin(end) : Arr<EndInfo>()) {
            const auto* column = m_doc->getElementAs<FamilyInstance>(info.getElementId());
            if (!column || !column->isCurveDrivenColumn() || !info.isSide())
                continue;
            const GCurve& axis = *column->getCurveDriver()->getCurve();
            const XYZ foot = axis.getEnd(0), up = axis.getEnd(1) - foot;
            // The part of the axis at the height of the end. With the foot at (0, 0, 0), the top
            // at (2, 0, 10) and the end at 5, it is 0.5, which gives the point (1, 0, 5).
            const double part = (m_ends[end].z - foot.z) / up.z;
            const XYZ at = foot + part * up, way = at - m_ends[end], rest = at - m_ends[1 - end];
            // The column is skipped if the height is outside its axis, if the end would leave its
            // own line, or if the member would turn round or be no longer than the reach. The
            // range is tested in negated form so that a level axis, which divides by zero, is
            // skipped too.
            if (!(part >= 0 && part <= 1) || vecLength(way - vecDot(way, m_along) * m_along) > kVecTolerance ||
                vecDot(rest, m_ends[end] - m_ends[1 - end]) <= kJoinReach * m_length)
                continue;
            if (vecLength(way) > kVecTolerance)
                CDUtil::setLineEnd(m_member, end, at);
            // Later checks measure from these values. The direction stays valid, because the end
            // has moved along its own line.
            m_ends[end] = at;
            m_length = vecDist(m_ends[0], m_ends[1]);
            return;
        }
    }
    // If all members at a corner move except one, such as the ridge between two rafters, that one moves too.
    void moveLastNeighbor(int end) {
        const Arr<EndInfo> staying = isBeam() ? getStayingInJoin(end) : Arr<EndInfo>();
        Arr<EndInfo> joined;
        getDriver().getElemsAtControlJoin(end, &joined);
        // Needs a corner of at least three with exactly one member staying, and that one must be
        // joined with its end. With a single neighbour the join itself makes it follow, and a side
        // neighbour isn't moved.
        if (joined.size() <= 2 || staying.size() != 1 || staying[0].isSide())
            return;
        const EndInfo& last = staying[0];
        Element* other = m_doc->getElement(last.getElementId());
        if (isHeldInPlace(*other))
            return;
        // Normally just the joined end is pulled and the neighbour changes its length or
        // direction.
        if (!isJoinedToCopyOfMember(*other->getCurveDriver(), 1 - last.getEnd())) {
            WarnIfTilted::postIfNeeded(*other, last.getEnd(), m_ends[end]);
            CDUtil::setLineEnd(other, last.getEnd(), m_ends[end]);
            return;
        }
        // If the far end is joined to a copy in an array of this member, that copy will follow.
        // The neighbour is therefore shifted as a whole and keeps its length. Its far end is
        // released first, and is joined again once the array has been updated.
        unjoinEnd(m_doc, EndInfo(other->getId(), 1 - last.getEnd()));
        CDUtil::moveCurve(other, m_ends[end] - other->getCurveDriver()->getCurve()->getEnd(last.getEnd()));
        callLater<rejoinAfterRowUpdate>(*other);
    }
    // Arrays follow their original by themselves.
    bool isJoinedToCopyOfMember(const CurveDriver& driver, int end) const {
        const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
        Arr<EndInfo> joined;
        driver.getElemsAtControlJoin(end, &joined);
        return std::any_of(joined.begin(), joined.end(), [&](const EndInfo& info) {
            const ElementId row =
                DLLAccess_Replico::getInstance().getArrayOfCopy(m_doc->getElement(info.getElementId()));
            // An array counts only if it depends on this member. Copies in arrays of other
            // elements won't follow this move.
            return row.isValid() && (std::ranges::count(dependencies.getPartialChildren(m_member->getId()), row) > 0 ||
                                     std::ranges::count(dependencies.getTotalChildren(m_member->getId()), row) > 0);
        });
    }
    // Members that move along stay joined to each other.
    bool leaveJoin(int end) {
        // If nobody stays, the joint moves as a whole and is left alone. Otherwise those that go,
        // the member included, are taken out one by one. If there are at least two, they are
        // joined to each other again. The result tells whether anyone has left.
        const Arr<EndInfo> staying = getStayingInJoin(end);
        Arr<EndInfo> joined, going;
        getDriver().getElemsAtControlJoin(end, &joined);
        for (const EndInfo& info : joined)
            if (!staying.empty() && !staying.contains(info)) {
                unjoinEnd(m_doc, info);
                going.push_back(info);
            }
        if (going.size() > 1)
            setJoin(m_doc, going);
        return !going.empty();
    }

    FamilyInstance* m_member;
    const Trf& m_trf;
    const MovePickPredicate& m_moved;
    ADocument* m_doc;
    // The ends after the move and the unit direction between them. They are set in
    // unjoinStationaryElements, so the helpers that read them must not be called before it. The
    // reach checks for other members use the curve instead.
    XYZ m_ends[2], m_along;
    double m_length = 0.0;
};

}  // namespace

// Vertical members are only joined on request.
static bool mayJoinByItself(const FamilyInstance& member) {
    XYZ ends[2];
    // Compared in plan, so a brace that is almost upright also counts as vertical, however long it
    // is.
    return !member.getFamInstCurveDriver()->getEnds(&ends[0], &ends[1]) && vecDist2d(ends[0], ends[1]) > kJoinReach;
}

static XYZ getFoot(const FamilyInstance& column) {
    XYZ foot;
    column.getInstanceOrigin(&foot, true);
    return foot;
}

// The members on a column stay if another column that reaches them remains where it was moved away.
static void leaveToOtherColumn(const FamilyInstance& column, const Trf& trf, const MovePickPredicate& moved) {
    ADocument* doc = column.getDocument();
    // The column is already at its new place, so its former foot is found with the inverse
    // transform.
    const XYZ former = trf.invert().mapPoint(getFoot(column));
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(doc)->findNear(Outline(former, former), &near);
    Arr<const FamilyInstance*> others;
    for (const ElementId id : near)
        if (const auto* other = moved.isMoved(id) ? nullptr : doc->getElementAs<FamilyInstance>(id);
            other && other->getStructType() == StructuralType::Column && vecAlmostEqual2d(getFoot(*other), former)) {
            const auto* before = findFormer<FamilyInstance>(CommitRounds::getFormerElements(*doc), *doc, id);
            // A column without a former state hasn't changed in this transaction, so it was there
            // all along.
            if (!before || vecAlmostEqual2d(getFoot(*before), former))  // otherwise it has only just been moved there
                others.push_back(other);
        }
    Arr<EndInfo> carried;
    Arr<ElementId> staying;
    if (!others.empty())
        FamInstCurveDriver::getStructJoinChildren(doc, &column, carried);
    for (const EndInfo& info : carried) {
        auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
        // Members that move along keep their column. Of the rest, only those whose end lies within
        // another column's box are handed over.
        if (moved.isMoved(member->getId()) || std::ranges::none_of(others, [&](const FamilyInstance* other) {
                return FamInstUtil::isEndPointInBBox(member, info.getEnd(), other, kJoinReach);
            }))
            continue;
        // Removes the moved column alone. Other supports of the end stay, and the later join can
        // then find the column that remained.
        removeSupports(member, info.getEnd(), [&](ElementId id) { return id == column.getId(); });
        staying.push_back(member->getId());
    }
    if (!staying.empty())
        autoJoinLater(doc, staying);
}

bool unjoinStationaryElements(FamilyInstance* member, const Trf& trf, const MovePickPredicate& moved) {
    // A column has no such driver. It is handled here and then leaves at the next check, because
    // the steps after that work on the line of a beam or brace.
    if (!member->getFamInstCurveDriver()) {
        joinMovedCopy(*member);
        if (member->getStructType() == StructuralType::Column)
            leaveToOtherColumn(*member, trf, moved);
    }
    if (!member->getFamInstCurveDriver() || member->isTrussMember())
        return false;
    MovedMember own(member, trf, moved);
    // Has to run first. The next step can change the line and joins of this member, while these
    // checks compare its moved line with the members that end at it.
    if (const Arr<ElementId> others = own.unjoinUnreachedMembers(); !others.empty())
        autoJoinLater(member->getDocument(), others);
    const bool hasLeft = own.unjoinStationaryElements();
    // A member that isn't vertical looks for new neighbours even if it has lost none. A vertical
    // one is joined again only if it has left something.
    if (hasLeft || mayJoinByItself(*member))
        autoJoinLater(member->getDocument(), {member->getId()});
    return hasLeft;
}

// ---- Changed lengths -----------------------------------------------------------------------------------------------

static bool isOffSide(const FamilyInstance& member, int end) {
    // False unless the end is at the side of an element with a curve. For a carrier with a join
    // width of 1, the end may be up to 0.5 plus the reach, about 0.604, from its line.
    ElementId carrierId;
    const CurveDriver& driver = *member.getCurveDriver();
    const Element* carrier =
        driver.isEndAtSideJoin(end, &carrierId) ? member.getDocument()->getElement(carrierId) : nullptr;
    const CurveDriver* theirs = carrier ? carrier->getCurveDriver() : nullptr;
    double distance = 0.0;
    return theirs && theirs->getCurve() &&
           !copyCurveAtHeightOf(member, *carrier)
                ->closestPoint(driver.getCurve()->getEnd(end), nullptr, nullptr, false, &distance) &&
           distance > 0.5 * theirs->getJoinWidth(carrier) + kJoinReach;
}

// Columns at the end follow the beam if it is the first one there.
static bool isOffSupport(const FamilyInstance& member, int end) {
    const FamInstCurveDriver& driver = *member.getFamInstCurveDriver();
    XYZ way;
    // A move that can't be computed counts as off the support, just like one that isn't zero.
    return !driver.isPrimaryBeamInColumnJoin(&member, end) &&
           (driver.getEndMoveBasedOnJoin(&member, end, false, &way, ElementId(), true) || !vecIsNull(way));
}

// False during regeneration, because the ends may be following members that have moved.
static bool canBePulled(const FamilyInstance* member) {
    const ADocument* doc = member ? member->getDocument() : nullptr;
    return doc && !isHeldInPlace(*member) && !doc->getRegenStepRepository()->isRegenerating();
}

Err FamInstCurveDriver::setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch) {
    auto* member = asKindOf<FamilyInstance>(element);
    // Decided before the line changes. A member without a curve has nothing to leave yet, and
    // neither has one whose ends are set without touching it.
    const bool isPulled = touch && getCurve() && canBePulled(member);
    // Lasts until the function returns, so it covers both the change of the line and the unjoining
    // that follows.
    const EarlierCalls::Whole call(isPulled ? element->getDocument() : nullptr);
    // Read before the base class replaces them, because the comparison below needs the former
    // ends.
    XYZ before[2];
    getEnds(&before[0], &before[1]);
    if (const Err err = StructCurveDriverBase::setLineEnds(element, start, end, touch); err || !isPulled)
        return err;
    leaveUnreached(member, before[0], before[1]);
    return Err_Success;
}

// Within other calls, such as moves and splits, the joins are updated by those.
void FamInstCurveDriver::onCurveReplaced(Element* element, const GCurve& former) {
    auto* member = asKindOf<FamilyInstance>(element);
    if (EarlierCalls::isOutermost() && canBePulled(member))
        leaveUnreached(member, former.getEnd(0), former.getEnd(1));
}

void FamInstCurveDriver::leaveUnreached(FamilyInstance* inst, const XYZ& formerStart, const XYZ& formerEnd) {
    for (const int end : {0, 1}) {
        const XYZ now = getCurve()->getEnd(end);
        // An end that hasn't moved keeps its joins, even if it wasn't exactly on its neighbour
        // before.
        if (vecAlmostEqual(end ? formerEnd : formerStart, now))
            continue;
        leaveSketchPlaneUnlessIn(inst, now, true);
        // Supports are checked first. An end that has left its support is detached there, and the
        // distance to a side neighbour is checked only if the support still holds.
        if (isOffSupport(*inst, end))
            detachFromJoinedElems(inst, end, true, false);
        else if (isOffSide(*inst, end))
            unjoinEnd(inst->getDocument(), EndInfo(inst->getId(), end));
    }
    // Done for the whole member after both ends, so the later join sees the final line. This also
    // happens if no end was unjoined, because a longer member may now reach something new.
    if (mayJoinByItself(*inst))
        autoJoinLater(inst->getDocument(), {inst->getId()});
}
