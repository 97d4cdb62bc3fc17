// Computes the set-back of an end from everything it meets. A face chosen by the user takes precedence; otherwise the
// largest set-back counts. The leading member at a joint is extended instead.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "FramingEnds/EndSetback.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "FramingEnds/EndReferences.h"
#include "FramingEnds/SetbackInfo.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinRecords.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/FindPickInGRep.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>

namespace {
// Stands for "nothing found". It is far below real set-backs, so the first one found replaces it
// in a maximum, and it must be turned into 0 before it leaves this code.
constexpr double kNone = -1e30;
constexpr double kRest = 1e-5;    // members that overlap by less only touch
constexpr double kSteep = 0.707;  // z of a unit normal: faces with more are closer to horizontal than to vertical

bool isFramingWith(const FamilyInstance& inst, StructuralType::Enum type) { return inst.getStructType() == type; }
bool isBeamOrLeaningColumn(const FamilyInstance& inst) {
    return inst.isCurveDrivenColumn() || isFramingWith(inst, StructuralType::Beam);
}

// The small allowance makes a box that only touches the face count as outside: a corner at
// -0.000004 passes, one at -0.001 doesn't.
bool liesOutside(const StructMemberBox& box, const Plane& face) {
    return std::all_of(std::begin(box.corners), std::end(box.corners),
                       [&](const XYZ& corner) { return face.signedDistance(corner) > -kRest; });
}
}  // namespace

// Looks for a nearly horizontal face of either box that has the whole other box on its outer side.
// With a beam whose top is at z = 10 and another from 10 to 12, the top face parts them. If a box
// can't be determined, or the member is a strut on the other, the answer is false and the two
// count as meeting.
bool passesAboveOrBelow(const FamilyInstance& member, int end, const FamilyInstance& other) {
    StructMemberBox own, theirs;
    if (isStrutOn(&member, end, &other) || getStructMemberBox(&member, &own, false) ||
        getStructMemberBox(&other, &theirs, false))
        return false;
    const XYZ along = own.edges[0].getDirection();
    const auto partsThem = [&](const Plane& face, const StructMemberBox& beyond) {
        const XYZ normal = face.getNorm();
        // Faces square to the member's own direction are left out. Otherwise the end face of an
        // upright post, with normal (0, 0, 1) along its axis (0, 0, 1), would make whatever stands
        // beyond that end count as above it.
        return std::fabs(normal.z) > kSteep && !vecsAreParallel(normal, along) && liesOutside(beyond, face);
    };
    return std::any_of(std::begin(own.faces), std::end(own.faces),
                       [&](const Plane& face) { return partsThem(face, theirs); }) ||
           std::any_of(std::begin(theirs.faces), std::end(theirs.faces),
                       [&](const Plane& face) { return partsThem(face, own); });
}

// Whether the member ends at the side of a post. Other members that end at the same post don't cut it back.
static bool isHeldByPost(const FamilyInstance& member, int end) {
    // An end has up to two carriers, and one post among them is enough. A post that the member
    // passes above or below doesn't hold it.
    const std::array<ElementId, 2> carriers = member.getCarriers(end);
    return std::any_of(carriers.begin(), carriers.end(), [&](ElementId id) {
        const auto* post = member.getDocument()->getElementAs<FamilyInstance>(id);
        return post && isFramingWith(*post, StructuralType::Column) && !passesAboveOrBelow(member, end, *post);
    });
}

// ---- Faces and lines chosen by the user ----------------------------------------------------------------------------

namespace {

// The plane that cuts off the end; false if the reference is no longer valid.
bool getReferencePlane(const FamilyInstance& inst, const Pick& pick, const GeomRef& ref, Plane* plane) {
    Trf place;
    const GNode* node = getGNodeFromPick(inst.getDocument(), pick, ref, ElementId(), &place);
    if (const auto* line = asKindOf<const GLine>(node)) {
        XYZ up;
        // The plane contains the line and the member's up direction. A line along (0, 1, 0) with
        // up (0, 0, 1) gives the normal (1, 0, 0). Both calls return true on failure, the reverse
        // of this function.
        if (GeomPosUtil::getInsertionCurveZDir(&inst, up, false) ||
            plane->setArbitraryPlane(vecCross(line->getDirection(), up), line->getEnd(0)))
            return false;
    } else {
        const auto* face = asKindOf<const Face>(node);
        const auto* surface = face ? asKindOf<const Plane>(face->getSurface()) : nullptr;
        if (!surface)
            return false;
        *plane = *surface;
    }
    // Up to here the plane is in the coordinates of the picked node. `place` moves it for both
    // kinds of reference, and a failed transform makes the reference invalid.
    return !plane->transform(place);
}

// The distance from the end to the furthest point where the plane cuts the member's long edges.
bool measureToPlane(const FamilyInstance& inst, int end, const Plane& plane, double* setback) {
    StructMemberBox box;
    if (getStructMemberBox(&inst, &box, false))
        return false;
    *setback = kNone;
    // The distance is counted from the chosen end. On an edge of length 10 cut at 9.25, it is 9.25
    // for end 0 and 0.75 for end 1. A cut at 10.5 would give -0.5 for end 1, an extension.
    for (int edge = 0; edge < 4; ++edge) {
        double param = 0.0;
        if (intersectPlaneWithLine(plane, box.edges[edge], false, false, nullptr, &param) == IntersectionResult::Points)
            *setback = std::max(*setback, end == 0 ? param : box.edges[edge].approxLength() - param);
    }
    // If the plane crosses none of the four edges, there is nothing to measure and the reference
    // can't be used.
    return *setback > kNone;
}

// Returns true only if `setback` holds a usable distance. On false the caller searches all
// elements at the end instead.
bool computeSetbackAtEndReference(const FamilyInstance& inst, const FamInstCurveDriver& driver, int end,
                                  double* setback) {
    const Pick& pick = *driver.getEndRef(end);
    const ElementId id = pick.isNull() ? ElementId() : pick.getElemId();
    // A reference to an element that is no longer joined at this end is passed over without a
    // message.
    if (!id.isValid() || (!driver.isAttachedAtEndToOther(end, id) && !driver.isCarriedBy(id, end)))
        return false;
    const Element* element = inst.getDocument()->getElement(id);
    GeomRef ref;
    if (!element || !element->convertPickToGeomRef(pick, &ref))
        return false;
    Plane plane;
    if (driver.getGeomCurve() && getReferencePlane(inst, pick, ref, &plane) &&
        measureToPlane(inst, end, plane, setback))
        return true;
    // The element is still joined and its reference was resolved, but no cut came of it, so the
    // user is told.
    postEndReferenceError(&inst, id, end, false);
    return false;
}

}  // namespace

// ---- All elements at the end ---------------------------------------------------------------------------------------

namespace {

// Collects the largest set-back over the elements passed to visit, which visitStructRefs and
// visitJoint choose. It keeps references to the member and its driver, so it must not outlive
// them. The solid and stick maxima are kept apart and may come from different elements.
class FurthestSetback {
public:
    FurthestSetback(const FamilyInstance& inst, const FamInstCurveDriver& driver, int end)
        : m_inst(inst), m_driver(driver), m_end(end) {}

    // Members have the same length in every phase: they are also set back at a column that isn't built yet, or that has
    // been demolished.
    void visit(ElementId other) {
        if (isAboveOrBelowMember(other) || !mayRelyOn(&m_inst, m_inst.getDocument()->getElement(other)))
            return;
        EndSetback result;
        // Only Err_NotFound leads to the other overload, whose result then replaces both values.
        // After any other outcome the values already in `result` are compared.
        if (m_driver.computeSetback(&m_inst, m_end, other, &result.solid, &result.stick) == Err_NotFound)
            result = m_driver.computeSetback(&m_inst, m_end, other);
        // An element must exceed the best by more than the tolerance, so the first one visited
        // wins a tie. If a carrier and a joined beam both give 0.5, the carrier's id is kept,
        // because carriers are visited first.
        if (result.solid > m_best.solid + kVecTolerance) {
            m_best.solid = result.solid;
            m_id = other;
        }
        if (result.stick > m_best.stick + kVecTolerance)
            m_best.stick = result.stick;
    }

    void visitStructRefs() {
        for (const ElementId id : m_driver.getCarriers(m_end)) {
            // Unused carrier slots hold invalid ids.
            if (!id.isValid() || isOfOtherTruss(id))
                continue;
            visit(id);
            visitJointOf(id);
        }
    }

    void visitJoint() {
        Arr<EndInfo> joint;
        FamInstUtil::getLogicalEndJoins(&m_inst, m_end, &joint, true);
        const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
        // The logical joint is kept if at least one instance in it uses logical joins. Otherwise
        // its entries are discarded and the joint at the control point is used.
        const bool isLogical = std::any_of(joint.begin(), joint.end(), [&](const EndInfo& info) {
            const auto* other = getInstance(info.getElementId());
            return other && structure.usesLogicalJoins(other);
        });
        if (!isLogical) {
            joint.clear();
            m_driver.getElemsAtControlJoin(m_end, &joint);
        }
        const bool isAtPost = isFramingWith(m_inst, StructuralType::Beam) && isHeldByPost(m_inst, m_end);
        for (const EndInfo& info : joint) {
            const Element* element = m_inst.getDocument()->getElement(info.getElementId());
            const auto* wall = asKindOf<const VWall>(element);
            const auto* other = asKindOf<const FamilyInstance>(element);
            // A wall counts only if it is structural; anything else only if it is a family
            // instance other than the member itself.
            if (wall ? !wall->isStructural_(false) : !other || other == &m_inst)
                continue;
            // This ends the whole search of the joint instead of skipping one element. Elements
            // visited before it still count.
            if (m_driver.isCurvedBeam(&m_inst) && StructJoinCleanup::areMergedWhereTheyMeet(&m_inst, element))
                return;
            // At a post other members are skipped, but structural walls are still visited.
            if (other && (isAtPost || isAdjustedToFreeCurve(*other)))
                continue;
            // If there is no wall, the tests above have made sure that `other` isn't null.
            if (wall || !continuesStraight(*other, info.getEnd()))
                visit(info.getElementId());
        }
    }

    const EndSetback& getBest() const { return m_best; }
    ElementId getId() const { return m_id; }

private:
    const FamilyInstance* getInstance(ElementId id) const {
        return m_inst.getDocument()->getElementAs<FamilyInstance>(id);
    }
    // Elements above or below stay joined but don't cut the member.
    bool isAboveOrBelowMember(ElementId id) const {
        const auto* wall = m_inst.getDocument()->getElementAs<VWall>(id);
        const FamilyInstance* other = getInstance(id);
        // Walls are compared by vertical range and instances by their boxes. An element that is
        // neither is never taken to be above or below.
        return wall ? !doVerticalRangesOverlap(&m_inst, wall) : other && passesAboveOrBelow(m_inst, m_end, *other);
    }
    bool isOfOtherTruss(ElementId id) const {
        // For a member outside a truss `other` stays null and nothing is excluded. Columns count
        // for truss members too, although they may not belong to the same truss.
        const FamilyInstance* other = m_inst.isTrussMember() ? getInstance(id) : nullptr;
        return other && other->getStructType() != StructuralType::Column &&
               (!other->isTrussMember() || other->getHostId() != m_inst.getHostId());
    }
    // If a brace ends where a beam ends, the members joined to that end of the beam count too.
    void visitJointOf(ElementId id) {
        const FamilyInstance* other = getInstance(id);
        if (!isFramingWith(m_inst, StructuralType::Brace) || !other || !isBeamOrLeaningColumn(*other) ||
            !other->getCurveDriver())
            return;
        XYZ own[2], theirs[2];
        m_driver.getEnds(&own[0], &own[1]);
        other->getCurveDriver()->getEnds(&theirs[0], &theirs[1]);
        // Finds the end of the other member that lies at this end. If it is -1, as where a brace
        // meets a beam between its ends, nothing more is visited.
        const int end = vecAlmostEqual(own[m_end], theirs[0]) ? 0 : vecAlmostEqual(own[m_end], theirs[1]) ? 1 : -1;
        Arr<EndInfo> joint;
        if (end >= 0)
            other->getCurveDriver()->getElemsAtControlJoin(end, &joint);
        // Some of these may be visited again by visitJoint. That does no harm, since a repeated
        // value doesn't exceed the maximum.
        for (const EndInfo& info : joint)
            if (const FamilyInstance* third = getInstance(info.getElementId()); third && isBeamOrLeaningColumn(*third))
                visit(info.getElementId());
    }
    // The cut made by an AdjustEndGStep already follows the other member's curve.
    bool isAdjustedToFreeCurve(const FamilyInstance& other) const {
        const FamInstCurveDriver* driver = other.getFamInstCurveDriver();
        return driver && driver->getCurve() && driver->getCurve()->curveType() == CurveType::Curve5 &&
               StructJoinCleanup::hasLegacyConcreteJoinGStep(&m_inst, m_end) &&
               StructJoinCleanup::shouldHaveJoinGeometryCleaned(&m_inst) &&
               StructJoinCleanup::shouldHaveJoinGeometryCleaned(&other);
    }
    // Two lines pass whatever their directions, as continuesStraight compares the tangents
    // afterwards. Arcs must share centre and radius, because equal tangents alone would also fit
    // arcs of different size.
    static bool areOfOneCurve(const GCurve* own, const GCurve* theirs) {
        const auto *arc = asKindOf<const GArc>(own), *next = asKindOf<const GArc>(theirs);
        return (asKindOf<const GLine>(own) && asKindOf<const GLine>(theirs)) ||
               (arc && next && vecAlmostEqual(arc->getCenter(), next->getCenter()) &&
                almostEqual(arc->getRadius(), next->getRadius()));
    }
    // The two continue a single line or arc, for instance after a split.
    bool continuesStraight(const FamilyInstance& other, int otherEnd) const {
        const FamInstCurveDriver* driver = other.getFamInstCurveDriver();
        XYZ own, theirs;
        // Values of `otherEnd` above 1 aren't ends, so such a member can't continue this one.
        // getTangAtControl returns true on failure.
        if (otherEnd > 1 || !driver || !areOfOneCurve(m_driver.getCurve(), driver->getCurve()) ||
            m_driver.getTangAtControl(m_end, &own, true, false) ||
            driver->getTangAtControl(otherEnd, &theirs, true, false))
            return false;
        const int sense = vecsAreParallel(own, theirs);
        // Tangents can run with or against their curves. If both members are flagged alike, the
        // tangents must point the same way; if not, they must be opposed. Flags true and false
        // with a sense of -1 pass, while true and true with -1 don't.
        return sense != 0 && (m_driver.isTangAtControlSameAsCurve(m_end) ==
                              driver->isTangAtControlSameAsCurve(otherEnd)) == (sense == 1);
    }

    const FamilyInstance& m_inst;
    const FamInstCurveDriver& m_driver;
    const int m_end;
    // If nothing is found, solid is still kNone and stick is -1. The caller replaces only the
    // first by 0.
    EndSetback m_best{kNone, -1.0};
    // The element that gave the largest solid set-back; the stick value doesn't affect it.
    ElementId m_id;
};

}  // namespace

// Returns the element that decides the solid set-back. The three outputs may be null.
ElementId FamInstCurveDriver::getOtherElementAtJoinForSetback(const FamilyInstance* inst, int end, double* setback,
                                                              double* stick, bool* fromEndRef) const {
    A_ASSERT(inst->getCurveDriver() == this);
    FurthestSetback search(*inst, *this, end);
    double referenced = 0.0;
    const bool isReferenced = computeSetbackAtEndReference(*inst, *this, end, &referenced);
    // A usable end reference replaces the search. The returned id then stays at its default and
    // `stick` at -1, even though a set-back is reported.
    if (!isReferenced) {
        search.visitStructRefs();
        search.visitJoint();
    }
    const EndSetback& best = search.getBest();
    if (setback)
        *setback = isReferenced ? referenced : best.solid <= kNone ? 0.0 : best.solid;
    if (stick)
        *stick = best.stick;
    if (fromEndRef)
        *fromEndRef = isReferenced;
    return search.getId();
}

// ---- Extending the leading member ----------------------------------------------------------------------------------

bool areAlmostCollinear(const XYZ& own, const XYZ& theirs) { return vecDot(own, theirs) < -std::numbers::sqrt3 / 2; }

namespace {

bool isMitered(const FamilyInstance& inst, int end) {
    return DLLAccess_Trussel::getInstance().isMiterCandidate(&inst, end, true);
}
bool isConcrete(const FamilyInstance& inst) { return inst.structMaterial() == StructuralMaterialType::Concrete; }
// Also guarantees a framing driver, which computeSetbackAtJoinForExtension relies on when it uses
// `driver` unchecked.
bool isFreeBeam(const FamilyInstance& inst) {
    return inst.getFamInstCurveDriver() && isFramingWith(inst, StructuralType::Beam) &&
           !inst.isInPlaceStructuralFraming();
}

// Points away from the member at either end: for a line from x = 0 to x = 10 it is (-1, 0, 0) at
// end 0 and (1, 0, 0) at end 1.
XYZ getOutwardTangent(const GCurve& curve, int end) { return end == 0 ? -curve.getTangent(0) : curve.getTangent(1); }

// The member's edge on the far side, seen from where the other member comes from. The member's own line may be along
// that edge.
const GCurve* findOuterEdge(const SetbackInfo& member, const XYZ& point, const XYZ& own, const XYZ& theirs) {
    // With parallel directions `outer` is a zero vector and says nothing about sides, so the
    // furthest edge is taken whichever side it is on.
    const bool areParallel = vecsAreParallel(own, theirs) != 0;
    const XYZ outer = vecCross(vecCross(theirs, own), own);
    const GCurve* found = nullptr;
    // Starts below zero so that an edge through the point itself, at distance 0, can be found.
    double furthest = -1.0;
    for (const GCurve* edge : member.getCurves()) {
        XYZ foot;
        // One missing edge or failed projection gives up the whole search, so that no edge is
        // chosen from an incomplete set.
        if (!edge || edge->projectPoint(point, &foot))
            return nullptr;
        const double distance = vecDist(foot, point);
        if (distance > furthest && (areParallel || vecDot(foot - point, outer) > -kVecTolerance)) {
            found = edge;
            furthest = distance;
        }
    }
    return found;
}

// Parameters on the member's centre curve: the outermost and innermost crossing, each including the end itself, and the
// outermost without it.
struct CrossingSpan {
    // Outward means smaller parameters at end 0 and larger ones at end 1. With end 1 at 10,
    // crossings at 9.6 and 10.4 give outer 10.4 and inner 9.6. Crossings at 9.2 and 9.6 give outer
    // 10, inner 9.2 and outermost 9.6.
    double outer, inner, outermost;
    int end;

    // `outermost` starts at the extreme that the first crossing is sure to replace.
    CrossingSpan(double atEnd, int which)
        : outer(atEnd), inner(atEnd), outermost(which == 0 ? 1e30 : -1e30), end(which) {}
    void add(double param) {
        outer = end == 0 ? std::min(outer, param) : std::max(outer, param);
        inner = end == 0 ? std::max(inner, param) : std::min(inner, param);
        outermost = end == 0 ? std::min(outermost, param) : std::max(outermost, param);
    }
};

// How far the member must extend past its end to reach the far side of the other. `isBeyond`: the other ends before
// that.
Err computeExtensionToJoinedMember(const FamilyInstance& inst, const FamilyInstance& other, int end, int otherEnd,
                                   const Plane& plane, double* length, bool* isBeyond) {
    if (isConcrete(inst) && isConcrete(other))
        return Err_NotApplicable;
    SetbackInfo member(&inst), joined(&other);
    if (member.determineCurves() || joined.determineCurves())
        return Err_Failure;
    *length = 0.0;
    *isBeyond = false;
    // Parallel members succeed with length 0, before any crossing is looked for.
    if (vecsAreParallel(member.getCenterCurve()->getTangent(end), joined.getCenterCurve()->getTangent(otherEnd)))
        return Err_Success;
    member.projectDefiningCurves(plane);
    joined.projectDefiningCurves(plane);
    // Fetched again after the projection, so that everything measured below lies in `plane`.
    const GCurve *center = member.getCenterCurve(), *theirs = joined.getCenterCurve();
    if (!center || !theirs) {
        A_WARN_SEVERITY(5, "Can not get center curve from setback info");
        return Err_Failure;
    }
    const double atEnd = center->getEndParam(end);
    const XYZ point = center->getEnd(end), own = getOutwardTangent(*center, end),
              along = getOutwardTangent(*theirs, otherEnd);
    // Both tangents point away from their members, so two that continue each other give about -1.
    // The limit of -0.866 is the cosine of 150 degrees: a bend of 20 degrees gives -0.94 and
    // counts as collinear. `length` stays 0.
    if (areAlmostCollinear(own, along)) {
        *isBeyond = true;
        return Err_Success;
    }
    const GCurve* outer = findOuterEdge(member, point, own, along);
    if (!outer)
        return Err_Failure;
    CrossingSpan span(atEnd, end);
    // Each edge of the other member must cross the outer edge; a single failure makes the result
    // unusable, since the span would be incomplete.
    for (const GCurve* edge : joined.getCurves()) {
        XYZ crossing;
        double param = 0.0;
        if (!edge || !intersectCurvesNearPnt(*outer, *edge, point, false, false, &crossing) ||
            center->projectPoint(crossing, nullptr, &param))
            return Err_Failure;
        span.add(param);
    }
    const CurveDriver* driver = other.getCurveDriver();
    if (!driver || !driver->getGeomCurve()) {
        A_WARN_SEVERITY(5, "Can not get curve driver");
        return Err_Failure;
    }
    Owner<GCurve> line;
    // The justified curve is used if justification is enabled and the computation succeeds.
    // Otherwise the driver's plain curve is copied.
    if (!GeomPosUtil::isGeomJustificationEnabledForElement(&other) ||
        GeomPosUtil::computeJustifiedCurve(&other, line, false))
        line = driver->getGeomCurve()->copy();
    line = projectCurveOnToPlane(*line, plane);
    if (!line) {
        A_WARN_SEVERITY(5, "Can not project curve driver");
        return Err_Failure;
    }
    // The other member's line counts as extended at the joint, but not at its far end.
    const XYZ reached = outer->getPoint(vecDot(own, along) > 0 ? span.inner : span.outer, false);
    double place = 0.0;
    bool isOnCurve = false;
    // With `otherEnd` 0, a place of -0.2 is past the joint and counts as reached, whereas 1.2 is
    // past the far end and doesn't. A failed projection counts as not reached.
    const bool isFound = !line->projectPoint(reached, nullptr, &place, true, &isOnCurve) &&
                         (isOnCurve || (otherEnd == 0 ? place < 1 - kVecTolerance : place > kVecTolerance));
    *isBeyond = !isFound;
    const bool isFraming = isFramingWith(other, StructuralType::Beam) || isFramingWith(other, StructuralType::Brace);
    // No crossing lies past the end, so the member stops short of it. With the end at 10 and
    // crossings at 9.2 and 9.6, the length is taken to 9.6 and counted as -0.4, which the caller
    // turns into a set-back of 0.4.
    const bool isShort = isFraming && std::abs(span.outer - atEnd) < kVecTolerance;
    *length =
        GeomPosTools::getLengthBetween(*center, atEnd, isShort ? span.outermost : span.outer) * (isShort ? -1.0 : 1.0);
    return Err_Success;
}

// The instance isn't owned. `end` is its own end at the joint, not that of the member being
// extended.
struct JoinedMember {
    const FamilyInstance* inst;
    int end;
};

// All framing and leaning columns at the joint. Err_NotApplicable if no member is extended at this joint.
Err collectJoint(const FamilyInstance& inst, int end, std::vector<JoinedMember>* members, bool* hasColumn) {
    Arr<EndInfo> joint;
    FamInstUtil::getLogicalEndJoins(&inst, end, &joint, true);
    for (const EndInfo& info : joint) {
        // A single side join rules out the extension for the whole joint.
        if (info.isSide())
            return Err_NotApplicable;
        const auto* other = inst.getDocument()->getElementAs<FamilyInstance>(info.getElementId());
        if (!other || other == &inst || passesAboveOrBelow(inst, end, *other))
            continue;
        const bool isLeaning = other->isCurveDrivenColumn();
        // An upright column or a second concrete member also rejects the whole joint, whereas the
        // elements skipped above are merely ignored.
        if ((isFramingWith(*other, StructuralType::Column) && !isLeaning) || (isConcrete(inst) && isConcrete(*other)))
            return Err_NotApplicable;
        *hasColumn = *hasColumn || isLeaning;
        // Braces and in-place framing are left out without rejecting the joint. If nothing else is
        // there, the result is Err_NotApplicable.
        if (isLeaning || isFreeBeam(*other))
            members->push_back({other, info.getEnd()});
    }
    return members->empty() ? Err_NotApplicable : Err_Success;
}

}  // namespace

// Gives the leading member a set-back that is negative where it has to be extended. The caller
// must have checked isMitered, since an end that isn't a candidate is treated as a bad argument.
// On an error the caller falls back to the ordinary search.
Err computeSetbackAtJoinForExtension(const FamilyInstance* inst, int end, EndSetback* setback) {
    if (!inst || !setback || (end != 0 && end != 1) || !isMitered(*inst, end))
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    const FamInstCurveDriver* driver = inst->getFamInstCurveDriver();
    if (!isFreeBeam(*inst) || isHeldByPost(*inst, end))
        return Err_NotApplicable;
    std::vector<JoinedMember> members;
    bool hasColumn = false;
    if (const Err err = collectJoint(*inst, end, &members, &hasColumn))
        return err;
    // With a leaning column at the joint, this beam or the first mitred member found must be
    // primary in the column join. Otherwise nothing is extended.
    bool isPrimary = hasColumn && driver->isPrimaryBeamInColumnJoin(inst, end);
    const auto mitered = std::find_if(members.begin(), members.end(),
                                      [](const JoinedMember& member) { return isMitered(*member.inst, member.end); });
    if (mitered != members.end())
        if (const FamInstCurveDriver* theirs = mitered->inst->getFamInstCurveDriver())
            isPrimary = isPrimary || theirs->isPrimaryBeamInColumnJoin(mitered->inst, mitered->end);
    if (hasColumn && !isPrimary)
        return Err_NotApplicable;
    if (mitered != members.end()) {  // the mitre shapes both members
        *setback = {0.0, 0.0};
        return Err_Success;
    }
    // The member's own setting also chooses the tangents of the others, so that like is compared
    // with like.
    const bool isJustified = GeomPosUtil::isGeomJustificationEnabledForElement(inst);
    const auto getTangent = [&](const StructCurveDriverBase* of, int at, XYZ* tangent) {
        return isJustified ? GeomPosUtil::getInsertionCurveTangentAtEnd(of, at, *tangent, false)
                           : of->getTangAtEnd(at, tangent, false);
    };
    XYZ own, ends[2];
    if (getTangent(driver, end, &own) || driver->getEnds(&ends[0], &ends[1]))
        return Err_Failure;
    double longest = kNone;
    for (const JoinedMember& member : members) {
        XYZ theirs, origin = ends[end], normal;
        if (getTangent(member.inst->getStructCurveDriverBase(), member.end, &theirs))
            return Err_Failure;
        // Parallel tangents have no usable cross product, so the member's sketch or computed plane
        // supplies the normal and may move the origin too.
        if (!vecsAreParallel(own, theirs))
            normal = vecCross(own, theirs);
        else if (FamInstUtil::getSketchOrComputedPlaneParams(inst, &origin, &normal, true))
            return Err_Failure;
        XYZ across;
        // Gives a second plane through the member's direction, square to the first. For own (1, 0,
        // 0) and normal (0, 0, 1), `across` is (0, -1, 0).
        if (vecCrossUnit(own, normal, &across))
            return Err_Failure;
        double length = 0.0;
        bool isBeyond = false;
        // The second plane is tried only if the first fails, and the joint is given up only if
        // both do.
        if (computeExtensionToJoinedMember(*inst, *member.inst, end, member.end, Plane(normal, origin), &length,
                                           &isBeyond) &&
            computeExtensionToJoinedMember(*inst, *member.inst, end, member.end, Plane(across, origin), &length,
                                           &isBeyond))
            return Err_NotApplicable;
        // One member that ends too early rules out the extension for all.
        if (isBeyond)
            return Err_NotApplicable;
        // The greatest need counts: lengths 0.4 and 0.25 give a set-back of -0.4. If all stop
        // short, as with -0.4 and -0.1, the result is 0.1.
        longest = std::max(longest, length);
    }
    *setback = {longest <= kNone ? 0.0 : -longest, 0.0};
    return Err_Success;
}

// ---- Stored set-backs ----------------------------------------------------------------------------------------------

void FamInstCurveDriver::resetSetback(FamilyInstance* inst, int end) {
    // Recomputes what is stored for one end: both set-backs, the cutback flag and the element
    // behind them. The instance is touched only where a value changes.
    if (!A_ASSERT(end == 0 || end == 1))
        return;
    EndSetback setback;
    bool addsCutback = false;
    ElementId other;
    // In this case no search is made, so `other` stays at its default and no cutback is added.
    if (m_support[end] == 1 && isAttachedToWall(inst, end, nullptr)) {
        setback = {0.0, 0.0};
    } else {
        const bool leads = isMitered(*inst, end);
        // A leading member is extended if possible. If that returns an error, it is set back like
        // the others.
        if (!leads || computeSetbackAtJoinForExtension(inst, end, &setback)) {
            bool fromEndRef = false;
            other = getOtherElementAtJoinForSetback(inst, end, &setback.solid, &setback.stick, &fromEndRef);
            // A negative set-back asks for a cutback only if the member doesn't lead: -0.4 sets
            // the flag for a following member but not for a leading one. An end reference sets it
            // in any case, even at 0.
            addsCutback = setback.solid > kVecTolerance || (!leads && setback.solid < -kVecTolerance) || fromEndRef;
        }
    }
    const auto store = [&](auto& stored, auto value, bool isSame) {
        if (isSame)
            return;
        // preTouch must come before the write, and values that haven't changed must not reach it.
        inst->preTouch();
        stored = value;
    };
    store(m_setbacks[end], setback.solid, almostEqual(m_setbacks[end], setback.solid));
    store(m_stickSetbacks[end], setback.stick, almostEqual(m_stickSetbacks[end], setback.stick));
    store(m_bAddCutback[end], addsCutback, m_bAddCutback[end] == addsCutback);
    const auto* ref = asKindOf<StructSetbackFamRef>(inst->getFamilyRef(end));
    // Only an existing reference of this class is replaced, and only if its element differs. After
    // a successful extension or an end reference, `other` is the default id, so the previous
    // element is dropped.
    if (ref && ref->getRefId() != other)
        inst->setFamilyRef(end, new StructSetbackFamRef(other, end));
}
