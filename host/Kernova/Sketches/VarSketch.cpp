#include "Kernova/Sketches/VarSketch.h"

#include "Formex/CurveLoop.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/CommonMove.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/AutomaticDimensions.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/MovedCurves.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/SketchEquations.h"
#include "Kernova/Sketches/SketchHinge.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

A_CLASS_DEF(VarSketch, Sketch, A_CREATE)
A_FIELDS(VarSketch, 1, A_F(m_needsAutodim), A_F(m_lacksRoom), A_F(m_joints), A_F(m_numJoints), A_F(m_settledTags))

static constexpr int kMaxJoints = 1'000'000;

// ---- Solving --------------------------------------------------------------------------------------------------------

void VarSketch::fieldsReplaced_() {
    for (const auto* map : {&getCurveMap(), &getPointMap()})
        if (!map->empty() && (map->begin()->first < 0 || map->rbegin()->first > kMaxJoints))
            throw CorruptDataException("Sketch.m_curves", "The number of a curve is out of range.");
    // If a damaged file numbers joints incorrectly, they are determined again from coinciding ends.
    const bool isSound = std::all_of(m_joints.begin(), m_joints.end(), [&](const auto& entry) {
        return entry.second >= 0 && entry.second < m_numJoints;
    });
    if (!isSound || m_numJoints < 0 || m_numJoints > kMaxJoints) {
        m_joints.clear();
        m_numJoints = 0;
    }
    Sketch::fieldsReplaced_();
}

// Ends that meet become one joint, so that neighbours follow when a curve is moved.
void VarSketch::updateJoints() {
    struct End {
        int key;
        XYZ point;
    };
    std::vector<End> known, fresh;
    kvo::Set<int> present;
    for (const auto& [tag, id] : getCurveMap()) {
        const auto* element = getDocument()->getElementAs<CurveElem>(id);
        if (!element)
            continue;
        for (int end = 0; end < 2; ++end) {
            const int key = 2 * tag + end;
            present.insert(key);
            (m_joints.count(key) ? known : fresh).push_back({key, element->getCurve()->getEnd(end)});
        }
    }
    for (const auto& [tag, id] : getPointMap())
        if (const auto* point = getDocument()->getElementAs<PointElement>(id)) {
            present.insert(2 * tag);
            (m_joints.count(2 * tag) ? known : fresh).push_back({2 * tag, point->getPosition()});
        }
    if (fresh.empty() && present.size() == m_joints.size())
        return;
    preTouch();
    for (auto at = m_joints.begin(); at != m_joints.end();)
        at = present.count(at->first) ? std::next(at) : m_joints.erase(at);
    // If ends were separated to draw new curves between them, for instance to cut off a corner, they no longer form a
    // joint.
    kvo::Map<int, XYZ> places;  // where new curves meet a joint
    const auto getJointAt = [&](const End& met) {
        const int joint = m_joints.find(met.key)->second;
        if (vecDist(places.emplace(joint, met.point).first->second, met.point) < kJoinDistance)
            return joint;
        for (const End& other : known)
            if (int& own = m_joints.find(other.key)->second;
                own == joint && vecDist(other.point, met.point) < kJoinDistance)
                own = m_numJoints;
        places.emplace(m_numJoints, met.point);
        return m_numJoints++;
    };
    for (const End& end : fresh) {
        const auto met = std::find_if(known.begin(), known.end(), [&](const End& other) {
            return vecDist(other.point, end.point) < kJoinDistance;
        });
        m_joints.emplace(end.key, met == known.end() ? m_numJoints++ : getJointAt(*met));
        known.push_back(end);
    }
}

// Curves moved from outside stay where they were put. This doesn't apply to new curves, which have never been solved.
// For lines, only the position perpendicular to them is fixed at first, so that separated neighbours meet again.
static void keepMovedPlaces(SketchEquations* equations, const kvo::Set<int>& settledTags,
                            const kvo::Set<Atom>& regenerating) {
    const auto isMoved = [&](const SketchEquations::Curve& curve) {
        const ElementId id = curve.element->getId();
        return regenerating.count(Atom(AtomType::Curve, id)) || regenerating.count(Atom(AtomType::CurveElemEnds, id));
    };
    const auto isEndMoved = [&](const SketchEquations::Curve& curve, int end) {
        return regenerating.count(Atom(AtomType::CurveEnd, curve.element->getId(), end)) != 0;
    };
    for (const SketchEquations::Curve& curve : equations->getCurves()) {
        if (!settledTags.count(curve.tag) || !isMoved(curve))
            continue;
        equations->fixLine(curve.tag, curve.element);
        if (!isEndMoved(curve, 0) && !isEndMoved(curve, 1))
            equations->addMovedSide(curve.element);
    }
    equations->fixSlidingJoints();
    for (const SketchEquations::Curve& curve : equations->getCurves()) {
        if (!settledTags.count(curve.tag))
            continue;
        const auto isFixed = [&](int end) {
            return !equations->isSliding(equations->jointOf(curve.tag, end)) &&
                   (isMoved(curve) || isEndMoved(curve, end));
        };
        equations->fixCurve(curve.tag, curve.element, isFixed(0), isFixed(1));
    }
    for (const SketchEquations::Point& point : equations->getPoints())
        if (settledTags.count(point.tag) && regenerating.count(point.element->getPointAtom()))
            equations->fixJoint(equations->jointOf(point.tag, 0), point.element->getPosition());
}

// When a tilting part gets another size, its edge at the hinge stays there, whichever edge was drawn first.
static void keepEdgeAtHinge(const VarSketch& sketch, SketchEquations* equations) {
    for (const int axis : {0, 1}) {
        const XYZ dir = equations->getAxis(axis);
        const std::optional<SketchHinge> hinge = findHinge(sketch, dir);
        for (const SketchEquations::Curve& curve : equations->getCurves())
            if (hinge && equations->isAcross(curve.element, dir) &&
                almostEqual(vecDot(curve.element->getCurve()->getEnd(0), dir), hinge->position))
                equations->fixLine(curve.tag, curve.element);
    }
}

// A label outside the sketch may have changed since the dimensions were driven, because the user dragged a side.
static void updateDrivenDimensions(const VarSketch& sketch, const kvo::Set<Atom>& regenerating) {
    const FamilyBase* family = getFamilyOf(&sketch);
    if (!family)
        return;
    for (ElementId id : sketch.getDimIds()) {
        ElementEvaluator evaluator(sketch.getDocument()->getElementAs<Dimension>(id));
        family->updateDrivenDimension(evaluator, id, &regenerating, nullptr);
    }
}

// How far the outline has moved as a whole, given the ways of its ends along both axes. In families, several values can
// move and resize it in one change.
static XYZ findCommonWay(const Reach (&ways)[2], const SketchEquations& equations, bool mayBeResized) {
    XYZ common;
    for (const int axis : {0, 1}) {
        if (ways[axis].isEmpty() || (!mayBeResized && !almostEqual(ways[axis].low, ways[axis].high)))
            return {};
        common += getCommonMove(ways[axis]) * equations.getAxis(axis);
    }
    return common;
}

// Whether the outline is locked to a part that stands on its own form, such as a plinth that is as wide as its machine.
// The part must not move with the form then, because it leads. Other parts on the form don't move with it either,
// unless they are locked to something that does.
static bool followsPartOnIt(const VarSketch& sketch) {
    return std::ranges::any_of(listOutsideRefs(sketch), [&](const OutsideRef& outside) {
        ElementId planeId;
        const auto* plane = WorkPlaneInterface::hasWorkPlaneParam(outside.element, &planeId)
                                ? sketch.getDocument()->getElementAs<SketchPlane>(planeId)
                                : nullptr;
        return plane && findSketchOf(plane->getRefElem_()) == sketch.getId();
    });
}

// From the firmest to the weakest. Those that contradict others are reported, and ignored. In families, nested parts
// can follow the outline instead, unless it was rotated, so their dimensions come after others.
static void addDimensions(const VarSketch& sketch, SketchEquations* equations) {
    const auto mayFollow = [&](const LinearConstraint* dimension) {
        double measured = 0;
        return getFamilyOf(&sketch) && hasPart(*dimension) && !dimension->measureSeg(0, &measured);
    };
    std::vector<const LinearConstraint*> dimensions = equations->getDimensions();
    std::ranges::stable_partition(dimensions, std::not_fn(mayFollow));
    kvo::Set<ElementId> contradicting;
    for (int firmness = SketchEquations::Held; firmness < SketchEquations::NumFirmness; ++firmness) {
        for (const LinearConstraint* dimension : dimensions)
            if (equations->addDimension(dimension, static_cast<SketchEquations::Firmness>(firmness)) &&
                !mayFollow(dimension))
                contradicting.insert(dimension->getId());
        if (firmness == SketchEquations::Held)
            equations->keepNeighborsOfMovedSides();
    }
    if (!contradicting.empty())
        postContradiction(sketch.getDocument(), contradicting);
}

static XYZ getSolvedEnd(SketchEquations* equations, const SketchEquations::Curve& curve, int end) {
    return equations->getSolvedPoint(equations->jointOf(curve.tag, end));
}

// Whether the solution leaves a line without length. It must be rejected then, because the line's direction would be
// lost.
static bool reportVanishingLine(const VarSketch& sketch, SketchEquations* equations) {
    for (const SketchEquations::Curve& curve : equations->getCurves())
        if (asKindOf<GLine>(curve.element->getCurve()) &&
            vecDist(getSolvedEnd(equations, curve, 0), getSolvedEnd(equations, curve, 1)) < kJoinDistance) {
            Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchLineVanishes));
            message->setMessageStrings(AString::format("%d", sketch.getId().getInt()));
            message->setRefsToShow({sketch.getId(), curve.element->getId()});
            sketch.getDocument()->postError(std::move(message));
            return true;
        }
    return false;
}

// Undoes what was done to the curves since the loops were last created. `motion` is that of the sketch plane.
void VarSketch::restoreCurves(const Trf& motion) {
    if (!isResultGood())
        return;
    for (const CurveLoop* loop : getCurveLoops())
        for (const GCurve* former : *loop) {
            auto* element = getDocument()->getElementAs<CurveElem>(getCurveElementIdFromTag(former->getTag()));
            if (!element)
                continue;
            const GCurve* now = element->getCurve();
            XYZ ends[2] = {motion.mapPoint(former->getEnd(0)), motion.mapPoint(former->getEnd(1))};
            if (vecDot(ends[1] - ends[0], now->getEnd(1) - now->getEnd(0)) < 0.0)
                std::swap(ends[0], ends[1]);  // the loop runs in the other direction
            if (!vecAlmostEqual(ends[0], now->getEnd(0)) || !vecAlmostEqual(ends[1], now->getEnd(1)))
                element->placeBySketch(moveCurveToEnds(now, ends, getNorm()));
        }
}

Err VarSketch::placeCurves(const kvo::Set<Atom>& regenerating) {
    const Trf formerFrame = getCurveFrame();
    followPlane();
    updateJoints();
    updateDrivenDimensions(*this, regenerating);
    SketchEquations equations(*this, m_joints, m_numJoints);
    equations.setMotion(getCurveFrame() * formerFrame.invert());
    keepMovedPlaces(&equations, m_settledTags, regenerating);
    equations.keepDirections();
    addDimensions(*this, &equations);
    keepEdgeAtHinge(*this, &equations);
    equations.keepPositions();
    const bool lacksRoom = reportVanishingLine(*this, &equations);
    if (lacksRoom != m_lacksRoom)
        preTouch();
    m_lacksRoom = lacksRoom;
    if (lacksRoom)
        restoreCurves(getCurveFrame() * formerFrame.invert());
    else
        applySolution(&equations);
    return Err_Success;
}

void VarSketch::applySolution(SketchEquations* equations) {
    Reach ways[2];  // of all ends, along both axes
    for (const SketchEquations::Curve& curve : equations->getCurves()) {
        const XYZ ends[2] = {getSolvedEnd(equations, curve, 0), getSolvedEnd(equations, curve, 1)};
        const GCurve* now = curve.element->getCurve();
        for (const int end : {0, 1})
            for (const int axis : {0, 1})
                ways[axis].add(vecDot(ends[end] - now->getEnd(end), equations->getAxis(axis)));
        if (vecDist(ends[0], now->getEnd(0)) > kVecTolerance || vecDist(ends[1], now->getEnd(1)) > kVecTolerance)
            getDocument()
                ->getElementAs<CurveElem>(curve.element->getId())
                ->placeBySketch(equations->getSolvedCurve(curve, ends));
        settle(curve.tag);
    }
    for (const SketchEquations::Point& point : equations->getPoints()) {
        const XYZ position = equations->getSolvedPoint(equations->jointOf(point.tag, 0));
        if (vecDist(position, point.element->getPosition()) > kVecTolerance)
            getDocument()->getElementAs<PointElement>(point.element->getId())->placeBySketch(position);
        settle(point.tag);
    }
    const XYZ shift = findCommonWay(ways, *equations, getFamilyOf(this));
    if (getSketchPlane() && !vecAlmostEqual(shift, XYZ(), kVecTolerance) && !followsPartOnIt(*this))
        noteMotion(Trf::translation(shift));
}

void VarSketch::settle(int tag) {
    if (m_settledTags.count(tag))
        return;
    preTouch();
    m_settledTags.insert(tag);
}

// The outline follows everything that its dimensions refer to. If that follows the outline in turn, SketchSteps.cpp
// decides which of them comes first.
void VarSketch::addPlacementParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    Sketch::addPlacementParents(doc, parents);
    for (const ElementId id : getDimIds())
        parents->push_back(Dimension::valueAtom(id));
    for (const OutsideRef& outside : listOutsideRefs(*this)) {
        outside.ref->addPositionAtoms(parents, doc);
        if (const auto* host = asKindOf<HostObj>(outside.element))
            parents->append(host->getBodyAtom());  // the face of a wall depends on its solid
    }
}

// ---- Automatic dimensions -------------------------------------------------------------------------------------------

static bool followsOriginal(const VarSketch& sketch) {
    return DLLAccess_Replico::getInstance().isCopyInArray(&sketch) ||
           DLLAccess_Gathra::getInstance().followsOtherGroup(&sketch);
}

// Curves added or removed since the last run leave degrees of freedom without a dimension.
bool VarSketch::needsAutodim(const ADocument* doc) const {
    return (m_needsAutodim && !followsOriginal(*this)) ||
           doc->getRegenStepRepository()->isAtomTouched(getAbsorbedCurvesAtom(getId()), doc);
}

void VarSketch::markForAutodim(ADocument*, bool) {
    if (m_needsAutodim)
        return;
    preTouch();
    m_needsAutodim = true;
}

void VarSketch::acceptAutodim() {
    if (!m_needsAutodim)
        return;
    preTouch();
    m_needsAutodim = false;
}

Err VarSketch::updateAutodim(ADocument* doc, bool, bool, bool) {
    const FamilyBase* family = getFamilyOf(this);
    if (!family)
        return Err_Success;
    // A copy in an array follows its original, not nearby planes. It is marked in case it becomes independent later.
    if (followsOriginal(*this)) {
        markForAutodim(doc, false);
        return Err_Success;
    }
    // A sample floor or roof must not follow the planes of the family: some of them follow it.
    if (isTooLargeForAutodim(nullptr) || doc->getElementAs<HostObj>(getUserId())) {
        acceptAutodim();
        return Err_Success;
    }
    updateJoints();
    SketchEquations equations(*this, m_joints, m_numJoints);
    if (const Err err = updateAutomaticDimensions(*this, *family, m_needsAutodim && !family->isInPlace(), &equations))
        return err;
    acceptAutodim();
    return Err_Success;
}
