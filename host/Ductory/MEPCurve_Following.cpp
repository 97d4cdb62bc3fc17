// Lengthens, moves or turns a curve to follow the elements joined to it, or disconnects them.
#include "Ductory/ConnectorSteps.h"
#include "Ductory/ConnectorUpkeepSteps.h"
#include "Ductory/MEPCurve.h"
#include "Ductory/MEPCurveParts.h"
#include "Ostrel/ADDTable.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

// When a sloping curve is moved horizontally, only its slope changes; it doesn't lift anything.
XYZ getTransverseMove(const XYZ& direction, const XYZ& way) {
    XYZ along = std::abs(direction.z) > std::numbers::sqrt2 / 2 ? XYZ(0, 0, 1) : XYZ(direction.x, direction.y, 0);
    return vecUnit(&along) == Err_Success ? way - vecDot(way, along) * along : way;
}

// Whether a vertical pipe meets an independent element at an angle.
bool isConnectedObliquely(const MEPCurve& curve, const Connector& tank) {
    constexpr double kAlmostStraight = 0.98, kLeastSlope = 0.2;
    Trf facing;
    return isFreestanding(*tank.ownerPtr()) && tank.getCoordinateSystem(&facing) == Err_Success &&
           std::abs(curve.getDirection().z) > kLeastSlope &&
           std::abs(vecDot(facing.getZ(), curve.getDirection())) < kAlmostStraight;
}

// Whether the element at the other side was moved in this direction, too. Then it needs the curve to follow.
bool hasMovedAhead(const Connector& own, const Connector* joined, const XYZ& way) {
    XYZ place, target;
    return joined && own.getOrigin(&place) == Err_Success && joined->getOrigin(&target) == Err_Success &&
           !vecAlmostEqual(place, target, kJoinTolerance) && vecsAreParallel(target - place, way) == 1;
}

// Whether moving in this direction would also move another independent element. Curves parallel to the movement are
// lengthened instead, as with a riser. Moving a pipe is allowed to move the outlets at its ends.
bool leadsToOthers(const Element& first, const Element& puller, const XYZ& way, bool sparesOutlets) {
    if (isFreestanding(first))
        return true;
    kvo::Set<ElementId> known{first.getId(), puller.getId()};
    std::vector<const Element*> run{&first};
    for (size_t i = 0; i < run.size(); ++i)
        for (const Connector* connector : run[i]->getConnectorManager()->getConnectors(ConnectorType::MaskPhysical))
            for (const ConnectorId& ref : connector->getAllRefs()) {
                const Element* next = ref.m_type & ConnectorType::MaskPhysical
                                          ? first.getDocument()->getElement(ref.m_elementId)
                                          : nullptr;
                if (!next || !next->getConnectorManager() || !known.insert(next->getId()).second ||
                    hasMovedAhead(*connector, getJoined(connector), way))
                    continue;
                if (isFreestanding(*next) || (sparesOutlets && endsRun(*next)) || isFixedRelativeTo(*next, first))
                    return true;
                if (const auto* pipe = asKindOf<MEPCurve>(next); !pipe || !vecsAreParallel(pipe->getDirection(), way))
                    run.push_back(next);
            }
    return false;
}

bool leadsToOthers(const Element& first, const Element& puller, const XYZ& way) {
    return leadsToOthers(first, puller, way, endsRun(puller));
}

// In plan, runs have two main directions: that of the next pipe that isn't vertical, and the one perpendicular to it.
XYZ findDirectionInPlan(const MEPCurve& curve) {
    kvo::Set<ElementId> known{curve.getId()};
    std::vector<const Element*> run{&curve};
    for (size_t i = 0; i < run.size(); ++i) {
        if (const auto* pipe = asKindOf<MEPCurve>(run[i]); pipe && !isUpright(*pipe)) {
            XYZ direction(pipe->getDirection().x, pipe->getDirection().y, 0.0);
            return vecUnit(&direction) == Err_Success ? direction : XYZ(1, 0, 0);
        }
        for (const ElementId id : run[i]->getConnectorManager()->getConnectedObjects(ConnectorType::MaskPhysical))
            if (const Element* next = curve.getDocument()->getElement(id);
                known.insert(id).second && !isFreestanding(*next))
                run.push_back(next);
    }
    return XYZ(1, 0, 0);
}

// Leaves out the directions in which the curve would also move other independent elements. False if there are none.
bool spareOthers(const MEPCurve& curve, const Element& puller, bool sparesOutlets, XYZ* way) {
    const XYZ up(0.0, 0.0, way->z), inPlan = findDirectionInPlan(curve), ahead = vecDot(*way, inPlan) * inPlan;
    bool isAnySpared = false;
    for (const XYZ& part : {up, ahead, *way - up - ahead}) {
        XYZ direction = part;
        if (vecLength(part) < kJoinTolerance || vecUnit(&direction) ||
            !leadsToOthers(curve, puller, direction, sparesOutlets))
            continue;
        *way = *way - part;
        isAnySpared = true;
    }
    return isAnySpared;
}

// The element that moves if the curve gets longer at this end. Null for a collinear pipe, which changes its length.
const Element* findPushed(const MEPCurve& curve, int end) {
    const Connector* joined = getJoined(curve.getEndConnector(end));
    const auto* pipe = joined ? asKindOf<MEPCurve>(joined->ownerPtr()) : nullptr;
    return !joined || (pipe && vecsAreParallel(pipe->getDirection(), curve.getDirection())) ? nullptr
                                                                                            : joined->ownerPtr();
}

// Whether lengthening the curve at this end would push other elements away.
bool isShutAt(const MEPCurve& curve, int end) {
    const Element* next = findPushed(curve, end);
    return next && (isFixedRelativeTo(*next, curve) || leadsToOthers(*next, curve, curve.getDirection()));
}

// Whether the curve would have to move, or push the fitting at its end, to reach a copy in an array. The original may
// be connected to the same run: it would move, too, and the copy with it.
bool isCopyApart(const MEPCurve& curve, const Element& sitting, const XYZ& way) {
    const double beyond = vecDot(way, curve.getDirection());
    return DLLAccess_Replico::getInstance().isCopyInArray(&sitting) &&
           (vecLength(way - beyond * curve.getDirection()) >= kJoinTolerance ||
            (std::abs(beyond) >= kJoinTolerance && findPushed(curve, beyond < 0 ? 0 : 1)));
}

// Whether the curve would have to push independent elements away to reach an element on its side.
bool isOutOfReach(const MEPCurve& curve, const Element& sitting, const XYZ& way) {
    const double beyond = vecDot(way, curve.getDirection());
    if (std::abs(beyond) >= kJoinTolerance && isShutAt(curve, beyond < 0 ? 0 : 1))
        return true;
    const XYZ across = way - beyond * curve.getDirection();
    return isFreestanding(sitting) && vecLength(across) >= kJoinTolerance && leadsToOthers(curve, sitting, across);
}

// Whether the end of the main pipe was moved past the branch.
bool isPassed(const Connector& seat, const XYZ& place, const XYZ& foot) {
    const auto* pipe = seat.connectorType() == ConnectorType::Curve ? asKindOf<MEPCurve>(seat.ownerPtr()) : nullptr;
    bool isBeyond = false;
    return pipe && vecDist(pipe->getNearestPoint(place, &isBeyond), foot) < kJoinTolerance && isBeyond;
}

// ---- Messages

constexpr FailureDefinitionId kTurned{"D1E6A0B7-84C2-4F39-A51D-6B0F92C7E348"};
constexpr FailureDefinitionId kPushed{"187BEAF5-7597-4B89-8260-66D2A53941D9"};
constexpr FailureDefinitionId kDisconnected{"62F8B3C5-0D97-4A1E-9E64-C3A57B18D02F"};
constexpr FailureDefinitionId kAskew{"8A4C17E2-3B6D-4F95-B0E8-51D7C92A6F34"};
const RegisterFailureDefinition kFailures[] = {
    defineFailure(kTurned, FailureSeverity::Warning, {"Failure_CurveTurned", 60752}),
    defineFailure(kPushed, FailureSeverity::Warning, {"Failure_CurvePushed", 60761}),
    defineFailure(kDisconnected, FailureSeverity::Warning, {"Failure_CurveLetGo", 60753}),
    defineFailure(kAskew, FailureSeverity::Warning, {"Failure_CurveAskew", 60754})};

// Whether the element connected to one of its ends faces another direction.
bool isAskew(const MEPCurve& curve) {
    return std::ranges::any_of(std::initializer_list<int>{0, 1}, [&](int end) {
        const Connector* joined = getJoined(curve.getEndConnector(end));
        Trf facing;
        return joined && joined->connectorType() == ConnectorType::End && !joined->getCoordinateSystem(&facing) &&
               !vecsAreParallel(curve.getDirection(), facing.getZ());
    });
}

// ---- Following connected elements ------------------------------------------------------------------------------

class CurveKeepConnectedStep : public HylRsConnectorKeepConnectedStep {
public:
    using HylRsConnectorKeepConnectedStep::HylRsConnectorKeepConnectedStep;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents)
            return HylRsConnectorKeepConnectedStep::executeOrGetParents(doc, parents);
        auto* curve = doc->getElementAs<MEPCurve>(getElementId());
        const Connector *from = fromConnector(doc), *own = connector(doc);
        XYZ place, target;
        if (!curve || !from || !own || !isExternalChange() || exchangeIfTurned(*own, *from) ||
            from->getOrigin(&target) != Err_Success || own->getOrigin(&place) != Err_Success)
            return Err_Success;
        if (vecAlmostEqual(place, target, kJoinTolerance)) {
            noteMeeting(*own, *from);
            if (own->connectorType() == ConnectorType::Curve)
                curve->shrinkBack();
        } else if (!disconnectIfStuck(*own, *from) && !mustMoveOtherSide(*own, *from))
            follow(curve, *own, *from, place, target);
        return Err_Success;
    }
    void follow(MEPCurve* curve, const Connector& own, const Connector& from, const XYZ& place, const XYZ& target) {
        const int index = own.connectorId().m_index;
        const Element& other = *from.ownerPtr();
        const bool isJoint = canMeetHalfway(own, from);
        const XYZ meeting = isJoint ? curve->findMeeting(index, target, MEPCurve::Leads::Other) : target;
        if (isJoint && vecAlmostEqual(meeting, place, kJoinTolerance) && curve->requestMeeting(index)) {
            curve->markAtomTouched(AtomType::ConnectorPosition, index);
            return;
        }
        const XYZ way = target - place;
        // To reach an element connected to its side, the whole curve would have to move.
        const bool isAlongCurve = own.connectorType() == ConnectorType::Curve;
        const bool isPast = !isAlongCurve && !isJoining() && isPassed(from, place, target);
        if (isPast && DLLAccess_Replico::getInstance().isCopyInArray(curve))
            return;  // its row may still follow; otherwise it is disconnected at the end
        // The branch would push away the elements behind it.
        const bool isApart = isAlongCurve && isJoining() ? leadsToOthers(*curve, other, way)
                             : isAlongCurve              ? isOutOfReach(*curve, other, way)
                                                         : isPast && leadsToOthers(*curve, other, way);
        if (isAlongCurve && isCopyApart(*curve, other, way)) {
            curve->getDocument()->postFailure(makeJoiningMessage(kCopyBeyondEnd, {other.getId()}));
            const_cast<Connector&>(own).removeRef(from.connectorId());
        } else if (isApart)
            disconnect(own, from);
        else
            curve->pull(own, vecAlmostEqual(meeting, place, kJoinTolerance) ? target : meeting, isJoining());
    }
    // A component may have been moved as well, and only reaches its position in its own step.
    void getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* parents) const override {
        const ElementId from = fromConnectorId().m_elementId;
        parents->append(Atom(AtomType::SettledTypeAndTransform, from));
        for (const ElementId id : {from, getElementId()})  // both must be moved with their levels first
            parents->append(Atom(AtomType::RefLevelHeight, id));
    }
};

class MEPCurveConnectionBehaviorModifier : public MEPConnectionBehaviorModifier {
    A_CLASS(MEPCurveConnectionBehaviorModifier)
public:
    HylRsConnectorKeepConnectedStep* getConnectorKeepConnectedStep(const ConnectorId& from,
                                                                   const ConnectorId& to) const override {
        return new CurveKeepConnectedStep(from, to);
    }

protected:
    void getDetermRegenSteps_(const Element* owner, Arr<RegenStep*>* steps) const override {
        const Arr<Atom> parents{Atom(AtomType::Curve, owner->getId())};
        for (const Connector* connector : getConnectorManager_()->getConnectors(ConnectorType::MaskPhysical))
            steps->append(new HylRsConnectorCoordSystemChangedStep(connector->connectorId(), parents));
        if (owner->allowsPhases_())
            steps->append(new HylConnectorCheckPhaseDemolishedStep(owner->getId()));
    }
};
A_CLASS_DEF(MEPCurveConnectionBehaviorModifier, MEPConnectionBehaviorModifier, A_CREATE)
A_FIELDS(MEPCurveConnectionBehaviorModifier, 1)

}  // namespace

Owner<ConnectorManagerModifier> makeCurveConnectionBehavior() {
    return Owner<ConnectorManagerModifier>(new MEPCurveConnectionBehaviorModifier);
}

void MEPCurve::pull(const Connector& own, const XYZ& to, bool isJoining) {
    const int index = own.connectorId().m_index;
    XYZ place;
    if (own.getOrigin(&place) != Err_Success)
        return;
    if (index < kFirstSeat) {
        pullEnd(index, to, isJoining);
        return;
    }
    // An element connected to its side has moved off the line. The curve follows once, and its closer end is extended
    // as needed for each element.
    const XYZ direction = getDirection();
    const double beyond = vecDot(to - place, direction);
    const XYZ across = (to - place) - beyond * direction;
    if (vecLength(across) >= kJoinTolerance && std::exchange(m_hasMovedAcross, true)) {
        markAtomTouched(AtomType::Curve);  // moves elements on its side back
        return;
    }
    stretch({std::max(-beyond, 0.0), std::max(beyond, 0.0)}, across);
}

void MEPCurve::stretch(const double (&lengths)[2], const XYZ& across) {
    preTouch();
    double all[2];
    for (const int end : {0, 1})
        all[end] = getJoined(getEndConnector(end)) ? 0.0 : m_stretch[end] + lengths[end];
    takeEnds(m_ends[0] + across - lengths[0] * getDirection(), m_ends[1] + across + lengths[1] * getDirection());
    std::ranges::copy(all, m_stretch);
}

bool MEPCurve::canExtendTo(const XYZ& point) const {
    const double along = vecDot(point - m_ends[0], getDirection());
    return (along < 0.0 || along > getLength()) && !getJoined(getEndConnector(along < 0.0 ? 0 : 1)) &&
           vecDist(m_ends[0] + along * getDirection(), point) < kJoinTolerance;
}

void MEPCurve::extendTo(const XYZ& point) {
    const double along = vecDot(point - m_ends[0], getDirection());
    stretch({std::max(-along, 0.0), std::max(along - getLength(), 0.0)});
}

// Only the curve itself goes back. A branch that was moved by the end of its pipe stays when that end returns.
void MEPCurve::shrinkBack() {
    double lengths[2] = {0.0, 0.0};
    for (const int end : {0, 1}) {
        if (m_stretch[end] < kJoinTolerance || getJoined(getEndConnector(end)))
            continue;  // elements connected there in the meantime are not moved
        lengths[end] = -m_stretch[end];
        for (const Connector* seat : m_oConnectors->getConnectors(ConnectorType::Curve)) {
            XYZ foot;
            if (getJoined(seat) && seat->getOrigin(&foot) == Err_Success)
                lengths[end] = std::max(lengths[end], -vecDist(foot, m_ends[end]));
        }
    }
    const bool isShorter = std::min(lengths[0], lengths[1]) < -kJoinTolerance;
    if (isShorter && getLength() + lengths[0] + lengths[1] > kJoinTolerance)  // the other end may have come closer
        stretch(lengths);
}

XYZ MEPCurve::findMeeting(int end, const XYZ& other, Leads leads) const {
    const XYZ last = m_lastMeeting[end].value_or(m_ends[end]), direction = getDirection();
    XYZ first = other - last, second = m_ends[end] - last, meeting = last;
    if (leads == Leads::Curve)
        std::swap(first, second);
    const auto along = [&](const XYZ& way) { return vecDot(way, direction) * direction; };
    const auto up = [&](const XYZ& way) { return XYZ(0, 0, (way - along(way)).z); };
    const auto aside = [&](const XYZ& way) { return way - along(way) - up(way); };
    const auto add = [&](const XYZ& ofFirst, const XYZ& ofSecond) {
        meeting = meeting + (vecLength(ofFirst) >= kJoinTolerance ? ofFirst : ofSecond);
    };
    add(along(first), along(second));
    add(up(first), up(second));
    add(aside(first), aside(second));
    return meeting;
}

void MEPCurve::noteMeeting(int end) {
    m_lastMeeting[end] = m_ends[end];
    m_hasRequestedMeeting[end] = false;
}

void MEPCurve::onRegenerationEnds() {
    m_sparesOthers = false;
    for (const int end : {0, 1}) {
        m_lastMeeting[end].reset();
        m_hasRequestedMeeting[end] = false;
    }
}

// Whether the element connected at this end has moved away.
bool MEPCurve::isTornAt(int end) const {
    const Connector* joined = getJoined(getEndConnector(end));
    XYZ point;
    return joined && joined->connectorType() != ConnectorType::Curve && joined->getOrigin(&point) == Err_Success &&
           !vecAlmostEqual(point, m_ends[end], kJoinTolerance) &&
           !vecAlmostEqual(point, m_lastMeeting[end].value_or(m_ends[end]), kJoinTolerance);
}

void MEPCurve::pullEnd(int end, const XYZ& to, bool isJoining) {
    const int other = 1 - end;
    XYZ ends[] = {m_ends[0], m_ends[1]};
    const XYZ way = to - m_ends[end], direction = getDirection();
    const XYZ across = getTransverseMove(direction, way);
    ends[end] = to;
    if (m_domain == ConnectorDomainType::Electrical) {
        takeEnds(ends[0], ends[1]);
        return;
    }
    const bool isLeft = vecDot(ends[1] - ends[0], direction) > kJoinTolerance;
    const bool isHeld = !isLeft && getJoined(getEndConnector(other));
    XYZ follow = isLeft ? across : way;
    const Connector *puller = getJoined(getEndConnector(end)), *next = getJoined(getEndConnector(other));
    const auto* pulling = puller ? asKindOf<MEPCurve>(puller->ownerPtr()) : nullptr;
    if (isLeft && next && isConnectedObliquely(*this, *next))
        follow.z = 0.0;  // it isn't straight anyway, and must not lift a tank
    // Moving a tank must not move the pump at the other end of the run, nor should connecting a pipe.
    const bool sparesOutlets = puller && (endsRun(*puller->ownerPtr()) || (pulling && pulling->m_sparesOthers));
    const bool leavesOthers = puller &&
                              (isJoining || sparesOutlets || (next && isFixedRelativeTo(*next->ownerPtr(), *this))) &&
                              spareOthers(*this, *puller->ownerPtr(), sparesOutlets, &follow);
    m_sparesOthers = m_sparesOthers || leavesOthers;
    m_hasSparedOthers = m_hasSparedOthers || leavesOthers;
    if (isTornAt(other)) {
        getJoined(getEndConnector(other))->getOrigin(&ends[other]);
    } else if (!isHeld && !m_hasMovedAcross && !vecAlmostEqual(follow, XYZ(), kJoinTolerance)) {
        ends[other] = ends[other] + follow;
        m_hasMovedAcross = true;
        if (!isLeft && !isJoining)
            getDocument()->postFailure(makeJoiningMessage(kPushed, {getId()}));
    }
    if (vecAlmostEqual(ends[0], ends[1], kJoinTolerance)) {
        disconnectEnd(end);
        return;
    }
    if (isHeld && !m_turnedFrom)
        m_turnedFrom = direction;
    takeEnds(ends[0], ends[1]);
}

void MEPCurve::disconnectEnd(int end) {
    const ElementId joined = getJoined(getEndConnector(end))->ownerId();
    getEndConnector(end)->removeAllRefs(ConnectorType::MaskPhysical);
    getDocument()->postFailure(makeJoiningMessage(kDisconnected, {getId(), joined}));
}

// Its other end may have followed in the meantime.
void MEPCurve::warnIfTurned() {
    const std::optional<XYZ> before = std::exchange(m_turnedFrom, std::nullopt);
    if (before && vecsAreParallel(*before, getDirection()) != 1)
        getDocument()->postFailure(makeJoiningMessage(kTurned, {getId()}));
}

bool MEPCurve::isLeftAskew() const { return m_hasSparedOthers && isAskew(*this); }

void MEPCurve::warnIfAskew() {
    if (isLeftAskew())
        getDocument()->postFailure(makeJoiningMessage(kAskew, {getId()}));
    m_hasSparedOthers = false;
}

// At the end of the transaction, because a later call may straighten them.
static void warnAboutAskewCurves(ADocument* doc) {
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (auto* curve = doc->getElementAs<MEPCurve>(id))
            curve->warnIfAskew();
}
static const RegisterSettledCheck kWarnIfAskew(warnAboutAskewCurves, RegisterSettledCheck::Changes::Nothing,
                                               RegisterSettledCheck::Turn::Last);
