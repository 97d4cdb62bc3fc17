#include "Wallix/WallCurveDriver.h"

#include "Formex/CurveTools.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/UnjoinedCorners.h"
#include "Wallix/VWall.h"
#include "Wallix/WallEndGStep.h"
#include "Wallix/WallNeighbors.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

A_CLASS_DEF(WallCurveDriver, CurveDriver, A_CREATE)
A_FIELDS(WallCurveDriver, 1)

double WallCurveDriver::getWidth(const Element* element) const {
    return static_cast<const VWall*>(element)->getWidth();
}

namespace {

bool isOnCurve(const GCurve& curve, const XYZ& point) {
    XYZ onCurve;
    return !curve.projectPoint(point, &onCurve, nullptr) && vecAlmostEqual(point, onCurve);
}

// A wall that was moved to the end of its neighbour forms a corner with it; one that was moved further is unjoined. If
// another wall continues at that point, the moved one ends on its side.
class RejoinWalls : public CallbackBeforeNextCall {
public:
    RejoinWalls(const VWall& wall, int end)
        : m_end(wall.getId(), end), m_wasAtCorner(!wall.getCurveDriver()->isEndAtSideJoin(end)) {}
    Err operator()(ADocument* doc) const override {
        const auto* wall = doc->getElementAs<VWall>(m_end.getElementId());
        // Another moved wall may have taken its place in the corner already.
        const bool isFree = wall && !wall->getCurveDriver()->isJoinedAtEnd(m_end.getEnd());
        if (!wall || (!isFree && !hasLeftCorner(*wall, m_end.getEnd())))
            return Err_Success;
        const Err err = rejoinWalls(doc, {wall->getId()});
        if (m_wasAtCorner)
            joinAgainAtEnd(doc, {m_end});
        return err;
    }

private:
    EndInfo m_end;
    bool m_wasAtCorner;  // rather than on the side of another wall
};

class WallEndParamStep : public CurveEndParamByIntStep {
public:
    using CurveEndParamByIntStep::CurveEndParamByIntStep;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        const auto* wall = doc->getElementAs<VWall>(getElementId());
        if (wall && parents)
            addPhasesAtEnd(*wall, getEnd(), parents);
        else if (wall) {
            preferThickest(*wall);
            preferFarthest(*wall);
        }
        const Err err = CurveEndParamByIntStep::executeOrGetParents(doc, parents);
        if (parents || !wall || !wall->getCurve())
            return err;
        Arr<EndInfo> toJoin = findEndsBeyond(*wall);
        wall->getCurveDriver()->getElemsAtControlJoin(getEnd(), &toJoin);  // the other walls may have been passed
        for (const EndInfo& end : toJoin)
            if (const auto* other = doc->getElementAs<VWall>(end.getElementId());
                other && !end.isSide() && hasLeftCorner(*other, end.getEnd()))
                wall->getDocument()->postAfterExecutionCallback(new RejoinWalls(*other, end.getEnd()), nullptr);
        return err;
    }

private:
    // Outer walls form the corner, whatever was drawn first. A partition ends on the one that it still meets.
    void preferThickest(const VWall& wall) {
        const auto getRank = [&](ElementId id) {
            const auto* other = wall.getDocument()->getElementAs<VWall>(id);
            return !other || getEndOf(wall, id) < 0 ? -std::numeric_limits<double>::infinity() : -other->getWidth();
        };
        std::stable_sort(m_neighbors.begin(), m_neighbors.end(),
                         [&](ElementId a, ElementId b) { return getRank(a) < getRank(b) - kVecTolerance; });
        if (m_neighbors.size() > 1 && getRank(m_neighbors[1]) < -wall.getWidth() - kVecTolerance &&
            isBeyondCorner(wall, m_neighbors[0], m_neighbors[1]) &&
            !isBeyondCorner(wall, m_neighbors[1], m_neighbors[0]))
            std::swap(m_neighbors[0], m_neighbors[1]);
    }
    // The end of another wall that belongs to the corner; -1 if the wall ends on its side.
    int getEndOf(const VWall& wall, ElementId id) const {
        int end = 0;
        bool isAtSide = false;
        return wall.getCurveDriver()->isAttachedAtEndTo(getEnd(), id, &end, &isAtSide) && !isAtSide ? end : -1;
    }
    // Whether the wall only meets the line of another one beyond its corner with the next.
    bool isBeyondCorner(const VWall& wall, ElementId id, ElementId next) const {
        const int end = getEndOf(wall, id);
        const auto *other = wall.getDocument()->getElementAs<VWall>(id),
                   *beside = wall.getDocument()->getElementAs<VWall>(next);
        if (end < 0 || !other || !beside || !asKindOf<GLine>(other->getCurve()) || !beside->getCurve())
            return false;
        const Owner<GCurve> line = copyCurveAtHeightOf(wall, *other);
        XYZ corner, place;
        return intersectCurvesNearPnt(*line, *copyCurveAtHeightOf(wall, *beside), line->getEnd(end), false, false,
                                      &corner) &&
               intersectCurvesNearPnt(*line, *wall.getCurve(), line->getEnd(end), false, false, &place) &&
               vecDot(place - corner, line->getEnd(end) - line->getEnd(1 - end)) > kVecTolerance;
    }
    // If two other walls continue in the same line and one of them has been moved, extends the wall to the farther one.
    // Otherwise, that one would no longer touch anything.
    void preferFarthest(const VWall& wall) {
        const auto* line = asKindOf<GLine>(wall.getCurve());
        std::vector<std::pair<double, ElementId>> crossings;
        const GLine* first = nullptr;
        for (const ElementId id : m_neighbors) {
            const auto* other = wall.getDocument()->getElementAs<VWall>(id);
            const auto* theirs = other ? asKindOf<GLine>(other->getCurve()) : nullptr;
            XYZ crossing;
            double param = 0.0;
            if (!line || !theirs || (first && !areParallel(*first, *theirs)) ||
                !intersectCurvesNearPnt(*line, *copyCurveAtHeightOf(wall, *other), line->getEnd(getEnd()), false, false,
                                        &crossing, &param))
                return;
            first = theirs;
            crossings.emplace_back(getEnd() == 0 ? param : -param, id);
        }
        std::stable_sort(crossings.begin(), crossings.end(),
                         [](const auto& a, const auto& b) { return a.first < b.first - kVecTolerance; });
        for (int i = 0; i < m_neighbors.size(); ++i)
            m_neighbors[i] = crossings[i].second;
    }
};

// Ends that were pulled along the wall leave their corner, and free ones may have reached another wall. Ends on the
// side of a wall may have reached its end, and form a corner there.
Err joinPulledEnds(Element* element, const GCurve& before) {
    ADocument* doc = element->getDocument();
    const CurveDriver& driver = *element->getCurveDriver();
    const auto& wall = static_cast<const VWall&>(*element);
    if (!doc || wall.isHostPanel_())
        return Err_Success;
    Arr<EndInfo> leaving;
    for (const int end : {0, 1}) {
        const XYZ point = driver.getCurve()->getEnd(end);
        const bool isAtCorner = driver.isEndAtSideJoin(end) ? hasLeftCorner(wall, end)
                                                            : hasLeftWallsInLine(wall, *driver.getCurve(), end,
                                                                                 [](ElementId) { return false; });
        if (!vecAlmostEqual(point, before.getEnd(end)) &&
            (!driver.isJoinedAtEnd(end) || isOnCurve(before, point) || isAtCorner))
            leaving.push_back({element->getId(), end});
    }
    if (leaving.empty())
        return Err_Success;
    leaving.append(findEndsBeyond(wall));
    kvo::Set<ElementId> free;
    for (const EndInfo& end : leaving) {
        unjoinEnd(doc, end);
        free.insert(end.getElementId());
    }
    joinAgainAtEnd(doc, leaving, false);  // the other walls of the corner may still be pulled to the same place
    return autoJoin(doc, false, {free.begin(), free.end()});
}

// When a wall's curve changes its shape, elements along it keep their relative position, so that none ends up beyond an
// end.
class KeepInProportion {
public:
    KeepInProportion(const GCurve& former, const GCurve& now) : m_former(former), m_now(now) {}

    void move(const HostObj& host) const {
        ADocument* doc = host.getDocument();
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        // Doors, but also shelves, which don't cut anything.
        for (const ElementId id : module ? ElemDepFunctions::getChildren(doc, host.getId()) : Arr<ElementId>())
            if (auto* insert = doc->getElementAs<InsertableInst>(id);
                insert && insert->getHostId2Cut() == host.getId() && !insert->getSuperComponentId().isValid() &&
                !isHeldByGroup(*insert))
                module->setInstanceHostParam(insert, getParam(module->getHostParam(insert)));
        const std::vector<Element*> standing = findAttachedElements(doc, {host.getId()});
        kvo::Set<ElementId> moved;
        for (const Element* element : standing)
            moved.insert(element->getId());
        const FreePlacementScope placing;
        for (Element* element : standing)
            if (const auto* instance = asKindOf<Instance>(element); instance && !standsOnAny(*element, moved))
                element->getMoveHelper()->transformWithIds(getTransformAt(getPlace(*instance)), {}, nullptr);
    }

private:
    // For instance, a lamp on a sign moves with the sign.
    static bool standsOnAny(const Element& element, const kvo::Set<ElementId>& moved) {
        SuppressGenTrfArgs args;
        return element.getMoveHelper()->shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(moved), &args);
    }
    // Line-based elements such as ledges are positioned by their midpoint.
    static XYZ getPlace(const Instance& instance) {
        const CurveDriver* driver = instance.getCurveDriver();
        const GCurve* line = driver ? driver->getCurve() : nullptr;
        return line ? line->getPoint(0.5) : instance.getTotalTrf().getOrigin();
    }
    double getParam(double former) const {
        const double start = m_former.getEndParam(0), end = m_former.getEndParam(1), middle = 0.5 * (start + end);
        const double param =
            asKindOf<GArc>(&m_former) ? middle + std::remainder(former - middle, 2 * std::numbers::pi) : former;
        return std::lerp(m_now.getEndParam(0), m_now.getEndParam(1), (param - start) / (end - start));
    }
    // The height of a wall depends on its level, not on its curve.
    static Trf getFrame(const GCurve& curve, double part) {
        const XYZ along = curve.getTangent(part), point = curve.getPoint(part), up(0.0, 0.0, 1.0);
        return Trf(along, vecCross(up, along), up, {point.x, point.y, 0.0});
    }
    Trf getTransformAt(const XYZ& point) const {
        double part = 0.0;
        m_former.projectPoint(point, nullptr, &part, true);
        return getFrame(m_now, part) * getFrame(m_former, part).invert();
    }

    const GCurve &m_former, &m_now;
};

}  // namespace

// A wall is always on its level, whatever the height of the picked points. The lines of a curtain grid are measured
// from the start of the curve, but stay in place when it is reversed.
Err WallCurveDriver::setLineEnds(Element* element, const XYZ& from, const XYZ& to, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(element->getDocument());
    XYZ start = from, end = to;
    if (getCurve() && std::abs(from.z - to.z) > kVecTolerance)
        start.z = end.z = getCurve()->getEnd(0).z;
    auto* wall = static_cast<VWall*>(element);
    CGDriver* grid = wall->getCGDriverForWriteByTag_(0);
    Trf before;
    double spans[2][2];
    const Owner<GCurve> curve = getCurve() ? getCurve()->copy() : nullptr;
    const bool hadFrame = grid && wall->getGridFace(&before, spans);
    if (const Err err = CurveDriver::setLineEnds(element, start, end, touch))
        return err;
    const bool isReversed = vecsAreParallel(getCurve()->getTangent(0), curve->getTangent(0)) == -1;
    if (hadFrame && isReversed)
        grid->onReversed(before);
    return isReversed || !touch ? Err_Success : joinPulledEnds(element, *curve);
}

// Without `touch`, the end only follows its corner.
Err WallCurveDriver::setCurveEndParams(Element* element, double start, double end, bool touch) {
    const auto call = EarlierCalls::Whole::forNewLine(element->getDocument());
    const Owner<GCurve> curve = getCurve() ? getCurve()->copy() : nullptr;
    const Err err = CurveDriver::setCurveEndParams(element, start, end, touch);
    return err || !touch ? err : joinPulledEnds(element, *curve);
}

// Walls are joined if they are on the same level. Framing can be joined at any height of the wall, and a wall can end
// within the depth of framing.
bool WallCurveDriver::getJoinHeights(const Element* element, const Element* other, double (&span)[2]) const {
    constexpr double leastOverlap = 0.1;
    if (asKindOf<VWall>(other)) {  // walls check themselves whether one is above the other
        span[0] = -std::numeric_limits<double>::infinity();
        span[1] = -span[0];
        return true;
    }
    if (static_cast<const VWall*>(element)->getZSpan(span))
        return false;
    const CurveDriver* driver = other ? other->getCurveDriver() : nullptr;
    Owner<GCurve> lower;
    if (driver && driver->getCurve() &&
        !driver->getCenterCurve(other, lower, VCurveShiftDir::Bottom, HCurveShiftDir::None) && lower)
        span[1] = std::max(span[1], span[1] + driver->getCurve()->getEnd(0).z - lower->getEnd(0).z - leastOverlap);
    return true;
}

int WallCurveDriver::getAutoJoinPriority(const Element* element, const Element* other) const {
    return asKindOf<VWall>(element) && asKindOf<VWall>(other) ? 0 : -1;
}

bool WallCurveDriver::isEndDetermByNbrsImpl(const Element* element, int, const EndInfo& neighbor) const {
    const Element* other = element->getDocument()->getElement(neighbor.getElementId());
    return other && getPresence(*other, element->getCreatedPhaseId()) == Presence::There;
}

void WallCurveDriver::updateAfterJoinChange(Element* element, int end) {
    if (end == 0 || end == 1)
        WallEndGStep::update(static_cast<VWall*>(element), end);
}

void WallCurveDriver::getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const {
    CurveDriver::getDetermRegenSteps(element, steps);
    for (int end = 0; end < 2; ++end) {
        Arr<ElementId> neighbors;
        isEndDetermByNbrs(element, end, &neighbors);
        if (isJoinedAtEnd(end))
            steps->push_back(new WallEndParamStep(element->getId(), end, neighbors));
    }
}

void WallCurveDriver::onCurveReplaced(Element* element, const GCurve& former) {
    const auto getBend = [](const GCurve& curve) {
        const auto* arc = asKindOf<GArc>(&curve);
        return arc ? 1.0 / arc->getRadius() : 0.0;
    };
    if (std::fabs(getBend(former) - getBend(*getCurve())) > 1e-9)
        KeepInProportion(former, *getCurve()).move(*static_cast<const VWall*>(element));
}
