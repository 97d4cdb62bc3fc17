// Joins the free ends of framing to columns, beams and foundations near them.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "FramingEnds/EndSetback.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/SkippedStructuralJoinsWarning.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/StructChangedElems.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentValidation.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kWideReach = 1.250000001;  // to the side

// ---- Which of two candidates a brace ends at -----------------------------------------------------------------------

class JoinCandidate {
public:
    // A vertical column has no curve, so its ends come from the height of its symbol's box. Their
    // x and y stay 0, which is enough because points are only projected to the vertical axis
    // between them.
    explicit JoinCandidate(const FamilyInstance& inst) : m_inst(inst), m_type(inst.getStructType()) {
        const CurveDriver* driver = inst.getCurveDriver();
        const FamInstCurveDriver* framing = inst.getFamInstCurveDriver();
        if (isUpright()) {
            Outline box;
            if (!FamInstUtil::getSymbolBBox(&inst, &box, true))
                for (const int end : {0, 1})
                    m_ends[end] = {0, 0, (end == 0 ? box.getMin() : box.getMax()).z};
            m_direction = {0, 0, 1};
        } else if (driver && driver->getCurve() && (m_type == StructuralType::Column || framing)) {
            // The condition above ensures that `framing` is set for a beam; a column with a curve
            // may lack it and takes the other branch.
            if (m_type == StructuralType::Beam)
                framing->getCenterLineEnds(&inst, &m_ends[0], &m_ends[1]);
            else
                driver->getEnds(&m_ends[0], &m_ends[1]);
            // Taken at parameter 0, so a curved member is represented by its direction at the
            // start.
            driver->getCurve()->evaluate(0, true, nullptr, nullptr, &m_direction);
        } else {
            A_WARN("Unexpected join candidate type");
        }
    }

    ElementId getId() const { return m_inst.getId(); }
    StructuralType::Enum getType() const { return m_type; }
    bool isUpright() const { return m_type == StructuralType::Column && !m_inst.getCurveDriver(); }
    double getLength() const { return vecDist(m_ends[0], m_ends[1]); }
    const XYZ& getDirection() const { return m_direction; }
    // Whether a vertical column begins above the member.
    bool isAbove(const XYZ (&member)[2]) const { return m_ends[0].z > std::max(member[0].z, member[1].z) - kJoinReach; }

    // The end that the point projects to exactly; -1 if neither. `share` is the distance to the nearer end as a
    // fraction of the length.
    int findEndAtProjection(const XYZ& point, double* share) const {
        // For a length of 10, a point that projects to 3 gives a share of 0.3 and -1, and one that
        // projects to 10 gives 0 and end 1. Points beyond an end are measured by their absolute
        // distance, so -2 gives 0.2.
        XYZ along = m_ends[1] - m_ends[0];
        const double length = getLength();
        // A member without length has no direction. It counts as ending here, `share` keeps the
        // caller's value, and the division by the length is avoided.
        if (vecUnit(&along))
            return 0;
        const double at = vecDot(point - m_ends[0], along);
        *share = std::min(std::fabs(at), std::fabs(at - length)) / length;
        return almostEqual(at, 0) ? 0 : almostEqual(at, length) ? 1 : -1;
    }

    // The area of the box around the section, not of the profile itself. Columns run along z, so
    // their section lies in x and y; that of framing lies in y and z. Without a box the area is 0,
    // which can't win a comparison.
    double getSectionArea() const {
        Outline box;
        if (FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(&m_inst, &box, nullptr))
            return 0.0;
        const XYZ size = box.getMax() - box.getMin();
        return m_type == StructuralType::Column ? size.x * size.y : size.z * size.y;
    }

private:
    const FamilyInstance& m_inst;
    StructuralType::Enum m_type;
    XYZ m_ends[2], m_direction;
};

bool isMore(double a, double b) { return a > b + kVecTolerance; }

// The length decides first and the section only if the lengths are equal. A complete tie returns
// false, which favours the first candidate.
bool isSecondLarger(const JoinCandidate& first, const JoinCandidate& second) {
    if (!almostEqual(first.getLength(), second.getLength()))
        return second.getLength() > first.getLength();
    return isMore(second.getSectionArea(), first.getSectionArea());
}

// Applies the criteria in order until one decides: type, alignment in plan, whether a candidate
// ends at the joint or passes it, direction, and finally size. `direction` is the unit vector from
// the brace's start to its end.
bool isSecondBetter(const XYZ (&member)[2], int end, XYZ direction, const JoinCandidate& first,
                    const JoinCandidate& second) {
    if (first.getType() != second.getType()) {
        // Another brace is the last choice: it loses to a candidate of any other type.
        if (first.getType() == StructuralType::Brace || second.getType() == StructuralType::Brace)
            return first.getType() == StructuralType::Brace;
        // A vertical column that begins above the brace can't carry it and loses, while one that
        // begins lower wins. If neither candidate is a vertical column, the first is kept.
        return (first.isUpright() && first.isAbove(member)) || (second.isUpright() && !second.isAbove(member));
    }
    // Only the z component of the cross product is used, so slopes don't matter. A brace along
    // (0.6, 0, 0.8) is aligned with a beam along (1, 0, 0), but with one along (0, 1, 0) the
    // component is 0.6.
    const auto isAligned = [&](const JoinCandidate& one) {  // in plan
        return std::fabs(vecCross(one.getDirection(), direction).z) <= kVecTolerance;
    };
    // Vertical columns are left out because they have no direction in plan and would always count
    // as aligned.
    if (!first.isUpright() && !second.isUpright() && isAligned(first) != isAligned(second))
        return isAligned(second);
    // The zeros matter: findEndAtProjection doesn't set the share of a candidate without length.
    double shares[2] = {0.0, 0.0};
    const int atFirst = first.findEndAtProjection(member[end], &shares[0]),
              atSecond = second.findEndAtProjection(member[end], &shares[1]);
    // A candidate that passes the joint is preferred to one that ends there. Here the second
    // passes it, so it wins at once if the first ends.
    if (atSecond == -1) {
        if (atFirst != -1 || !almostEqual(shares[0], shares[1]))
            return atFirst != -1 || shares[1] < shares[0];
        return isSecondLarger(first, second);
    }
    if (atFirst == -1)
        return false;
    // Both candidates end at the joint. The types are equal by now, so this excludes just the case
    // of two columns of which at least one begins above the brace; there the size decides.
    if (first.getType() != StructuralType::Column || (!first.isAbove(member) && !second.isAbove(member))) {
        // All directions are turned to point away from the joint. The brace's own direction does
        // so at its start and must be reversed at its end.
        if (end == 1)
            direction = -direction;
        const double alongFirst = vecDot(direction, atFirst == 1 ? -first.getDirection() : first.getDirection()),
                     alongSecond = vecDot(direction, atSecond == 1 ? -second.getDirection() : second.getDirection());
        // The candidate that runs more nearly the same way as the brace wins. For a brace along
        // (0.6, 0, 0.8), a beam that leaves the joint along (1, 0, 0) gives 0.6 and one that
        // leaves it the opposite way gives -0.6.
        if (!almostEqual(alongFirst, alongSecond))
            return alongSecond > alongFirst;
    }
    return isSecondLarger(first, second);
}

// ---- Joining members to one target ---------------------------------------------------------------------------------

class TargetJoiner {
public:
    // The target is held by reference and must outlive the joiner. `changed` must be initialised
    // by the caller, since its old value is read as well; `joinedEnds` may be null.
    TargetJoiner(ADocument* doc, const FamilyInstance& target, bool* changed, kvo::Set<EndInfo>* joinedEnds)
        : m_doc(doc), m_target(target), m_type(target.getStructType()), m_changed(changed), m_joinedEnds(joinedEnds) {}

    // Braces are never targets. A target also needs a symbol box, which the tests of the member
    // ends rely on.
    bool isTarget() const {
        Outline box;
        return (m_type == StructuralType::Beam || m_type == StructuralType::Column ||
                m_type == StructuralType::Footing) &&
               !FamInstUtil::getSymbolBBox(&m_target, &box, true);
    }

    void joinCurveOfStructure(Element* element) {
        bool isJoined = false;
        // Only columns accept such curves; for other targets nothing happens. An earlier change
        // must not be lost, so the result is combined with the flag.
        if (m_type == StructuralType::Column)
            DLLAccess_Trussel::getInstance().joinToColumn(m_doc, element, m_doc->getElement(m_target.getId()),
                                                          m_joinedEnds, &isJoined);
        *m_changed = *m_changed || isJoined;
    }

    // `references`: those recorded for a brace that was disassembled.
    void join(FamilyInstance* member, const Arr<ElementId>* references) {
        // The member must have a framing driver, which canJoin uses without a test.
        const bool isBrace = member->getStructType() == StructuralType::Brace;
        if (!mayRelyOn(member, &m_target) || !canJoinGivenDesignOptions(m_doc, member->getId(), m_target.getId()))
            return;
        // Between two beams, and for anything but a brace at a column with a curve, the ends are
        // only cut to fit and no reference is added.
        if ((m_type == StructuralType::Beam && member->getStructType() == StructuralType::Beam) ||
            (m_target.isCurveDrivenColumn() && !isBrace))
            return StructJoinCleanup::cutUnjoinedEnds(member, &m_target, m_changed);
        // canJoin comes first because it is the general condition; the other two tests compare the
        // target with what a brace already has.
        for (int end = 0; end < 2; ++end)
            if (canJoin(*member, end) && (!isBrace || isBetterForBrace(*member, end, references)) &&
                !(m_type == StructuralType::Column && isBrace && endsAtChord(*member, end))) {
                // Asked only when an end is about to be joined, because a refusal posts a warning.
                // Editability belongs to the whole member, so the other end isn't tried.
                if (!checkEditableForStructJoin(m_doc, member->getId(), m_target.getId()))
                    return;
                // A foundation isn't recorded as a support of the end here. If attaching fails,
                // the other end still gets its chance.
                if (m_type != StructuralType::Footing && !attach(member, end))
                    continue;
                if (m_type != StructuralType::Beam)
                    StructJoinCleanup::reapplyJoinAtEnd(m_doc, m_doc->getElementAs<FamilyInstance>(m_target.getId()),
                                                        member, end, m_changed);
                if (m_type != StructuralType::Footing)
                    return;  // a foundation may support both ends
            }
    }

private:
    // An end that still lies at the member it refers to is left alone, so a join that holds isn't
    // replaced here. If that member has moved out of reach, the end is available again.
    bool canJoin(const FamilyInstance& member, int end) const {
        const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
        const auto* held = m_doc->getElementAs<FamilyInstance>(driver->getStructRef(end));
        return !driver->noJoinAtEnd(end) && !(held && FamInstUtil::isEndPointInBBox(&member, end, held, kJoinReach)) &&
               (FamInstUtil::isEndPointInBBox(&member, end, &m_target, kJoinReach) || isAtLineOfTarget(member, end)) &&
               (member.getStructType() != StructuralType::Beam || m_type != StructuralType::Column ||
                FamInstCurveDriver::isStructJoinViable(&m_target, &member, false, true));
    }

    // The posts and diagonals of a truss end at its chords, also above a column.
    static bool endsAtChord(const FamilyInstance& member, int end) {
        // Without a truss the result is false. The curve is read in any case, so the member must
        // have a curve driver.
        const MemberOwner* truss = member.isTrussMember() ? MemberOwner::getOwnerOf(&member) : nullptr;
        const XYZ point = member.getCurveDriver()->getCurve()->getEnd(end);
        return truss && std::ranges::any_of(truss->getMembers(), [&](const auto& each) {
                   const auto* other = member.getDocument()->getElementAs<FamilyInstance>(each.second);
                   const CurveDriver* chord =
                       other && other->getStructType() == StructuralType::Beam ? other->getCurveDriver() : nullptr;
                   double distance = 0.0;
                   return chord && chord->getCurve() &&
                          !chord->getCurve()->closestPoint(point, nullptr, nullptr, false, &distance) &&
                          distance <= kJoinReach;
               });
    }

    // A beam that is cut back at a joint still supports the members that end there.
    bool isAtLineOfTarget(const FamilyInstance& member, int end) const {
        // Other kinds of targets have no line to test, so the driver stays null and the result is
        // false. The distance counts only if closestPoint succeeds.
        const CurveDriver* driver = m_type == StructuralType::Beam ? m_target.getCurveDriver() : nullptr;
        double distance = 0.0;
        return driver && driver->getCurve() &&
               !driver->getCurve()->closestPoint(member.getCurveDriver()->getCurve()->getEnd(end), nullptr, nullptr,
                                                 false, &distance) &&
               distance <= kJoinReach;
    }

    bool isBetterForBrace(const FamilyInstance& brace, int end, const Arr<ElementId>* references) const {
        XYZ planeOrigin, normal, origin;
        m_target.getInstanceOrigin(&origin, true);
        // A column is accepted only if its origin lies in the plane of the brace. If the plane
        // can't be determined, this test is passed over.
        if (m_type == StructuralType::Column &&
            !FamInstUtil::getSketchOrComputedPlaneParams(&brace, &planeOrigin, &normal, true) &&
            std::fabs(vecDot(origin - planeOrigin, normal)) > kVecTolerance)
            return false;
        const auto* held = m_doc->getElementAs<FamilyInstance>(brace.getStructRef(end));
        if (!held)
            return true;
        if (references && end < references->size() &&
            (!(*references)[end].isValid() || (*references)[end] == m_target.getId()))
            return false;
        XYZ ends[2];
        brace.getCurveDriver()->getEnds(&ends[0], &ends[1]);
        XYZ direction = ends[1] - ends[0];
        // The target is passed as the first candidate, so on a complete tie it replaces the held
        // member. A brace without length has no direction to compare and keeps what it has.
        return !vecUnit(&direction) &&
               !isSecondBetter(ends, end, direction, JoinCandidate(m_target), JoinCandidate(*held));
    }

    // Everything that can refuse the join is tested before the first change, so a false result
    // leaves the existing joins and the curve as they were.
    bool attach(FamilyInstance* member, int end) {
        FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite();
        const FamInstCurveDriver* carrier = m_target.getFamInstCurveDriver();
        XYZ move, ends[2];
        Outline box;
        // At a curved beam the move may not exceed the diagonal of the beam's box in plan: with a
        // box of 6 by 8, a move of 12 is refused because the diagonal is 10. If the box can't be
        // determined, there is no such limit.
        if (driver->getEndMoveBasedOnJoin(member, end, false, &move, m_target.getId(), true) ||
            (m_type == StructuralType::Beam && carrier && carrier->isCurvedBeam(&m_target) &&
             !FamInstUtil::getSymbolBBox(&m_target, &box, true) &&
             isMore(vecLength(move), vecDist2d(box.getMin(), box.getMax()))))
            return false;
        // Beams that meet on top of their post end at each other.
        if (driver->isJoinedAtEnd(end) &&
            !(member->getStructType() == StructuralType::Beam && m_type == StructuralType::Column &&
              passesAboveOrBelow(*member, end, m_target)))
            detachEntEnd(m_doc, member, end, true);
        // Recorded before the curve is changed, and also if the end doesn't have to move.
        if (m_joinedEnds)
            m_joinedEnds->insert(EndInfo(member->getId(), end));
        member->addStructRef(m_target.getId(), end);
        driver->getEnds(&ends[0], &ends[1]);
        // The move is relative to the end as it is after detaching: an end at x = 10 with a move
        // of 0.5 goes to 10.5. An end that is already in place isn't written again.
        if (vecLength(move) > kVecTolerance)
            driver->setCurveEnd(member, end, ends[end] + move, false);
        *m_changed = true;
        return true;
    }

    ADocument* m_doc;
    const FamilyInstance& m_target;
    StructuralType::Enum m_type;
    bool* m_changed;
    kvo::Set<EndInfo>* m_joinedEnds;
};

}  // namespace

// The rule works in one direction: the first element is the one that refers to the second, so the
// arguments can't be exchanged.
bool canJoinGivenDesignOptions(const ADocument* doc, ElementId first, ElementId second) {
    return canReferenceOneWayGivenDesignOptionRules(doc, ElemRecAccess(doc, first), ElemRecAccess(doc, second));
}

// Editability is requested for the first element only; the second just appears in the warning. A
// refusal changes the document's warnings, so call this only when a join is really due.
bool checkEditableForStructJoin(ADocument* doc, ElementId first, ElementId second) {
    Arr<ElementId> editable;
    if (EditabilityUtil::establishEditability(doc, {first}, &editable, true) && !editable.empty())
        return true;
    SkippedStructuralJoinsWarning(doc, first, second, 0, EditingFailures::ElementNotEditable, "", "")
        .updateWarning(doc, true);
    return false;
}

// Works in two passes: members near the target are collected first, and joined only when the
// iteration is over, because joining moves curves and adds references. A target that isn't a
// family instance or has no box is ignored.
void DLLAccess_TarnholdImpl::joinStructuralEnd(ADocument* doc, const ElemRecAccess& targetRecord,
                                               StructChangedElems& changedElements, bool* changed,
                                               kvo::Set<EndInfo>* joinedEnds,
                                               kvo::Map<int, Arr<ElementId>>* braceReferences) {
    const auto* target = asKindOf<const FamilyInstance>(targetRecord.getElement());
    Outline targetBox;
    if (!target || !targetRecord.getBBox(&targetBox))
        return;
    TargetJoiner joiner(doc, *target, changed, joinedEnds);
    if (!joiner.isTarget())
        return;
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    Arr<Element*> candidates;
    changedElements.initIterForElement(targetRecord, kWideReach);
    while (Element* element = changedElements.next()) {
        Outline box;
        if (element == target || changedElements.getBraceBreakupIdx(element->getId()) < 0)
            continue;
        // An element without a box can't be ruled out by distance and goes on to the next tests.
        if (element->getBBox(&box)) {
            // The box is enlarged on all sides, by less vertically or more depending on kJoinReach
            // alone. In plan, a member that ends at x = 10 reaches a target that begins at 11, but
            // not one at 12.
            const XYZ reach(kWideReach, kWideReach, kJoinReach);
            if (!Outline(box.getMin() - reach, box.getMax() + reach).intersects(targetBox))
                continue;
        }
        auto* member = asKindOf<FamilyInstance>(element);
        const bool isFraming = member && member->getFamInstCurveDriver();
        // Done for framing near the target whether or not it becomes a candidate.
        if (isFraming)
            unjoinElementsThatNeverCoexist(member);
        if (structure.joinsItself(element) || (isFraming && member->structRefContains(target->getId(), nullptr)))
            candidates.append(element);
    }
    for (Element* element : candidates) {
        if (structure.joinsItself(element)) {
            joiner.joinCurveOfStructure(element);
            continue;
        }
        // Stays null if nothing was recorded, and the comparison for braces then uses geometry
        // alone.
        const Arr<ElementId>* references = nullptr;
        if (braceReferences && !braceReferences->empty())
            references = &(*braceReferences)[changedElements.getBraceBreakupIdx(element->getId())];
        // The cast holds because a candidate that doesn't join itself was only accepted as a
        // family instance with a framing driver.
        joiner.join(static_cast<FamilyInstance*>(element), references);
    }
}

// The key of `references` is the position of the brace in `elements`. Elements that aren't braces
// are skipped but still take up a number.
void DLLAccess_TarnholdImpl::addStructRef(const Arr<Element*>& elements, kvo::Map<int, Arr<ElementId>>& references) {
    for (int i = 0; i < elements.size(); ++i) {
        auto* brace = asKindOf<FamilyInstance>(elements[i]);
        if (!brace || brace->getStructType() != StructuralType::Brace)
            continue;
        const Arr<ElementId>& ids = references[i];
        // Fills only empty slots, so a reference found in the meantime is kept. A list with fewer
        // than four ids adds nothing.
        for (const int slot : {0, 2, 1, 3})
            if (ids.size() >= 4 && ids[slot].isValid() && !brace->getStructRef(slot).isValid())
                brace->addStructRef(ids[slot], slot);
    }
}

// Records which beams and columns a brace refers to although its end no longer lies at them.
// References that still match the geometry are left out.
void DLLAccess_TarnholdImpl::getStructuralEnds(const Element* element, kvo::Map<ElementId, Arr<ElementId>>* references,
                                               int) {
    const auto* brace = asKindOf<const FamilyInstance>(element);
    const FamInstCurveDriver* driver = brace ? brace->getFamInstCurveDriver() : nullptr;
    if (!driver || brace->getStructType() != StructuralType::Brace)
        return;
    // The entry is created before the remaining tests, so each brace with a driver has four ids,
    // invalid ones where nothing was recorded. addStructRef needs this length.
    Arr<ElementId>& away = (*references)[brace->getId()] = Arr<ElementId>(4, ElementId());
    XYZ ends[2];
    if (driver->getEnds(&ends[0], &ends[1]))
        return;
    for (int end = 0; end < 2; ++end) {
        const auto* other = brace->getDocument()->getElementAs<FamilyInstance>(driver->getStructRef(end));
        Outline box;
        // The box is in the coordinates of the symbol, so the end is mapped back from the model
        // before the test.
        if (!other ||
            (other->getStructType() != StructuralType::Beam && other->getStructType() != StructuralType::Column) ||
            FamInstUtil::getSymbolBBox(other, &box, true) ||
            FamInstUtil::isPointInBBox(box, other->getTrf().invert().mapPoint(ends[end]), kJoinReach))
            continue;
        away[end] = other->getId();
        // The second slot of the same end is recorded together with the first, without a test of
        // its own.
        const int second = FamInstCurveDriver::getCarrierSlots(end)[1];
        away[second] = driver->getStructRef(second);
    }
}

// An element is free if neither end refers to a support or meets another in a join. For anything
// but a family instance the flag isn't written.
Err DLLAccess_TarnholdImpl::getElemsAtControlJoin(const Element* element, bool* isFree) {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!inst)
        return Err_NotApplicable;
    *isFree = true;
    for (int end = 0; end < 2; ++end) {
        Arr<EndInfo> joined;
        if (const CurveDriver* driver = inst->getCurveDriver())
            driver->getElemsAtControlJoin(end, &joined);
        // A list with a single entry doesn't count as a join. Without a curve driver the list
        // stays empty and only the reference decides.
        if (inst->getStructRef(end).isValid() || joined.size() >= 2)
            *isFree = false;
    }
    return Err_Success;
}
