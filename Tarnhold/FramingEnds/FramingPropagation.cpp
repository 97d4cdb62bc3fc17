// Which regeneration steps follow from a change to framing: moving an end changes the line, and the ends of neighbours
// follow a line that has moved. If two neighbours have both moved, neither follows the other.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "FramingEnds/FramingPropagation.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingSteps.h"
#include "Formex/Plane.h"
#include "FramingEnds/FramingEndSteps.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/DLLAccess_Trussel.h"

#include <algorithm>

// ---- Neighbours ----------------------------------------------------------------------------------------------------

namespace {

// Whether the beam isn't in the plane given by origin and normal.
bool isOtherPlane(const FamilyInstance& beam, const XYZ& origin, const XYZ& normal) {
    XYZ theirOrigin, theirNormal;
    // A computed plane counts as different even if it happens to coincide with the given one.
    if (beam.getFamInstCurveDriver()->hasComputedSketchPlane(&beam))
        return true;
    // The planes match if the normals are parallel and the offset along the normal is within
    // tolerance. With normal (0,0,1), an origin 5 away in x gives a dot product of 0 and is the
    // same plane, while one 3 higher gives 3 and is another plane. If the parameters can't be
    // obtained, the answer is false.
    return !FamInstUtil::getSketchOrComputedPlaneParams(&beam, &theirOrigin, &theirNormal, true) &&
           (!vecsAreParallel(normal, theirNormal) || std::abs(vecDot(theirOrigin - origin, normal)) > kVecTolerance);
}

}  // namespace

bool isJoinedToBeamInOtherPlane(const FamilyInstance* inst, int end) {
    const CurveDriver* driver = A_ASSERT(inst) ? inst->getCurveDriver() : nullptr;
    XYZ origin, normal;
    if (!driver || FamInstUtil::getSketchOrComputedPlaneParams(inst, &origin, &normal, true))
        return false;
    for (int own = 0; own < 2; ++own) {
        // An end of -1 stands for both ends.
        if (end != -1 && end != own)
            continue;
        Arr<EndInfo> joined;
        bool isMidJoin = false;
        driver->getElemsAtControlJoin(own, &joined, &isMidJoin);
        // At a mid join just the first entry is examined. At an end join the whole list is.
        for (int i = 0; i < joined.size() && (i == 0 || !isMidJoin); ++i) {
            const auto* beam = inst->getDocument()->getElementAs<FamilyInstance>(joined[i].getElementId());
            if (beam && beam != inst && beam->getStructType() == StructuralType::Beam &&
                beam->getFamInstCurveDriver() && isOtherPlane(*beam, origin, normal))
                return true;
        }
    }
    return false;
}

bool hasMutuallyAttachedBraceAtEnd(const FamilyInstance* brace, int end) {
    const FamInstCurveDriver* driver = brace->getFamInstCurveDriver();
    Arr<ElementId> referenced;
    if (!A_ASSERT(brace->getStructType() == StructuralType::Brace) || !driver ||
        driver->getReferencedElements(end, referenced))
        return false;
    // The relation must hold both ways: this end refers to the other brace, and that brace is
    // attached to this one at either of its ends.
    return std::any_of(referenced.begin(), referenced.end(), [&](ElementId id) {
        const auto* other = brace->getDocument()->getElementAs<FamilyInstance>(id);
        const FamInstCurveDriver* theirs = other && other != brace ? other->getFamInstCurveDriver() : nullptr;
        return theirs && other->getStructType() == StructuralType::Brace &&
               (theirs->isAttachedAtEndTo(0, brace->getId()) || theirs->isAttachedAtEndTo(1, brace->getId()));
    });
}

// ---- Following ends ------------------------------------------------------------------------------------------------

namespace {

// Collects what one propagateStep call needs for a member. It keeps references to the member,
// driver and repository, so it must not outlive them. The methods that add steps return true if
// the repository accepted something, and false also when adding failed.
class Propagation {
public:
    Propagation(const FamilyInstance& member, const FamInstCurveDriver& driver, RegenStepRepository& repository)
        : m_member(member),
          m_driver(driver),
          m_repository(repository),
          m_doc(member.getDocument()),
          m_line(AtomType::Curve, member.getId()) {}

    Atom atom(int type, int index = -1) const { return Atom(type, m_member.getId(), index); }
    bool isTouched(const Atom& atom) const { return m_repository.isAtomTouched(atom, m_doc); }

    // The end itself was moved.
    bool addStepsAfterEndMove(int end) {
        const Atom moved = atom(AtomType::CurveEndPoint, end);
        // An existing step for the end means that this move has already been handled.
        if (m_repository.hasStep(atom(AtomType::CurveEnd, end)))
            return false;
        bool added = false;
        // The line is computed from both end points, but not if it already has a step or was
        // touched directly. If the end point itself waits for the line, a step in this direction
        // would close a cycle.
        if (!m_repository.hasStep(m_line) && !isTouched(m_line) && !dependsOnLine(moved))
            added =
                add(makeOrderStep(m_line, {atom(AtomType::CurveEndPoint, 0), atom(AtomType::CurveEndPoint, 1)}, true));
        // The call to add stands before the "or", so this step is still added when the line step
        // has gone in. Swapping the operands would skip it.
        return add(makeOrderStep(atom(AtomType::CurveEnd, end), {moved}, false)) || added;
    }

    bool addStepsAfterLevelMove() { return add(makeOrderStep(m_line, {atom(AtomType::RefLevelHeight)}, true)); }

    // The leading beam at a column follows columns that have moved, unless it was moved itself.
    bool addStepsAfterColumnMove(int end) {
        for (const Atom& own : {atom(AtomType::CurveEndPoint, end), m_line, atom(AtomType::RefLevelHeight),
                                atom(AtomType::CurveSketchPlane)})
            if (isTouched(own))
                return false;
        Arr<ElementId> columns, moved;
        Arr<int> ends;
        m_driver.getCurveJoinedColumns(&m_member, end, &columns, &ends);
        // A column whose attachment at the joined end was touched doesn't count as moved, even if
        // its line was.
        for (int i = 0; i < columns.size(); ++i)
            if (isTouched(Atom(AtomType::Curve, columns[i])) &&
                !isTouched(Atom(AtomType::StructEndAttachment, columns[i], ends[i])))
                moved.append(columns[i]);
        if (moved.empty())
            return false;
        // One step receives all the moved columns together, so the end isn't moved by several
        // competing steps.
        Owner<RegenStep> step(new KeepPrimaryBeamEndsAttachedStep(m_member.getId(), end, moved));
        step->setUserChanged(false);
        return add(std::move(step));
    }

    // Braces that end at each other don't follow each other. After a move, only check whether they still meet.
    bool addStepsBetweenBraces(int end) {
        // The cheap tests come first, and the step is built just when all of them hold. An invalid
        // driving id with end -1 asks for a step without a neighbour to follow.
        return isTouched(m_line) && !m_repository.hasStep(atom(AtomType::CurveEndPoint, end)) &&
               hasMutuallyAttachedBraceAtEnd(&m_member, end) &&
               add(makeFollowingStep(end, ElementId(), -1, true, false));
    }

    bool addEndPointSteps(int end, bool isFromLine) {
        RegenStep* ofLine = m_repository.getStep(m_line);
        // Doesn't count if the line moved only because its other end follows something.
        const bool isMovedItself = isTouched(m_line) && !(ofLine && hasEndPointParent(*ofLine));
        Arr<EndInfo> joined;
        bool isMidJoin = false;
        m_driver.getElemsAtControlJoin(end, &joined, &isMidJoin);
        if (!isMidJoin && joined.size() != 2) {
            // There is no single neighbour to follow. After a move, only check whether they still meet.
            if (joined.size() < 2 || !isMovedItself || !ofLine || hasEndPointParent(*ofLine))
                return false;
            return add(makeFollowingStep(end, ElementId(), -1, true, false));
        }
        EndInfo partner;
        // An end that already has a step for its point or for itself is left alone, so two
        // neighbours can't both drive it.
        if (!findPartner(joined, isMidJoin, isMovedItself, &partner) ||
            m_repository.hasStep(atom(AtomType::CurveEndPoint, end)) ||
            m_repository.hasStep(atom(AtomType::CurveEnd, end)))
            return false;
        OwnerArr<RegenStep> steps;
        // A line that moved itself drives its ends, so computing it from them as well would be
        // circular. In the other branch the line has already been recomputed from an end point.
        // Following the neighbour again because of that change would send the same move back and
        // forth.
        if (!ofLine && !isMovedItself)
            steps.append(
                makeOrderStep(m_line, {atom(AtomType::CurveEndPoint, 0), atom(AtomType::CurveEndPoint, 1)}, true));
        else if (ofLine && isFromLine && !isMidJoin && hasEndPointParent(*ofLine))
            return false;
        const auto* other = m_doc->getElementAs<FamilyInstance>(partner.getElementId());
        // The step may be dropped if the neighbour is a truss member and this member belongs to
        // the same host.
        const bool canBeRemoved =
            other && other->isTrussMember() &&
            DLLAccess_Trussel::getInstance().isMemberOfHost(m_doc->getElement(other->getHostId()), m_member.getId());
        steps.append(makeOrderStep(atom(AtomType::CurveEnd, end), {atom(AtomType::CurveEndPoint, end)}, false));
        steps.append(makeFollowingStep(end, partner.getElementId(), partner.getEnd(), isMovedItself, canBeRemoved));
        // The steps are handed over in one call because they form a chain: the neighbour sets the
        // end point, and the end and, where needed, the line follow from it.
        return !m_repository.addSteps(steps, m_doc);
    }

private:
    bool add(Owner<RegenStep> step) { return !m_repository.addStep(std::move(step), m_doc); }

    Owner<RegenStep> makeFollowingStep(int end, ElementId driving, int drivingEnd, bool isOwnMove,
                                       bool canBeRemoved) const {
        Owner<StructCurveEndPointStep> step(
            new StructCurveEndPointStep(m_member.getId(), end, driving, drivingEnd, isOwnMove, canBeRemoved));
        // The control join matters just when there is a neighbour to follow. After an own move the
        // line becomes a parent, so the end is placed once the line is final.
        if (driving.isValid())
            step->addParent(atom(AtomType::ControlJoin, end));
        if (isOwnMove)
            step->addParent(m_line);
        step->setUserChanged(false);
        AmbiguousRegenStepAccess::setAmbiguous(step.get());
        return step;
    }

    Arr<Atom> getParents(RegenStep& step) const {
        Arr<Atom> parents;
        step.getParents(m_doc, &parents);
        return parents;
    }
    // Tells a line that is derived from its ends from one that was moved as a whole. The rules for
    // following ends depend on this difference.
    bool hasEndPointParent(RegenStep& step) const {
        const Arr<Atom> parents = getParents(step);
        return std::any_of(parents.begin(), parents.end(),
                           [](const Atom& parent) { return parent.getType() == AtomType::CurveEndPoint; });
    }
    bool dependsOnLine(const Atom& moved) const {
        RegenStep* step = m_repository.getStep(moved);
        if (!step)
            return false;
        Arr<Atom> parents = getParents(*step);
        // Order-only parents are included because they also force the end point to wait for the
        // line, which is enough to close a cycle.
        step->getAllOrderOnlyParents(m_doc, &parents);
        return parents.contains(m_line);
    }

    // The only neighbour that was moved itself. If none was but this member has moved, it stays joined to its
    // neighbour.
    bool findPartner(const Arr<EndInfo>& joined, bool isMidJoin, bool isMovedItself, EndInfo* partner) const {
        int numMoved = 0;
        EndInfo resting;
        for (const EndInfo& info : joined) {
            const Element* other = m_doc->getElement(info.getElementId());
            // At a mid join the member follows the element that it meets sideways, so entries that
            // join by an end are passed over.
            if (!other || other == &m_member || !other->getCurveDriver() || (isMidJoin && !info.isSide()))
                continue;
            RegenStep* step = m_repository.getStep(Atom(AtomType::Curve, info.getElementId()));
            if (!step) {
                // A neighbour whose line was recomputed because its far end moved is neither
                // resting nor moved. If it is joined here by end 0 and just end 1 has a step, it
                // falls through both branches and is ignored.
                resting = info;
            } else if (!hasEndPointParent(*step) || info.isSide() ||
                       m_repository.hasStep(Atom(AtomType::CurveEndPoint, info.getElementId(), info.getEnd()))) {
                *partner = info;
                ++numMoved;
            }
        }
        // With two moved neighbours the result is false, although *partner has been written. The
        // caller may use *partner only when the result is true.
        if (numMoved > 0)
            return numMoved == 1;
        *partner = resting;
        return isMovedItself && resting.getElementId().isValid();
    }

    const FamilyInstance& m_member;
    const FamInstCurveDriver& m_driver;
    RegenStepRepository& m_repository;
    ADocument* m_doc;
    const Atom m_line;
};

}  // namespace

bool FamInstCurveDriver::propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository,
                                       bool secondPass, int mode) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (!A_ASSERT(inst) || !repository)
        return false;
    const bool liesOnPlane = !hasComputedSketchPlane(inst) && !isJoinedToBeamInOtherPlane(inst, -1);
    // The second pass and truss members get the base rules alone, and nothing at all if the member
    // is off its plane.
    if (secondPass || inst->isTrussMember())
        return liesOnPlane && StructCurveDriverBase::propagateStep(element, atom, repository, secondPass, mode);
    Propagation propagation(*inst, *this, *repository);
    bool added = false;
    for (int end = 0; end < 2; ++end)
        if (atom == propagation.atom(AtomType::CurveEndPoint, end))
            added = propagation.addStepsAfterEndMove(end) || added;
    const bool isOwn = atom.getElementId() == inst->getId();
    const int index = atom.getOtherData();
    const bool isFromLine = atom == propagation.atom(AtomType::Curve);
    // Braces use the base rules even when they don't lie on a plane. Beams off their plane get end
    // point steps instead, since their ends may have to follow neighbours in other planes.
    if (inst->getStructType() == StructuralType::Brace || liesOnPlane) {
        added = StructCurveDriverBase::propagateStep(element, atom, repository, false, mode) || added;
        for (int end = 0; isFromLine && inst->getStructType() == StructuralType::Brace && end < 2; ++end)
            added = propagation.addStepsBetweenBraces(end) || added;
    } else if (isFromLine || (isOwn && atom.getType() == AtomType::ControlJoin)) {
        // An index of -1 covers both ends. Ends with leaning columns are left out here, because
        // they are moved by the step that follows the columns.
        for (int end = 0; end < 2; ++end)
            if ((index == -1 || index == end) && !hasCurveJoinedColumns(inst, end) &&
                (hasComputedSketchPlane(inst) || isJoinedToBeamInOtherPlane(inst, end)))
                added = propagation.addEndPointSteps(end, isFromLine) || added;
    }
    // The index is used as an end below, so other values, including -1, are rejected first.
    if (isOwn && atom.getType() == AtomType::PrimaryBeamJoin && (index == 0 || index == 1))
        added = propagation.addStepsAfterColumnMove(index) || added;
    if (isOwn && atom.getType() == AtomType::RefLevelHeight)
        added = propagation.addStepsAfterLevelMove() || added;
    return added;
}
