
/*
 * Implements the position, movement, regeneration and graphics of a curve that is defined by its
 * two end points. setEnds, transform and riseWithLevel all lead to takeEnds, which notes the
 * former ends, stores the new ones and marks the Curve atom as touched. The helper classes pass
 * calls on to the curve: the move helper applies a transformation, the regeneration helper
 * announces the beginning and end, and the level tie raises the curve with its storey. For views,
 * the line is cut, or shortened to the symbols of connected elements.
 */
#include "Ductory/MEPCurve.h"

#include "Ductory/MEPCurveParts.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Transactions/PendingState.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// The curve is notified before the base class acts. At the beginning this resets m_hasMovedAcross,
// so that the curve can be moved sideways once again in the new regeneration.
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
        // With a list, this only reports the atom that a move would change; without one, it moves
        // the curve.
        if (atoms)
            atoms->append(Atom(AtomType::Curve, getElement()->getId()));
        else
            static_cast<MEPCurve*>(getElement())->transform(trf);
        return Err_Success;
    }
};

// Lets a curve follow its level. The cast in raise() requires that this cell is only added to an
// MEPCurve.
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
                          // Adds the cell that the constructor gives to new curves, so that
                          // existing ones follow their level, too.
                          curve.addCell(new CurveLevelTie);
                          curve.markAtomTouched(AtomType::Finish);
                      });

}  // namespace

A_CLASS_DEF(MEPCurve, Element, A_CREATE)
A_FIELDS(MEPCurve, 1, A_F(m_domain), A_F(m_ends), A_F(m_profile), A_F(m_size), A_F_OPT(m_oConnectors, 1, 0, 0),
         A_F(m_systemId), A_F(m_flows), A_F(m_stretch))
const RegisterPendingState MEPCurve::s_lastMeeting(&MEPCurve::m_lastMeeting);
const RegisterPendingState MEPCurve::s_hasSparedOthers(&MEPCurve::m_hasSparedOthers);

MEPCurve::MEPCurve(ADocument* doc, ConnectorDomainType::Enum domain, const XYZ& start, const XYZ& end)
    : Element(doc), m_domain(domain), m_ends{start, end}, m_oConnectors(new ConnectorManager(this)) {
    // The behavior is attached first, so that it is in place when the end connectors are added.
    // Their indices 0 and 1 are also those of m_ends.
    Owner<ConnectorManagerModifier> behavior = makeCurveConnectionBehavior();
    m_oConnectors->addModifier_(behavior);
    for (const int index : {0, 1})
        addConnector(this, m_oConnectors.get(), ConnectorType::End, index);
    addCell(new CurveLevelTie);
}

MEPCurve::~MEPCurve() = default;

const ConnectorManager* MEPCurve::getConnectorManager() const { return m_oConnectors.get(); }
ConnectorManager* MEPCurve::getConnectorManagerForWrite() { return m_oConnectors.get(); }
MoveHelper* MEPCurve::getMoveHelper() { return makeOnce<MEPCurveMoveHelper>(m_oMoveHelper, this); }
// The helper is created on first use and kept in a member, which is why the const version has to
// cast.
const MoveHelper* MEPCurve::getMoveHelper() const { return const_cast<MEPCurve*>(this)->getMoveHelper(); }
RegenHelper* MEPCurve::getRegenHelper() { return makeOnce<MEPCurveRegenHelper>(m_oRegenHelper, this); }
const RegenHelper* MEPCurve::getRegenHelper() const { return const_cast<MEPCurve*>(this)->getRegenHelper(); }

bool isUpright(const MEPCurve& curve) { return vecsAreParallel(curve.getDirection(), {0.0, 0.0, 1.0}); }

// ---- Position and length ---------------------------------------------------------------------------------------

double MEPCurve::getLength() const { return vecDist(m_ends[0], m_ends[1]); }

XYZ MEPCurve::getDirection() const {
    XYZ direction = m_ends[1] - m_ends[0];
    // If the ends coincide there is no direction, and the X axis is returned instead. Such a curve
    // doesn't count as upright, and getNearestPoint yields its start, as the length is 0.
    return vecUnit(&direction) == Err_Success ? direction : XYZ(1, 0, 0);
}

void MEPCurve::setEnds(XYZ start, XYZ end) {
    const XYZ way = start - m_ends[0];
    // Moving both ends by (0,5,0) is a move as a whole. Moving only the end by (2,0,0) isn't, as
    // `way` is zero then. `call` exists until the function returns, so takeEnds runs within its
    // lifetime.
    const bool isMoved = !vecAlmostEqual(way, XYZ()) && vecAlmostEqual(way, end - m_ends[1]);  // as a whole
    const auto call = isMoved ? EarlierCalls::Whole::forMove(getDocument(), {getId()}, Trf::translation(way))
                              : EarlierCalls::Whole(getDocument());
    // Ends that stay in place within the tolerance are no change that could be refused, so
    // refuseOwnOutline isn't asked.
    const bool isThere = vecAlmostEqual(start, m_ends[0]) && vecAlmostEqual(end, m_ends[1]);
    if (isThere || !refuseOwnOutline(*this))
        takeEnds(start, end);
}

void MEPCurve::takeEnds(const XYZ& start, const XYZ& end) {
    // Without a change nothing is touched.
    if (start == m_ends[0] && end == m_ends[1])
        return;
    preTouch();
    // Only the first former position is kept: if an end goes from x = 0 to 5 and then to 8, 0
    // remains noted. Both ends are noted even if only one moves.
    for (const int each : {0, 1})
        if (!m_lastMeeting[each])
            m_lastMeeting[each] = m_ends[each];
    // Has to run before the new ends are stored, as it compares with the old ones. A curve that is
    // moved without changing its length keeps its extensions. If only end 1 is pulled from x = 10
    // to 12, m_stretch[1] is cleared and m_stretch[0] stays.
    if (!almostEqual(vecDist(start, end), getLength()))
        for (const int each : {0, 1})
            if (!vecAlmostEqual(each ? end : start, m_ends[each]))
                m_stretch[each] = 0.0;  // this end was positioned deliberately, and must not shrink back
    m_ends[0] = start;
    m_ends[1] = end;
    markAtomTouched(AtomType::Curve);
}

XYZ MEPCurve::getNearestPoint(const XYZ& point, bool* isBeyond) const {
    // The signed distance from the start along the curve. Up to kVecTolerance outside of the ends,
    // the point is still clamped but not reported as beyond.
    const double along = vecDot(point - m_ends[0], getDirection()), length = getLength();
    if (isBeyond)
        *isBeyond = along < -kVecTolerance || along > length + kVecTolerance;
    return m_ends[0] + std::clamp(along, 0.0, length) * getDirection();
}

// Uses takeEnds rather than setEnds, so a transformation isn't subject to refuseOwnOutline.
void MEPCurve::transform(const Trf& trf) { takeEnds(trf.mapPoint(m_ends[0]), trf.mapPoint(m_ends[1])); }

// A riser connected to the end is lengthened. If two of them meet and both storeys rise, the upper one leads.
bool MEPCurve::isHeldAt(int end) const {
    const Connector* joined = getJoined(getEndConnector(end));
    const auto* riser = joined ? asKindOf<MEPCurve>(joined->ownerPtr()) : nullptr;
    // True if this curve goes up from the joint and the riser below it has yet to rise. The lower
    // riser is then lengthened instead of holding this end.
    const bool leads = m_ends[end].z < m_ends[1 - end].z && std::abs(LevelTie::getRiseToCome(riser)) > kVecTolerance;
    if (riser && isUpright(*riser) && (leads || !isUpright(*this)))
        return false;
    // A free end isn't held, nor is one at an element of the same storey, which rises as well.
    // Only an element of another valid storey holds it.
    const ElementId storey = joined ? getStoreyId(*joined->ownerPtr()) : ElementId();
    return storey.isValid() && storey != getStoreyId(*this);
}

// The storey of the element that holds the end may rise, too, before or after that of the curve.
double MEPCurve::getHeightOfJoined(int end) const {
    // Call this only if isHeldAt is true, which ensures that something is joined. If the joined
    // origin is at 3.0 and 0.5 is still to come, the result is 3.5; once that element has risen,
    // the same 3.5 comes from its origin alone.
    const Connector* joined = getJoined(getEndConnector(end));
    XYZ place = m_ends[end];
    joined->getOrigin(&place);
    return place.z + LevelTie::getRiseToCome(joined->ownerPtr());
}

void MEPCurve::riseWithLevel(double way) {
    XYZ ends[] = {m_ends[0], m_ends[1]};
    // Both heights are found before takeEnds, so isHeldAt sees the old position for each end. A
    // level curve at 3.0 that rises by 0.5 with end 1 held at 3.0 becomes inclined, from 3.5 to
    // 3.0.
    for (const int end : {0, 1})
        ends[end].z = isHeldAt(end) ? getHeightOfJoined(end) : ends[end].z + way;
    takeEnds(ends[0], ends[1]);
}

Err MEPCurve::move(const double* vector, Arr<Atom>* atoms) {
    // Without a vector, the identity is used, which leaves the ends as they are.
    return getMoveHelper()->transform(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

// ---- Regeneration ----------------------------------------------------------------------------------------------

void MEPCurve::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::Curve, getId()));
    Element::getAllAtoms(atoms);
}

Err MEPCurve::finishOrGetParents(Arr<Atom>* parents) {
    // A null list means that the curve is to be finished, so its graphics are made only then.
    // Otherwise only parents are collected.
    if (!parents) {
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(Owner<GNode>(new GLine(m_ends[0], m_ends[1])));
        addGRep(std::move(graphics));
        warnIfTurned();
    }
    return Element::finishOrGetParents(parents);
}

// Whether the curve is in the plane of a section, which then displays it.
static bool liesInSection(const MEPCurve& curve, const DBView* view) {
    if (!asKindOf<DBViewSection>(view))
        return false;
    XYZ origin, right, up, normal;
    view->getProjectionPlane(&origin, &right, &up, &normal);
    // Measures the distance from the plane along its normal. Checking the ends is enough, as the
    // curve is straight between them.
    const auto isIn = [&](int end) { return std::abs(vecDot(curve.getEnd(end) - origin, normal)) < kVecTolerance; };
    return isIn(0) && isIn(1);
}

// Sections along a pipe, and plans for building services, display the whole pipe.
static Owner<GRep> makeGraphicsInView(const MEPCurve& curve, const DBView* view, bool* visible) {
    const auto* plan = asKindOf<DBViewPlan>(view);
    *visible = liesInSection(curve, view) ||
               (plan && plan->getViewCondition(&curve) == PlanViewCondition::BelowOrAbove && plan->isOfServices());
    // Null with `visible` set means that the curve is displayed uncut, and generateGRep relies on
    // this.
    return *visible ? nullptr : makeGraphicsCutByView(&curve, view, visible);
}

// Ends at the symbols of the connected fittings, which may have a fixed size on paper.
GRep* MEPCurve::generateGRep(const DBView* view, bool* visible) {
    // Null leaves the curve's regular line in use if `visible` is set. Graphics that are returned
    // belong to the caller.
    Owner<GRep> cut = makeGraphicsInView(*this, view, visible);
    if (cut || !*visible || !view)
        return cut.release();
    XYZ ends[] = {m_ends[0], m_ends[1]};
    bool isAsItIs = true;
    // getDrawnPlace may replace ends[end], so it has to run for both ends; `&=` ensures this, as
    // it doesn't stop at the first false.
    for (const int end : {0, 1})
        if (const Connector* joined = getJoined(getEndConnector(end)))
            isAsItIs &= !joined->ownerPtr()->getConnectorManager()->getDrawnPlace(*view, *joined, &ends[end]);
    if (isAsItIs)
        return nullptr;
    *visible = vecDot(ends[1] - ends[0], getDirection()) > kJoinTolerance;  // otherwise the symbols cover it
    // Measured along the direction, ends drawn at 3 and 7 leave a line of 4, but 6 and 4 give -2,
    // and the curve is hidden.
    if (!*visible)
        return nullptr;
    Owner<GRep> graphics(createBaseGRep());
    graphics->attachSubNode(Owner<GNode>(new GLine(ends[0], ends[1])));
    return graphics.release();
}
