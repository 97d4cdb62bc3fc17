#include "Ductory/MEPCurve.h"

#include "Ductory/ConnectorSteps.h"
#include "Ductory/ConnectorUpkeepSteps.h"
#include "Ductory/CurveIds.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace {

constexpr double kJoinTolerance = 0.001;  // joined connectors that are closer lie together
constexpr int kFirstSeat = 2;             // the ends have the indices 0 and 1

// ---- Its connectors --------------------------------------------------------------------------------------------

// Of no connector, as a curve of a damaged file may have at an end, nothing.
const Connector* getJoined(const Connector* connector) {
    if (!connector)
        return nullptr;
    for (const ConnectorId& ref : connector->getAllRefs())
        if (ref.m_type & ConnectorType::MaskPhysical)
            if (const Element* element = connector->getDocument()->getElement(ref.m_elementId))
                if (const ConnectorManager* manager = element->getConnectorManager())
                    return manager->getConnectorFromConnectorId(ref);
    return nullptr;
}

// A sloping curve that is moved level becomes steeper or less steep, and lifts nothing.
XYZ getWayAcross(const XYZ& direction, const XYZ& way) {
    XYZ along = std::abs(direction.z) > std::numbers::sqrt2 / 2 ? XYZ(0, 0, 1) : XYZ(direction.x, direction.y, 0);
    return vecUnit(&along) == Err_Success ? way - vecDot(way, along) * along : way;
}

bool isUpright(const MEPCurve& curve) { return vecsAreParallel(curve.getDirection(), {0.0, 0.0, 1.0}); }

// Whether a riser lies askew at what stands by itself.
bool isMetAskew(const MEPCurve& curve, const Connector& tank) {
    constexpr double kAlmostStraight = 0.98, kLeastSlope = 0.2;
    Trf facing;
    return standsByItself(*tank.ownerPtr()) && tank.getCoordinateSystem(&facing) == Err_Success &&
           std::abs(curve.getDirection().z) > kLeastSlope &&
           std::abs(vecDot(facing.getZ(), curve.getDirection())) < kAlmostStraight;
}

// Whether the curve would take anything else that stands by itself along on such a way. What runs in that direction
// becomes longer instead, as a riser does. To move a pipe is to move the outlets at its ends, too.
bool leadsToOthers(const Element& first, const Element& puller, const XYZ& way, bool sparesOutlets) {
    if (standsByItself(first))
        return true;
    kvo::Set<ElementId> known{first.getId(), puller.getId()};
    std::vector<const Element*> run{&first};
    for (size_t i = 0; i < run.size(); ++i)
        for (const Connector* connector : run[i]->getConnectorManager()->getConnectors(ConnectorType::MaskPhysical))
            for (const ConnectorId& ref : connector->getAllRefs()) {
                const Element* next = ref.m_type & ConnectorType::MaskPhysical
                                          ? first.getDocument()->getElement(ref.m_elementId)
                                          : nullptr;
                if (!next || !next->getConnectorManager() || !known.insert(next->getId()).second)
                    continue;
                if (standsByItself(*next) || (sparesOutlets && endsRun(*next)) || isHeldAgainst(*next, first))
                    return true;
                if (const auto* pipe = asKindOf<MEPCurve>(next); !pipe || !vecsAreParallel(pipe->getDirection(), way))
                    run.push_back(next);
            }
    return false;
}

bool leadsToOthers(const Element& first, const Element& puller, const XYZ& way) {
    return leadsToOthers(first, puller, way, endsRun(puller));
}

// Runs lie along two directions in plan: that of the next pipe which is not upright, and the one across it.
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
                known.insert(id).second && !standsByItself(*next))
                run.push_back(next);
    }
    return XYZ(1, 0, 0);
}

// Whether what is joined to the end would push away others when the curve becomes longer there.
bool isShutAt(const MEPCurve& curve, int end) {
    const Connector* joined = getJoined(curve.getEndConnector(end));
    const Element* next = joined ? joined->ownerPtr() : nullptr;
    const auto* pipe = asKindOf<MEPCurve>(next);
    // A pipe in the same line becomes longer or shorter, and moves nothing behind it.
    const bool isInLine = pipe && vecsAreParallel(pipe->getDirection(), curve.getDirection());
    return next && !isInLine && (isHeldAgainst(*next, curve) || leadsToOthers(*next, curve, curve.getDirection()));
}

// Whether the curve would push away what stands by itself to reach what sits on it.
bool isOutOfReach(const MEPCurve& curve, const Element& sitting, const XYZ& way) {
    const double beyond = vecDot(way, curve.getDirection());
    if (std::abs(beyond) >= kJoinTolerance && isShutAt(curve, beyond < 0 ? 0 : 1))
        return true;
    const XYZ across = way - beyond * curve.getDirection();
    return standsByItself(sitting) && vecLength(across) >= kJoinTolerance && leadsToOthers(curve, sitting, across);
}

// Whether the end of the pipe on which a branch sits has passed it, and would push away what the branch leads to.
bool isPassed(const MEPCurve& branch, const Connector& seat, const XYZ& place, const XYZ& foot) {
    const auto* pipe = seat.connectorType() == ConnectorType::Curve ? asKindOf<MEPCurve>(seat.ownerPtr()) : nullptr;
    bool isBeyond = false;
    return pipe && vecDist(pipe->getNearestPoint(place, &isBeyond), foot) < kJoinTolerance && isBeyond &&
           leadsToOthers(branch, *pipe, foot - place);
}

// At an end of the curve, or at the foot of what sits on it, with z along the curve.
class MEPCurveConnectorPosition : public ConnectorPositionModifier {
    A_CLASS(MEPCurveConnectorPosition)
protected:
    Owner<Trf> getCoordinateSystem_() const override {
        const auto* curve = asKindOf<MEPCurve>(getElement_());
        if (!curve)
            return nullptr;
        const int index = getConnector_()->connectorId().m_index;
        const XYZ z = index == 0 ? -curve->getDirection() : curve->getDirection();
        const XYZ x = getOrientedOrthoVecFrom(z);
        return Owner<Trf>(new Trf(x, vecCross(z, x), z, index < kFirstSeat ? curve->getEnd(index) : getFoot(*curve)));
    }

private:
    XYZ getFoot(const MEPCurve& curve) const {
        const Connector* sitting = getJoined(getConnector_());
        XYZ point;
        const bool isThere = sitting && sitting->connectorType() != ConnectorType::Curve && !sitting->getOrigin(&point);
        return isThere ? curve.getNearestPoint(point) : curve.getEnd(0);
    }
};
A_CLASS_DEF(MEPCurveConnectorPosition, ConnectorPositionModifier, A_CREATE)
A_FIELDS(MEPCurveConnectorPosition, 1)

// All connectors of a curve are as large as it is.
class MEPCurveConnectorData : public MEPConnectorDataModifier {
    A_CLASS(MEPCurveConnectorData)
public:
    ConnectorProfileType::Enum profileType() const override {
        return getCurve() ? getCurve()->getProfile() : ConnectorProfileType::Unknown;
    }
    Err getSize(double& first, double& second) const override {
        if (!getCurve())
            return Err_Failure;
        first = getCurve()->getSize(0);
        second = getCurve()->getSize(1);
        return Err_Success;
    }
    Err setSize(const double& first, const double& second) override {
        if (!getCurve())
            return Err_Failure;
        getCurve()->setSize(first, second);
        return Err_Success;
    }

protected:
    ConnectorDomainType::Enum getDomain_() const override {
        return getCurve() ? getCurve()->getDomain() : ConnectorDomainType::Undefined;
    }
    void onReferenceAdded_(const ConnectorId& other) override {
        const MEPCurve* curve = getCurve();
        if (curve && !curve->getDocument()->getElementAs<MEPCurve>(other.m_elementId))  // pipes have sizes of their own
            curve->offerSize(getConnector_()->connectorId().m_index);
    }
    Owner<ParameterValue> getParameterValue_(const ElementId& param) const override {
        const MEPCurve* curve = getCurve();
        if (!curve)
            return nullptr;
        const bool isRound = curve->getProfile() == ConnectorProfileType::Round;
        if (isRound && (param == CONNECTOR_RADIUS || param == CONNECTOR_DIAMETER))
            return makeLength((param == CONNECTOR_RADIUS ? 1 : 2) * curve->getSize(0));
        if (!isRound && (param == CONNECTOR_WIDTH || param == CONNECTOR_HEIGHT))
            return makeLength(curve->getSize(param == CONNECTOR_WIDTH ? 0 : 1));
        return nullptr;
    }

private:
    MEPCurve* getCurve() const { return asKindOf<MEPCurve>(getElement_()); }
    static Owner<ParameterValue> makeLength(double length) {
        return Owner<ParameterValue>(new DoubleParameterValue(length));
    }
};
A_CLASS_DEF(MEPCurveConnectorData, MEPConnectorDataModifier, A_CREATE)
A_FIELDS(MEPCurveConnectorData, 1)

Connector* addConnector(MEPCurve* curve, ConnectorManager* connectors, ConnectorType::Enum type, int index) {
    auto* connector = new Connector(curve, type);
    Owner<ConnectorModifier> modifiers[] = {Owner<ConnectorModifier>(new MEPCurveConnectorPosition),
                                            Owner<ConnectorModifier>(new MEPCurveConnectorData),
                                            Owner<ConnectorModifier>(new MEPConnectorCalculation)};
    for (Owner<ConnectorModifier>& modifier : modifiers)
        connector->addModifier_(modifier);
    connectors->addConnector(connector, index);
    return connector;
}

// ---- What the user is told of it

constexpr FailureDefinitionId kTurned{"D1E6A0B7-84C2-4F39-A51D-6B0F92C7E348"};
constexpr FailureDefinitionId kPushed{"187BEAF5-7597-4B89-8260-66D2A53941D9"};
constexpr FailureDefinitionId kLetGo{"62F8B3C5-0D97-4A1E-9E64-C3A57B18D02F"};
constexpr FailureDefinitionId kAskew{"8A4C17E2-3B6D-4F95-B0E8-51D7C92A6F34"};
const RegisterFailureDefinition kFailures[] = {
    defineFailure(kTurned, FailureSeverity::Warning, {"Failure_CurveTurned", 60752}),
    defineFailure(kPushed, FailureSeverity::Warning, {"Failure_CurvePushed", 60761}),
    defineFailure(kLetGo, FailureSeverity::Warning, {"Failure_CurveLetGo", 60753}),
    defineFailure(kAskew, FailureSeverity::Warning, {"Failure_CurveAskew", 60754})};

// ---- How it follows --------------------------------------------------------------------------------------------

class CurveKeepConnectedStep : public HylRsConnectorKeepConnectedStep {
public:
    using HylRsConnectorKeepConnectedStep::HylRsConnectorKeepConnectedStep;
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        if (parents)
            return HylRsConnectorKeepConnectedStep::executeOrGetParents(doc, parents);
        auto* curve = doc->getElementAs<MEPCurve>(getElementId());
        const Connector *from = fromConnector(doc), *own = connector(doc);
        XYZ place, target;
        if (!curve || !from || !own || !isExternalChange() || from->getOrigin(&target) != Err_Success ||
            own->getOrigin(&place) != Err_Success)
            return Err_Success;
        if (vecAlmostEqual(place, target, kJoinTolerance)) {
            noteMeeting(*own, *from);
            if (own->connectorType() == ConnectorType::Curve)
                curve->shrinkBack();
        } else if (!givesUp(*own, *from) && !letsOtherCome(*own, *from))
            follow(curve, *own, *from, place, target);
        return Err_Success;
    }
    void follow(MEPCurve* curve, const Connector& own, const Connector& from, const XYZ& place, const XYZ& target) {
        const int index = own.connectorId().m_index;
        const Element& other = *from.ownerPtr();
        const bool isJoint = canMeetHalfway(own, from);
        const XYZ meeting = isJoint ? curve->findMeeting(index, target, MEPCurve::Leads::Other) : target;
        if (isJoint && vecAlmostEqual(meeting, place, kJoinTolerance) && curve->asksOther(index)) {
            curve->markAtomTouched(AtomType::ConnectorPosition, index);
            return;
        }
        const XYZ way = target - place;
        // To reach what is connected to its side it would have to move as a whole.
        const bool isAlongCurve = own.connectorType() == ConnectorType::Curve;
        const bool isApart = isAlongCurve && isJoining() ? leadsToOthers(*curve, other, way)
                             : isAlongCurve              ? isOutOfReach(*curve, other, way)
                                                         : !isJoining() && isPassed(*curve, from, place, target);
        if (isApart)
            disconnect(own, from);
        else
            curve->pull(own, vecAlmostEqual(meeting, place, kJoinTolerance) ? target : meeting, isJoining());
    }
    // A component may have been pulled too, and be where it belongs only when its step has run.
    void getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* parents) const override {
        const ElementId from = fromConnectorId().m_elementId;
        parents->append(Atom(AtomType::SettledTypeAndTransform, from));
        for (const ElementId id : {from, getElementId()})  // and both where their levels take them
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

class MEPCurveRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
    Err preRegenUpdate(ADocument* doc) override {
        static_cast<MEPCurve*>(getElement())->onRegenerationBegins();
        return RegenHelper::preRegenUpdate(doc);
    }
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override {
        static_cast<MEPCurve*>(getElement())->onRegenerationEnds();
        RegenHelper::postRegenUpdate(doc, regenerated);
    }
};

class MEPCurveMoveHelper : public StoreyMoveHelper {
public:
    using StoreyMoveHelper::StoreyMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        if (atoms)
            atoms->append(Atom(AtomType::Curve, getElement()->getId()));
        else
            static_cast<MEPCurve*>(getElement())->transform(trf);
        return Err_Success;
    }
};

class CurveLevelTie : public LevelTie {
    A_CLASS(CurveLevelTie)
public:
    CurveLevelTie() : LevelTie(Finds::NextBelow) {}
    Err raise(Element* element, double way) const override {
        static_cast<MEPCurve*>(element)->riseWithLevel(way);
        return Err_Success;
    }
};
A_CLASS_DEF(CurveLevelTie, LevelTie, A_CREATE)
A_FIELDS(CurveLevelTie, 1)

const Upgrade kLevels("tieDuctsAndPipesToLevels", ReleaseVersion::Release11, "b1f0d3c8-5e72-4a96-8d41-7c2e90a6f35b",
                      [](MEPCurve& curve) {
                          curve.addCell(new CurveLevelTie);
                          curve.markAtomTouched(AtomType::Finish);
                      });

}  // namespace

A_CLASS_DEF(MEPCurve, Element, A_CREATE)
A_FIELDS(MEPCurve, 1, A_F(m_domain), A_F(m_ends), A_F(m_profile), A_F(m_size), A_F_OPT(m_oConnectors, 1, 0, 0),
         A_F(m_systemId), A_F(m_flows), A_F(m_stretch))

MEPCurve::MEPCurve(ADocument* doc, ConnectorDomainType::Enum domain, const XYZ& start, const XYZ& end)
    : Element(doc), m_domain(domain), m_ends{start, end}, m_oConnectors(new ConnectorManager(this)) {
    Owner<ConnectorManagerModifier> behavior(new MEPCurveConnectionBehaviorModifier);
    m_oConnectors->addModifier_(behavior);
    for (const int index : {0, 1})
        addConnector(this, m_oConnectors.get(), ConnectorType::End, index);
    addCell(new CurveLevelTie);
}

MEPCurve::~MEPCurve() = default;

const ConnectorManager* MEPCurve::getConnectorManager() const { return m_oConnectors.get(); }
ConnectorManager* MEPCurve::getConnectorManagerForWrite() { return m_oConnectors.get(); }
MoveHelper* MEPCurve::getMoveHelper() { return makeOnce<MEPCurveMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* MEPCurve::getMoveHelper() const { return const_cast<MEPCurve*>(this)->getMoveHelper(); }
RegenHelper* MEPCurve::getRegenHelper() { return makeOnce<MEPCurveRegenHelper>(m_oRegenHelper, this); }
const RegenHelper* MEPCurve::getRegenHelper() const { return const_cast<MEPCurve*>(this)->getRegenHelper(); }

Connector* MEPCurve::getEndConnector(int end) const {
    return m_oConnectors->getConnectorFromConnectorId({getId(), end, ConnectorType::End});
}

Connector* MEPCurve::getFreeSeat() {
    int next = kFirstSeat;
    for (Connector* seat : m_oConnectors->getConnectors(ConnectorType::Curve)) {
        if (seat->getAllRefs().empty())
            return seat;
        next = std::max(next, seat->connectorId().m_index + 1);
    }
    return addConnector(this, m_oConnectors.get(), ConnectorType::Curve, next);
}

// ---- Its line --------------------------------------------------------------------------------------------------

double MEPCurve::getLength() const { return vecDist(m_ends[0], m_ends[1]); }

XYZ MEPCurve::getDirection() const {
    XYZ direction = m_ends[1] - m_ends[0];
    return vecUnit(&direction) == Err_Success ? direction : XYZ(1, 0, 0);
}

void MEPCurve::setEnds(XYZ start, XYZ end) {
    const XYZ way = start - m_ends[0];
    if (!vecAlmostEqual(way, XYZ()) && vecAlmostEqual(way, end - m_ends[1])) {  // the whole of it is moved
        const EarlierCalls::Whole call(getDocument(), {getId()}, Trf::translation(way));
        takeEnds(start, end);
        return;
    }
    const EarlierCalls::Whole call(getDocument());
    takeEnds(start, end);
}

bool MEPCurve::takeEnds(const XYZ& start, const XYZ& end) {
    if (start == m_ends[0] && end == m_ends[1])
        return false;
    preTouch();
    for (const int each : {0, 1})
        if (!m_lastMeeting[each])
            m_lastMeeting[each] = m_ends[each];
    if (!almostEqual(vecDist(start, end), getLength()))
        for (const int each : {0, 1})
            if (!vecAlmostEqual(each ? end : start, m_ends[each]))
                m_stretch[each] = 0.0;  // this end has its place, and no longer shrinks back
    m_ends[0] = start;
    m_ends[1] = end;
    markAtomTouched(AtomType::Curve);
    return true;
}

XYZ MEPCurve::getNearestPoint(const XYZ& point, bool* isBeyond) const {
    const double along = vecDot(point - m_ends[0], getDirection()), length = getLength();
    if (isBeyond)
        *isBeyond = along < -kVecTolerance || along > length + kVecTolerance;
    return m_ends[0] + std::clamp(along, 0.0, length) * getDirection();
}

void MEPCurve::transform(const Trf& trf) { setEnds(trf.mapPoint(m_ends[0]), trf.mapPoint(m_ends[1])); }

// A riser that is joined to its end becomes longer.
bool MEPCurve::isHeldAt(int end) const {
    const Connector* joined = getJoined(getEndConnector(end));
    const auto* riser = joined ? asKindOf<MEPCurve>(joined->ownerPtr()) : nullptr;
    if (riser && isUpright(*riser) && !isUpright(*this))
        return false;
    const ElementId storey = joined ? getStoreyId(*joined->ownerPtr()) : ElementId();
    return storey.isValid() && storey != getStoreyId(*this);
}

void MEPCurve::riseWithLevel(double way) {
    XYZ ends[] = {m_ends[0], m_ends[1]};
    for (const int end : {0, 1})
        if (!isHeldAt(end))
            ends[end].z += way;
    setEnds(ends[0], ends[1]);
}

Err MEPCurve::move(const double* vector, Arr<Atom>* atoms) {
    return getMoveHelper()->transform(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

// ---- Following what it is joined to ----------------------------------------------------------------------------

void MEPCurve::pull(const Connector& own, const XYZ& to, bool isJoining) {
    const int index = own.connectorId().m_index;
    XYZ place;
    if (own.getOrigin(&place) != Err_Success)
        return;
    if (index < kFirstSeat) {
        pullEnd(index, to, isJoining);
        return;
    }
    if (m_hasMovedAcross) {
        markAtomTouched(AtomType::Curve);  // what sits on it comes back
        return;
    }
    // What sits on it has left its line: the curve comes along, and its nearer end reaches as far as it must.
    m_hasMovedAcross = true;
    const XYZ direction = getDirection();
    const double beyond = vecDot(to - place, direction);
    const XYZ across = (to - place) - beyond * direction;
    stretch({std::max(-beyond, 0.0), std::max(beyond, 0.0)}, across);
}

void MEPCurve::stretch(const double (&lengths)[2], const XYZ& across) {
    preTouch();
    double all[2];
    for (const int end : {0, 1})
        all[end] = getJoined(getEndConnector(end)) ? 0.0 : m_stretch[end] + lengths[end];
    setEnds(m_ends[0] + across - lengths[0] * getDirection(), m_ends[1] + across + lengths[1] * getDirection());
    std::ranges::copy(all, m_stretch);
}

void MEPCurve::shrinkBack() {
    double lengths[2] = {0.0, 0.0};
    for (const int end : {0, 1}) {
        if (m_stretch[end] < kJoinTolerance || getJoined(getEndConnector(end)))
            continue;  // what is connected there meanwhile is not pulled
        lengths[end] = -m_stretch[end];
        for (const Connector* seat : m_oConnectors->getConnectors(ConnectorType::Curve)) {
            XYZ foot;
            if (getJoined(seat) && seat->getOrigin(&foot) == Err_Success)
                lengths[end] = std::max(lengths[end], -vecDist(foot, m_ends[end]));
        }
    }
    const bool isShorter = std::min(lengths[0], lengths[1]) < -kJoinTolerance;
    if (isShorter && getLength() + lengths[0] + lengths[1] > kJoinTolerance)  // the other end may have come near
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
    m_hasAsked[end] = false;
}

void MEPCurve::onRegenerationEnds() {
    m_sparesOthers = false;
    for (const int end : {0, 1}) {
        m_lastMeeting[end].reset();
        m_hasAsked[end] = false;
    }
}

// Whether the piece at the end has gone elsewhere.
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
    const XYZ across = getWayAcross(direction, way);
    ends[end] = to;
    if (m_domain == ConnectorDomainType::Electrical) {
        setEnds(ends[0], ends[1]);
        return;
    }
    const bool isLeft = vecDot(ends[1] - ends[0], direction) > kJoinTolerance;
    const bool isHeld = !isLeft && getJoined(getEndConnector(other));
    XYZ follow = isLeft ? across : way;
    // Moving a tank doesn't mean the pump at the other end of the run, nor does connecting a pipe to something.
    // Each direction of the run is a question of its own.
    const Connector *puller = getJoined(getEndConnector(end)), *next = getJoined(getEndConnector(other));
    const auto* pulling = puller ? asKindOf<MEPCurve>(puller->ownerPtr()) : nullptr;
    if (isLeft && next && isMetAskew(*this, *next))
        follow.z = 0.0;  // it is not straight anyway, and lifts no tank
    const bool sparesAll =
        puller && (isJoining || endsRun(*puller->ownerPtr()) || (pulling && pulling->m_sparesOthers));
    const bool sparesOutlets = puller && (endsRun(*puller->ownerPtr()) || (pulling && pulling->m_sparesOthers));
    bool leavesOthers = false;
    if (puller && (sparesAll || (next && isHeldAgainst(*next->ownerPtr(), *this)))) {
        const XYZ up(0.0, 0.0, follow.z), inPlan = findDirectionInPlan(*this), ahead = vecDot(follow, inPlan) * inPlan;
        for (const XYZ& part : {up, ahead, follow - up - ahead}) {
            XYZ direction = part;
            if (vecLength(part) < kJoinTolerance || vecUnit(&direction) ||
                !leadsToOthers(*this, *puller->ownerPtr(), direction, sparesOutlets))
                continue;
            follow = follow - part;
            leavesOthers = true;
        }
    }
    m_sparesOthers = m_sparesOthers || leavesOthers;
    if (isTornAt(other)) {
        getJoined(getEndConnector(other))->getOrigin(&ends[other]);
    } else if (!isHeld && !m_hasMovedAcross && !vecAlmostEqual(follow, XYZ(), kJoinTolerance)) {
        ends[other] = ends[other] + follow;
        m_hasMovedAcross = true;
        if (!isLeft && !isJoining)
            getDocument()->postFailure(makeJoiningMessage(kPushed, {getId()}));
    }
    if (vecAlmostEqual(ends[0], ends[1], kJoinTolerance)) {
        letGo(end);
        return;
    }
    if (isHeld && !m_turnedFrom)
        m_turnedFrom = direction;
    setEnds(ends[0], ends[1]);
    if (Trf facing; leavesOthers && puller->getCoordinateSystem(&facing) == Err_Success &&
                    !vecsAreParallel(getDirection(), facing.getZ()))
        getDocument()->postFailure(makeJoiningMessage(kAskew, {getId()}));
}

void MEPCurve::letGo(int end) {
    const ElementId joined = getJoined(getEndConnector(end))->ownerId();
    getEndConnector(end)->removeAllRefs(ConnectorType::MaskPhysical);
    getDocument()->postFailure(makeJoiningMessage(kLetGo, {getId(), joined}));
}

// Its other end may have come after it meanwhile.
void MEPCurve::tellIfTurned() {
    const std::optional<XYZ> before = std::exchange(m_turnedFrom, std::nullopt);
    if (before && vecsAreParallel(*before, getDirection()) != 1)
        getDocument()->postFailure(makeJoiningMessage(kTurned, {getId()}));
}

// ---- Its size --------------------------------------------------------------------------------------------------

void MEPCurve::setProfile(ConnectorProfileType::Enum profile, double first, double second) {
    preTouch();
    m_profile = profile;
    setSize(first, second);
}

void MEPCurve::setSize(double first, double second) {
    if (almostEqual(first, m_size[0]) && almostEqual(second, m_size[1]))
        return;
    preTouch();
    m_size[0] = first;
    m_size[1] = second;
    markAtomTouched(AtomType::Finish);
    for (const int end : {0, 1})
        offerSize(end);
}

void MEPCurve::offerSize(int end) const {
    const Connector* joined =
        end < kFirstSeat && m_size[0] > 0.0 && getDocument() ? getJoined(getEndConnector(end)) : nullptr;
    if (!joined || joined->connectorType() == ConnectorType::SurfaceSlave ||
        joined->connectorType() == ConnectorType::Curve)  // a branch leaves its main pipe as it is
        return;
    if (auto* data = findConnectorModifier<MEPConnectorDataModifier>(const_cast<Connector*>(joined));
        data && data->profileType() == m_profile)
        data->setSize(m_size[0], m_size[1]);
}

// ---- What flows through it ---------------------------------------------------------------------------------------

const ConnectorFlow& MEPCurve::getFlow(int connector) const {
    static const ConnectorFlow kNone;
    const auto found = m_flows.find(connector);
    return found == m_flows.end() ? kNone : found->second;
}

const ConnectorFlow& MEPCurve::getLargestFlow() const {
    const ConnectorFlow* largest = &getFlow(0);
    for (const auto& [connector, flow] : m_flows)
        if (flow.flow + flow.fixtureUnits > largest->flow + largest->fixtureUnits)
            largest = &flow;
    return *largest;
}

void MEPCurve::setFlow(int connector, ElementId system, const ConnectorFlow& flow) {
    if (system == m_systemId && flow == getFlow(connector))
        return;
    preTouch();
    m_systemId = system;
    system.isValid() ? void(m_flows[connector] = flow) : m_flows.clear();
    for (const ElementId param : getFlowParams())
        markAtomTouched(AtomType::Param, param);
}

double MEPCurve::getActualFlow(const ConnectorFlow& flow) const {
    const auto* system = getDocument()->getElementAs<HylSystem>(m_systemId);
    return system && isOneOf(system->getClassification(),
                             {SystemClassification::DomesticWaterChw, SystemClassification::DomesticWaterDhw})
               ? DLLAccess_Ductory::getInstance().computePipeActualFlow(getDocument(), m_systemId, flow.flow,
                                                                        flow.fixtureUnits)
               : flow.flow;
}

void MEPCurve::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (referenced && m_systemId.isValid())
        referenced->insert(m_systemId);
}

void MEPCurve::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                 ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    if (m_systemId.isValid() && isDeleted(m_systemId))
        setFlow(0, ElementId(), {});
}

// ---- What schedules tell of it ---------------------------------------------------------------------------------

ElementId MEPCurve::getCategoryId() const {
    switch (m_domain) {
        case ConnectorDomainType::Hvac:
            return OST_Ducts;
        case ConnectorDomainType::Piping:
            return OST_Pipes;
        case ConnectorDomainType::CableTrayConduit:
            return OST_CableTrays;
        case ConnectorDomainType::Electrical:
            return OST_Wires;
        default:
            return Element::getCategoryId();
    }
}

Arr<ElementId> MEPCurve::getFlowParams() const {
    switch (m_domain) {
        case ConnectorDomainType::Hvac:
            return {HYL_DUCT_FLOW_PARAM};
        case ConnectorDomainType::Piping:
            return {HYL_PIPE_FLOW_PARAM, HYL_PIPE_FIXTURE_UNITS_PARAM};
        default:
            return {};
    }
}

Err MEPCurve::listParams(Arr<ElementId>* ids) const {
    Element::listParams(ids);
    ids->append(INSTANCE_LENGTH_PARAM);
    ids->append(getFlowParams());
    if (m_profile == ConnectorProfileType::Round)
        ids->append(CONNECTOR_DIAMETER);
    else
        for (const ElementId size : {CONNECTOR_WIDTH, CONNECTOR_HEIGHT})
            ids->append(size);
    return Err_Success;
}

Owner<ParameterValue> MEPCurve::getParameterValueImpl(ElementId paramId) const {
    if (paramId == INSTANCE_LENGTH_PARAM)
        return ParameterValue::create(ParamStorage(getLength()));
    if (getFlowParams().contains(paramId))
        return ParameterValue::create(ParamStorage(
            paramId == HYL_PIPE_FIXTURE_UNITS_PARAM ? getLargestFlow().fixtureUnits : getActualFlow(getLargestFlow())));
    if (isOneOf(paramId, {CONNECTOR_DIAMETER, CONNECTOR_WIDTH, CONNECTOR_HEIGHT}))
        if (Owner<ParameterValue> size = getEndConnector(0) ? getEndConnector(0)->getParameterValue(paramId) : nullptr)
            return size;
    return Element::getParameterValueImpl(paramId);
}

Err MEPCurve::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    if (getFlowParams().contains(paramId)) {
        atoms->append(Atom(AtomType::Param, getId(), paramId));
        return Err_Success;
    }
    if (!isOneOf(paramId, {INSTANCE_LENGTH_PARAM, CONNECTOR_DIAMETER, CONNECTOR_WIDTH, CONNECTOR_HEIGHT}))
        return Element::getParameterValueAtoms_(paramId, atoms);
    atoms->append(Atom(AtomType::Finish, getId()));
    return Err_Success;
}

// ---- Regeneration ----------------------------------------------------------------------------------------------

void MEPCurve::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::Curve, getId()));
    Element::getAllAtoms(atoms);
}

Err MEPCurve::finishOrGetParents(Arr<Atom>* parents) {
    if (!parents) {
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(Owner<GNode>(new GLine(m_ends[0], m_ends[1])));
        addGRep(std::move(graphics));
        tellIfTurned();
    }
    return Element::finishOrGetParents(parents);
}

// A section along a pipe shows it.
static bool liesInSection(const MEPCurve& curve, const DBView* view) {
    if (!asKindOf<DBViewSection>(view))
        return false;
    XYZ origin, right, up, normal;
    view->getProjectionPlane(&origin, &right, &up, &normal);
    const auto isIn = [&](int end) { return std::abs(vecDot(curve.getEnd(end) - origin, normal)) < kVecTolerance; };
    return isIn(0) && isIn(1);
}

// A section along a pipe and plans of services show it whole.
static Owner<GRep> makeGraphicsInView(const MEPCurve& curve, const DBView* view, bool* visible) {
    const auto* plan = asKindOf<DBViewPlan>(view);
    *visible = liesInSection(curve, view) ||
               (plan && plan->getViewCondition(&curve) == PlanViewCondition::BelowOrAbove && plan->isOfServices());
    return *visible ? nullptr : makeGraphicsCutByView(&curve, view, visible);
}

// To the symbols of the fittings at its ends, which may be as large on paper in every view.
GRep* MEPCurve::generateGRep(const DBView* view, bool* visible) {
    Owner<GRep> cut = makeGraphicsInView(*this, view, visible);
    if (cut || !*visible || !view)
        return cut.release();
    XYZ ends[] = {m_ends[0], m_ends[1]};
    bool isAsItIs = true;
    for (const int end : {0, 1})
        if (const Connector* joined = getJoined(getEndConnector(end)))
            isAsItIs &= !joined->ownerPtr()->getConnectorManager()->getDrawnPlace(*view, *joined, &ends[end]);
    if (isAsItIs)
        return nullptr;
    *visible = vecDot(ends[1] - ends[0], getDirection()) > kJoinTolerance;  // else the symbols cover it
    if (!*visible)
        return nullptr;
    Owner<GRep> graphics(createBaseGRep());
    graphics->attachSubNode(Owner<GNode>(new GLine(ends[0], ends[1])));
    return graphics.release();
}
