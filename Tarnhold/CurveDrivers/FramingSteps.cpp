// Keeps structural members in line with the things they depend on while a model regenerates:
// reference level, sketch plane, justifications, attachments, and the walls or members that drive
// their ends. A step's executeOrGetParents works in two modes: with a list it only names the atoms
// it depends on, and with null it changes the member. For driven ends, the step either offers to
// undo an ambiguous join or follows the driving element. Following a member means finding a
// meeting point and then moving the end there. If no point fits, the result is a join error or a
// posted callback that can unjoin the end.
#define A_SOURCE "Elem\\StructFamRegenSteps"
#include "CurveDrivers/FramingSteps.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinRecords.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Curves/JoinFailures.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/Placing.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <optional>

namespace {

FamilyInstance* getMember(const ControlledDocAccess& doc, const RegenStep& step) {
    return doc->getElementAs<FamilyInstance>(step.getElementId());
}
const FamilyInstance* getMember(const ControlledConstDocAccess& doc, const RegenStep& step) {
    return doc->getElementAs<FamilyInstance>(step.getElementId());
}

// The key is built just as RefLevelStep builds its own atom, so a step that names the reference
// level parameter as a parent waits for RefLevelStep.
Atom paramAtom(ElementId element, ElementId param) { return Atom(AtomType::Param, element, param.getInt()); }

}  // namespace

// Returns an invalid id if no level is found, so callers have to test it before storing it.
ElementId findRefLevel(const FamilyInstance& member, double height) {
    const ElementId mainModel(-2);
    const Level* level = findNearestLevel(member.getDocument(), height, mainModel, member.getUnplacedOwnerId_());
    return level ? level->getId() : ElementId();
}

// The step does no work of its own. Its purpose is its parents, which give the atom a place in the
// order after them.
Owner<RegenStep> makeOrderStep(const Atom& atom, const Arr<Atom>& parents, bool isAmbiguous) {
    Owner<DoNothingStep> step(new DoNothingStep(atom));
    step->setParents(parents);
    step->setUserChanged(false);
    AmbiguousRegenStepAccess::setAmbiguous(step.get(), isAmbiguous);
    return step;
}

// ---- The reference level -------------------------------------------------------------------------------------------

RefLevelStep::RefLevelStep(ElementId member)
    : RegenStep(AtomType::Param, member, ElementId(INSTANCE_REFERENCE_LEVEL_PARAM).getInt()) {}

namespace {
// True only if the parameter exists, holds an element id and that id is invalid. A member without
// the parameter is not treated as lacking a level.
bool lacksRefLevel(const FamilyInstance& member) {
    const Owner<ParameterValue> level = member.getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
    return level && level->isElementId() && !level->asElementId().isValid();
}
}  // namespace

bool RefLevelStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                      Owner<IsAboutToDoNothingData>*) const {
    const FamilyInstance* member = getMember(doc, *this);
    // Uses the same test as executeOrGetParents, so a skipped step is one that would have changed
    // nothing.
    return !member || !lacksRefLevel(*member);
}

Err RefLevelStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    FamilyInstance* member = getMember(doc, *this);
    // This step names no parents. The level is filled in only where it is missing; one that is
    // already set is never replaced.
    if (parents || !member || !lacksRefLevel(*member))
        return Err_Success;
    // A curve-driven member gets its level through its driver. Only the others are given the level
    // nearest to the height of their origin, below.
    if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite()) {
        driver->setRefLevelId(member, ElementId(), true);
        return Err_Success;
    }
    XYZ origin;
    member->getInstanceOrigin(&origin, true);
    const ElementId level = findRefLevel(*member, origin.z);
    const ElementIdParameterValue value(level);
    // If no level was found, the parameter stays invalid and a later run tries again.
    if (level.isValid())
        member->setParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM, &value);
    return Err_Success;
}

RefLevelHeightStep::RefLevelHeightStep(ElementId member) : RegenStep(AtomType::RefLevelHeight, member) {}

bool RefLevelHeightStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                            Owner<IsAboutToDoNothingData>*) const {
    const FamilyInstance* member = getMember(doc, *this);
    return !member || !member->getFamInstCurveDriver() || !member->hasComputedSketchPlane();
}

Err RefLevelHeightStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    FamilyInstance* member = getMember(doc, *this);
    const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
    if (!driver || !member->hasComputedSketchPlane())
        return Err_Success;
    // Waits for the level itself and for the parameter, so that a level filled in by RefLevelStep
    // is known before heights are compared.
    if (parents) {
        parents->append(Atom(AtomType::DatumPlane, driver->getRefLevelId()));
        parents->append(paramAtom(member->getId(), INSTANCE_REFERENCE_LEVEL_PARAM));
        return Err_Success;
    }
    const auto* level = doc->getElementAs<Level>(driver->getRefLevelId());
    // A stored elevation of 1e30 or more means that there is no earlier height to compare with, so
    // nothing is moved.
    if (!level || driver->getRefLevelElev() >= 1e30)
        return Err_Success;
    // The member moves by as much as its level did: with a stored elevation of 10 and a level now
    // at 12, it goes up by 2. Members held in a beam system or truss are not moved from here.
    const XYZ way(0, 0, level->getElevation() - driver->getRefLevelElev());
    if (std::abs(way.z) > kVecTolerance && !isHeldInBeamSystemOrTruss(*member))
        member->movePick(way.data(), member->getWholeElementPick(), nullptr);
    // Runs even if the member was not moved. With a stale elevation, the next run would find the
    // same difference and apply it again.
    member->getFamInstCurveDriverForWrite()->updateRefLevelElev(member);
    return Err_Success;
}

// ---- The sketch plane ----------------------------------------------------------------------------------------------

StructSketchPlaneStep::StructSketchPlaneStep(ElementId member) : RegenStep(AtomType::CurveSketchPlane, member) {}

bool StructSketchPlaneStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                               Owner<IsAboutToDoNothingData>*) const {
    const FamilyInstance* member = getMember(doc, *this);
    return !member || !member->getAssocSketchPlaneId().isValid();
}

Err StructSketchPlaneStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    FamilyInstance* member = getMember(doc, *this);
    if (!member || !member->getAssocSketchPlaneId().isValid())
        return Err_Success;
    // A member held in a beam system or truss still names the plane as a parent, but its driver is
    // taken as null here, so it is not regenerated for the plane.
    if (parents)
        parents->append(SketchPlane::atom_(member->getAssocSketchPlaneId()));
    else if (GenFamInstCurveDriver* driver =
                 isHeldInBeamSystemOrTruss(*member) ? nullptr : member->getGenFamInstCurveDriverForWrite())
        driver->regenForSketchPlane(member);
    return Err_Success;
}

// ---- The old justifications ----------------------------------------------------------------------------------------

StructInsertionPointStep::StructInsertionPointStep(ElementId member)
    : RegenStep(AtomType::Param, member, ElementId(INSTANCE_STRUCT_INSERTION_PARAM).getInt()) {}

Err StructInsertionPointStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    FamilyInstance* member = getMember(doc, *this);
    if (!member)
        return Err_Success;
    // The work is done in this branch; the rest of the method only collects parents.
    if (!parents) {
        if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite())
            driver->computeInsertion(member);
        return Err_Success;
    }
    const ElementId id = member->getId();
    parents->append(Atom(AtomType::TypeInUse, id));
    if (const FamilySymbol* type = member->getComputedSymbol())
        parents->append(type->getFirstGStepAtom());
    // The justification parameters are parents of beams only, so a change to them doesn't rerun
    // this step for other structural types.
    if (member->getStructType() == StructuralType::Beam) {
        parents->append(paramAtom(id, BEAM_V_JUSTIFICATION));
        parents->append(paramAtom(id, BEAM_H_JUSTIFICATION));
    }
    if (member->isJoistSystemBeam())
        parents->append(Atom(AtomType::BeamSystemPlacement, id));
    return Err_Success;
}

// ---- Free ends of braces -------------------------------------------------------------------------------------------

UpdateStructEndPositionForFreeEnd::UpdateStructEndPositionForFreeEnd(ElementId member, int end)
    : RegenStep(AtomType::CurveEnd, member, end), m_end(end) {}

void UpdateStructEndPositionForFreeEnd::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                            Arr<Atom>* parents) const {
    // The attachment type has to be settled before the end is placed. It is listed for the order
    // only, not among the parents in executeOrGetParents.
    parents->append(Atom(AtomType::StructEndAttachmentType, getElementId(), m_end));
    RegenStep::getOrderOnlyParents(doc, parents);
}

Err UpdateStructEndPositionForFreeEnd::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    FamilyInstance* member = getMember(doc, *this);
    const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
    if (!A_ASSERT(driver))
        return Err_Success;
    // Ignores the instance's own level: a new brace has no level here, and would become horizontal at that one.
    const FamInstStructuralAttachment& attachment = driver->attachmentData();
    const ElementId levelId = attachment.getStoredLevelReference(m_end);
    if (parents) {
        parents->append(Atom(AtomType::Curve, getElementId()));
        if (levelId.isValid())
            parents->append(Atom(AtomType::DatumPlane, levelId));
        parents->append(Atom(AtomType::StructEndAttachment, getElementId(), m_end));
        return Err_Success;
    }
    const auto* level = doc->getElementAs<Level>(levelId);
    XYZ ends[2];
    // Without a stored level or readable ends there is no height to aim at, and the step reports
    // that it changed nothing.
    if (!level || driver->getEnds(&ends[0], &ends[1])) {
        setStepDidNothing();
        return Err_Success;
    }
    XYZ& end = ends[m_end];
    // The height is the level's elevation plus the attachment distance: a level at 12 and a
    // distance of -1 put the end at 11. Only z is changed, so the end keeps its place in plan.
    const double height = attachment.getAttachmentDistance(m_end) + level->getElevation();
    if (almostEqual(end.z, height)) {
        setStepDidNothing();
        return Err_Success;
    }
    end.z = height;
    CDUtil::setLineEnd(member, m_end, end);
    return Err_Success;
}

// ---- Ends driven by other elements ---------------------------------------------------------------------------------

StructCurveEndPointStep::StructCurveEndPointStep(ElementId member, int end, ElementId driving, int drivingEnd,
                                                 bool isOwnMove, bool canBeRemoved)
    : RegenStep(AtomType::CurveEndPoint, member, end),
      m_end(end),
      m_drivingId(driving),
      m_drivingEnd(drivingEnd),
      m_isOwnMove(isOwnMove) {
    setCanBeRemoved(canBeRemoved);
}

namespace {

// Everything joined at an end, including the member itself.
Arr<EndInfo> getJoined(const FamilyInstance& member, int end) {
    Arr<EndInfo> joined;
    if (const CurveDriver* driver = member.getCurveDriver())
        driver->getElemsAtControlJoin(end, &joined);
    return joined;
}

}  // namespace

// Braces end below the line of a beam, and columns along it; both follow the beam without this check.
bool isSeparatedFromJoint(const FamilyInstance& member, int end, const Arr<EndInfo>& joined) {
    // If the member's own control point can't be read, no separation can be shown and the joint is
    // left alone.
    XYZ own;
    if (member.getCurveDriver()->getControlPnt(end, &own))
        return false;
    for (const EndInfo& other : joined) {
        const auto* neighbor = member.getDocument()->getElementAs<FamilyInstance>(other.getElementId());
        const bool counts = neighbor && neighbor != &member && neighbor->getStructType() == member.getStructType();
        const CurveDriver* driver = counts ? neighbor->getCurveDriver() : nullptr;
        XYZ theirs;
        // One neighbor of the same type is enough to call the joint separated: it is joined along
        // its side, its point can't be read, or its point is further away than the vertex
        // tolerance.
        if (driver && (other.isSide() || driver->getControlPnt(other.getEnd(), &theirs) ||
                       !vecAlmostEqual(own, theirs, TessEpsCntrl().getVertexEps())))
            return true;
    }
    return false;
}

void StructCurveEndPointStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const FamilyInstance* member = getMember(doc, *this);
    if (!member)
        return;
    // Collects the member, its driving element and everything joined at the end, because all of
    // them may still move. The sets drop duplicates, such as an element that is both driving and
    // joined.
    kvo::Set<ElementId> ids{getElementId()};
    if (m_drivingId.isValid())
        ids.insert(m_drivingId);
    for (const EndInfo& joined : getJoined(*member, m_end))
        ids.insert(joined.getElementId());
    kvo::Set<Atom> atoms;
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        if (!element)
            continue;
        // Sketch planes and reference levels can shift whole members, so the end is computed only
        // after those shifts.
        if (asKindOf<const FamilyInstance>(element)) {
            atoms.insert(Atom(AtomType::CurveSketchPlane, id));
            atoms.insert(Atom(AtomType::RefLevelHeight, id));
        }
        if (const MemberOwner* owner = MemberOwner::getOwnerOf(element))
            atoms.insert(Atom(owner->getMemberAtomType(), id));  // a truss moves its chords
        if (const MoveHelper* mover = element->getMoveHelper())
            for (const Atom& atom : mover->getAllMoveAtoms())
                if (!(atom == getAtom()) && !(atom == Atom(AtomType::Curve, getElementId())))
                    atoms.insert(atom);
    }
    for (const Atom& atom : atoms)
        parents->append(atom);
    RegenStep::getOrderOnlyParents(doc, parents);
}

bool StructCurveEndPointStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                                 Owner<IsAboutToDoNothingData>*) const {
    const FamilyInstance* member = getMember(doc, *this);
    // Only ambiguous joins can be judged in advance. An end with a driving element always gets its
    // turn and decides when it runs.
    if (!member || !isAmbiguousJoin())
        return false;
    const Arr<EndInfo> joined = getJoined(*member, m_end);
    // The joined list includes the member itself, so fewer than two entries means that nothing
    // else is there.
    return joined.size() < 2 || !isSeparatedFromJoint(*member, m_end, joined);
}

Err StructCurveEndPointStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    // The parents were fixed when the step was set up and are handed back as they are, without
    // looking at the document.
    if (parents) {
        for (const Atom& parent : m_parents)
            parents->append(parent);
        return Err_Success;
    }
    FamilyInstance* member = getMember(doc, *this);
    if (!member || !member->getCurveDriver())
        return Err_Success;
    // An ambiguous join comes first, before the driving element is looked up: it is only checked
    // and perhaps offered for unjoining, and no end is moved.
    if (isAmbiguousJoin())
        return offerToUnjoin(doc.getDocument(), *member);
    const Element* driving = doc->getElement(m_drivingId);
    if (asKindOf<const VWall>(driving))
        return followWall(member, *driving);
    const auto* other = asKindOf<const FamilyInstance>(driving);
    if (other && other->getCurveDriver() && !other->isCurveDrivenColumn())
        return followMember(doc.getDocument(), member, *other);
    // Curve-driven columns and other kinds of element don't pull the end, nor does a member
    // without a curve driver.
    setStepDidNothing();
    return Err_Success;
}

Err StructCurveEndPointStep::offerToUnjoin(ADocument* doc, const FamilyInstance& member) {
    const Arr<EndInfo> joined = getJoined(member, m_end);
    // The list holds ends, and one element may appear with more than one of them. The set counts
    // elements, and at least two are needed for a join.
    kvo::Set<ElementId> ids;
    for (const EndInfo& other : joined)
        ids.insert(other.getElementId());
    if (ids.size() < 2 || !isSeparatedFromJoint(member, m_end, joined)) {
        setStepDidNothing();
        return Err_Success;
    }
    const EndInfo own(member.getId(), m_end);
    const int count = joined.size(), place = joined.find(own);
    // Takes the entry before this end, wrapping round. With three entries, place 0 gives (0 + 2) %
    // 3 = 2 and place 2 gives 1. If the end is not in the list, it is treated as place 0.
    const EndInfo neighbor = joined[(std::max(place, 0) + count - 1) % count];
    return postUnjoinCallback(doc, own, ids, {"IDS_UNJOIN", 10540}, new SilentUnjoin(own),
                              new UnjoinWalls(own, neighbor));
}

namespace {

void setEnd(FamilyInstance* member, int end, const XYZ& point) {
    if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite())
        driver->setCurveEnd(member, end, point, false);
    else
        CDUtil::setLineEnd(member, end, point);
}

// Keeps the closest point; if several are equally close, the first one.
struct Nearest {
    XYZ to;
    XYZ point = {};
    double way = 1e30;
    void visit(const XYZ& candidate) {
        // A candidate has to be closer by more than the tolerance. Distances of 4, 4 and 3 keep
        // the first point, ignore the second and then take the third.
        if (const double distance = vecDist(candidate, to); distance < way - kVecTolerance) {
            way = distance;
            point = candidate;
        }
    }
    bool isFound() const { return way < 1e30; }
};

// In plan: the wall itself may end below the member.
bool endsOverWall(const FamilyInstance& member, int end, const Element& wall) {
    const GCurve *own = member.getCurveDriver()->getCurve(), *line = wall.getCurveDriver()->getCurve();
    XYZ at = own->getEnd(end), direction = own->getEnd(1) - own->getEnd(0);
    // The point is brought to the height of the wall's line and the direction is flattened, so a
    // difference in height doesn't count as distance. A member parallel to the wall runs along it
    // and doesn't end over it.
    at.z = line->getEnd(0).z;
    direction.z = 0;
    double param = 0, distance = 0;
    return !line->closestPoint(at, nullptr, &param, false, &distance) && distance < kJoinReach &&
           !vecsAreParallel(direction, line->getTangent(param, false));
}

}  // namespace

// Even if this member was moved, too.
bool StructCurveEndPointStep::hasDrivingMoved(const ADocument* doc) const {
    // Looks at the curve of the driving element only. It lets the callers tell an end that was
    // pulled away from one whose support was moved.
    return doc->getRegenStepRepository()->isAtomTouched(Atom(AtomType::Curve, m_drivingId), doc);
}

// An end on a wall is on its centre line, at its own height.
Err StructCurveEndPointStep::followWall(FamilyInstance* member, const Element& wall) {
    XYZ ends[2];
    const Face* face = asKindOf<const VWall>(&wall)->getCenterFace_();
    if (!face || member->getCurveDriver()->getEnds(&ends[0], &ends[1])) {
        setStepDidNothing();
        return Err_Success;
    }
    // The line through the member is unbounded, so the end can be lengthened or shortened to reach
    // the wall's centre face.
    Arr<XYZ> points;
    intersectSurfWithCurve(*face->getSurface(), GLine::unbounded(ends[0], (ends[1] - ends[0]).unit()), false, true,
                           nullptr, &points);
    Nearest nearest{ends[m_end]};
    for (const XYZ& point : points) {
        int state = 0;
        // The surface may extend past the face, so only crossings inside the face itself are kept.
        if (!face->pntxyzWithinFace(point, TessEpsCntrl(), &state) && state == PointInFace::Inside)
            nearest.visit(point);
    }
    if (!nearest.isFound()) {
        // The end may be above or below the wall. A wall that is too low cuts nothing until it is raised again. But the
        // end is detached if it was moved away from the wall, or the wall from it.
        const bool hasLeft =
            m_isOwnMove && !hasDrivingMoved(member->getDocument()) && !doVerticalRangesOverlap(member, &wall);
        // The end stays joined where it is if it hasn't left and still lies over the wall in plan,
        // or if the two are still within reach of each other. Otherwise unjoining is posted.
        if ((!hasLeft && endsOverWall(*member, m_end, wall)) ||
            joinIntersectsElem(&wall, m_drivingEnd, member, m_end, kJoinReach)) {
            setStepDidNothing();
            return Err_Success;
        }
        const EndInfo own(member->getId(), m_end);
        return postUnjoinCallback(member->getDocument(), own, {own.getElementId(), wall.getId()}, {"IDS_UNJOIN", 10540},
                                  new SilentUnjoin(own), new UnjoinWalls(own, EndInfo(wall.getId(), m_drivingEnd)));
    }
    // A sloping member may cross the wall at 9.8 while its end is at 10. The end keeps 10 and
    // moves in plan only, which changes the slope a little.
    nearest.point.z = ends[m_end].z;
    if (vecAlmostEqual(nearest.point, ends[m_end]))
        setStepDidNothing();
    else
        setEnd(member, m_end, nearest.point);
    return Err_Success;
}

Err StructCurveEndPointStep::report(ADocument* doc) const {
    const EndInfo own(getElementId(), m_end);
    return reportJoinError(doc, own, {getElementId(), m_drivingId},
                           new UnjoinWalls(own, EndInfo(m_drivingId, m_drivingEnd)));
}

namespace {

// The horizontal part of the chord from start to end. It is null for a vertical member, so test it
// before dividing by its length.
XYZ inPlan(const GCurve& curve) {
    const XYZ way = curve.getEnd(1) - curve.getEnd(0);
    return {way.x, way.y, 0};
}

// A member whose end is driven by another member. If an end of a curved member drives it, the chord stands in for the
// curve.
struct Meeting {
    // The curves are only referred to, and theirLine may point to the chord that is local to
    // findPoint, so a Meeting must not outlive that call.
    const GCurve& own;
    const GCurve& theirs;
    const GLine* theirLine;  // null if it is curved
    int end;                 // of `own`
    bool isAtEnd;            // at an end of `theirs`, not along it

    XYZ getEnd() const { return own.getEnd(end); }
};

// Returns the point where the vertical plane through the member meets the other member.
std::optional<XYZ> crossUprightPlane(const Meeting& meeting, const XYZ& planeNormal) {
    XYZ normal = planeNormal;
    // A plane whose normal is level is already upright. Otherwise the cross product with the
    // member's direction gives the plane: a normal of (0, 0, 1) and a member along (1, 0, 0) give
    // (0, 1, 0). A member without length keeps the normal it was given.
    if (std::abs(normal.z) > kVecTolerance) {
        const XYZ along = meeting.own.getEnd(1) - meeting.own.getEnd(0);
        if (vecLength(along) > kVecTolerance)
            vecCrossUnit(normal, along, &normal);
    }
    const Plane upright(normal, meeting.own.getEnd(0));
    if (meeting.theirLine) {
        XYZ crossing;
        const bool isFound = intersectPlaneWithLine(upright, *meeting.theirLine, false, false, nullptr, nullptr,
                                                    &crossing) == IntersectionResult::Points;
        return isFound ? std::optional(crossing) : std::nullopt;
    }
    // An upright plane can cut a curve more than once, as with an arc, so the crossing nearest to
    // the member's end is used.
    Nearest nearest{meeting.getEnd()};
    Arr<XYZ> points;
    if (intersectSurfWithCurve(upright, meeting.theirs, true, false, nullptr, &points) == IntersectionResult::Points)
        for (const XYZ& crossing : points)
            nearest.visit(crossing);
    return nearest.isFound() ? std::optional(nearest.point) : std::nullopt;
}

// Returns the point where the curves cross in their common plane.
std::optional<XYZ> crossInCommonPlane(const Meeting& meeting) {
    bool areParallel = false, areCollinear = false;
    Plane common;
    // This is for curves that share an upright plane, where crossUprightPlane has no single
    // crossing to offer. Parallel curves pass whatever the plane, because collinear lines have no
    // unique common one.
    if (!curvesAreCoplanar(meeting.own, meeting.theirs, &areParallel, &areCollinear, &common) ||
        (!areParallel && std::abs(common.getNorm().z) > kVecTolerance))
        return std::nullopt;
    const XYZ end = meeting.getEnd();
    if (XYZ crossing; intersectCurvesNearPnt(meeting.own, meeting.theirs, end, false, false, &crossing))
        return crossing;
    // Collinear members, which may overlap, don't cross. The end stays where it is.
    const auto* ownLine = asKindOf<const GLine>(&meeting.own);
    const GLine* line = meeting.theirLine;
    double distance = 0.0;
    // The end has to touch the other line: at one of its ends, or anywhere along it if the join is
    // along its side. Lines that are parallel but apart give no point.
    const bool isOneLine = ownLine && line && vecsAreParallel(ownLine->getDirection(), line->getDirection()) &&
                           (vecAlmostEqual(end, line->getEnd(0)) || vecAlmostEqual(end, line->getEnd(1)) ||
                            (!meeting.isAtEnd && !line->closestPoint(end, nullptr, nullptr, false, &distance) &&
                             distance <= kVecTolerance));
    return isOneLine ? std::optional(end) : std::nullopt;
}

// The upright plane of a strut doesn't cross the beam above it, or only at the post that carries both. The strut then
// keeps its length in plan, and ends at the nearest point of the beam.
std::optional<XYZ> findEndOfStrut(const Meeting& meeting, const std::optional<XYZ>& crossing) {
    const XYZ reach = inPlan(meeting.own), end = meeting.getEnd();
    if (!meeting.theirLine || meeting.isAtEnd || vecIsNull(reach))
        return std::nullopt;
    // With no crossing, a strut that runs parallel to the beam in plan keeps its end, and
    // findPoint then takes the nearest point of the beam.
    if (!crossing)
        return vecsAreParallel(reach, inPlan(*meeting.theirLine)) ? std::optional(end) : std::nullopt;
    const XYZ foot = meeting.own.getEnd(1 - meeting.end);
    // Goes on only if the crossing is straight above or below the strut's other end, the post
    // case. A crossing elsewhere is a proper meeting point, and one at the foot itself is no use
    // here.
    if (!vecAlmostEqual2d(*crossing, foot) || vecAlmostEqual(*crossing, foot))
        return std::nullopt;
    const GLine& line = *meeting.theirLine;
    // Steps along the beam until the strut has its old length in plan. A reach of 3 and a beam
    // along (10, 0, 5) give a step of 0.3 times that, (3, 0, 1.5), taken towards the side where
    // the end is now.
    const XYZ way = vecLength(reach) / vecLength(inPlan(line)) * (line.getEnd(1) - line.getEnd(0));
    return *crossing + (vecDot(way, end - *crossing) < 0 ? -way : way);
}

// Copies in rows and members of groups have the length of their originals.
bool canBeStretched(const FamilyInstance& member) {
    return !isHeldByGroup(member) && !DLLAccess_Replico::getInstance().isCopyInArray(&member);
}

// Whether a straight run of members still has no bend where the two meet, although one got longer or was moved along.
bool continuesAt(const GCurve& own, int end, const GCurve& theirs, int theirEnd) {
    // Everything is measured from the member's far end. With the far end at x = 0, its end at 5
    // and the neighbor now from 6 to 12, all directions agree and the run stays straight. If the
    // neighbor starts off the line, the run has a bend and the crossing is searched for instead.
    const XYZ far = own.getEnd(1 - end), way = own.getEnd(end) - far, now = theirs.getEnd(theirEnd) - far;
    return asKindOf<const GLine>(&own) && asKindOf<const GLine>(&theirs) && vecsAreParallel(way, now) == 1 &&
           vecsAreParallel(way, theirs.getEnd(1 - theirEnd) - theirs.getEnd(theirEnd)) == 1;
}

// Whether the members that carry the end have moved away from it, as in a row of girders with a new spacing.
bool isLeftAt(const FamilyInstance& member, int end) {
    const CurveDriver& driver = *member.getCurveDriver();
    const XYZ point = driver.getCurve()->getEnd(end);
    Arr<EndInfo> joined;
    driver.getElemsAtControlJoin(end, &joined);
    bool isLeft = false;
    for (const EndInfo& info : joined) {
        // Only elements that the end meets along their side can carry it. Ends that meet ends are
        // ignored.
        const Element* other = info.isSide() ? member.getDocument()->getElement(info.getElementId()) : nullptr;
        const GCurve* line = other && other->getCurveDriver() ? other->getCurveDriver()->getCurve() : nullptr;
        double distance = 0.0;
        // One carrier within reach, or one whose distance can't be computed, is enough to say that
        // the end was not left.
        if (line && (line->closestPoint(point, nullptr, nullptr, false, &distance) || distance <= kJoinReach))
            return false;
        // At least one carrier with a curve is needed, so an end that rests on nothing doesn't
        // count as left.
        isLeft = isLeft || line;
    }
    return isLeft;
}

bool areParallel(const FamilyInstance& a, const FamilyInstance& b) {
    const auto* line = asKindOf<const GLine>(a.getCurveDriver()->getGeomCurve());
    const auto* other = asKindOf<const GLine>(b.getCurveDriver()->getGeomCurve());
    return line && other && vecsAreParallel(line->getDirection(), other->getDirection());
}

}  // namespace

// Tries the simple cases first: ends that already meet, then a straight run that continues. After
// those come the upright plane, the common plane and the strut. Use *point only if the result is
// true.
bool StructCurveEndPointStep::findPoint(const FamilyInstance& member, const FamilyInstance& driving,
                                        const XYZ& planeNormal, XYZ* point) const {
    const GCurve *own = member.getCurveDriver()->getGeomCurve(), *theirs = driving.getCurveDriver()->getGeomCurve();
    if (!own || !theirs)
        return false;
    const XYZ end = own->getEnd(m_end);
    // Any other value of m_drivingEnd means that the member meets the driving one somewhere along
    // its length.
    const bool isAtEnd = m_drivingEnd == 0 || m_drivingEnd == 1;
    if (isAtEnd && vecAlmostEqual(end, theirs->getEnd(m_drivingEnd))) {  // including collinear members
        *point = end;
        return true;
    }
    // Applies only if the other member made the change. Both lengths must be free to change, or a
    // copy in a row would no longer match its original.
    if (isAtEnd && !m_isOwnMove && canBeStretched(member) && canBeStretched(driving) &&
        continuesAt(*own, m_end, *theirs, m_drivingEnd)) {
        *point = theirs->getEnd(m_drivingEnd);
        return true;
    }
    const GLine chord(theirs->getEnd(0), theirs->getEnd(1));
    const auto* line = asKindOf<const GLine>(theirs);
    // The chord replaces a curved member only where an end of it drives. Along its side the line
    // stays null, and the real curve is used.
    const Meeting meeting{*own, *theirs, !line && isAtEnd ? &chord : line, m_end, isAtEnd};
    const std::optional<XYZ> crossing = crossUprightPlane(meeting, planeNormal);
    // For a curve met along its side, the common plane is tried even if the upright plane found a
    // crossing, and its point is preferred.
    if (!crossing || !meeting.theirLine)
        if (const std::optional<XYZ> inPlane = crossInCommonPlane(meeting)) {
            *point = *inPlane;
            return true;
        }
    // The strut's end is only an estimate on the beam's line, so the nearest point of the beam
    // itself is stored. If that can't be found, there is no point.
    if (const std::optional<XYZ> endOfStrut = findEndOfStrut(meeting, crossing))
        return !theirs->closestPoint(*endOfStrut, point);
    if (!crossing)
        return false;
    // A line is not followed beyond its ends, unless these follow the member, as at a corner.
    const auto isFollowed = [&](int end) { return driving.getCurveDriver()->isAttachedAtEndTo(end, member.getId()); };
    double beyond = 0.0;
    if (!isAtEnd && line && !line->closestPoint(*crossing, nullptr, nullptr, false, &beyond) && beyond > kJoinReach &&
        !isFollowed(0) && !isFollowed(1))
        return false;
    *point = *crossing;
    // At a driving end the crossing's height may be wrong. With a crossing at 9.5, a driving end
    // at 10 gives 10 if the other member moved. If this member moved and its plane is computed,
    // its own height is kept. Along a side, the crossing's height stands.
    if (!m_isOwnMove && isAtEnd)
        point->z = theirs->getEnd(m_drivingEnd).z;
    else if (m_isOwnMove && isAtEnd && member.hasComputedSketchPlane())
        point->z = end.z;
    return true;
}

Err StructCurveEndPointStep::followMember(ADocument* doc, FamilyInstance* member, const FamilyInstance& driving) {
    XYZ normal, point;
    if (FamInstUtil::getSketchOrComputedPlaneParams(member, nullptr, &normal, true))
        return Err_Success;
    // An end that was moved vertically doesn't return; it is detached from a horizontal member. Until then, it doesn't
    // follow members that are moved by later calls.
    const EndInfo own(member->getId(), m_end);
    const GCurve* line = driving.getCurveDriver()->getCurve();
    // The point is needed even for an end that may be leaving, because its distance in height
    // decides below whether the join is undone.
    const bool isFound = findPoint(*member, driving, normal, &point);
    // Parallel members never cross. If their ends have parted, neither can follow the other.
    const bool isLeaving =
        isUnjoinAsked(doc, own) || (!isFound && isEnd(m_drivingEnd) && areParallel(*member, driving));
    // Counts as left only if this member was moved, the driving one was not, and the end lies
    // along a level member. On a sloping one a change in height can be a move along it.
    const bool hasLeft = isLeaving || (m_isOwnMove && !hasDrivingMoved(doc) && isSide(m_drivingEnd) &&
                                       almostEqual(line->getEnd(0).z, line->getEnd(1).z));
    if (!isFound && !isLeaving)
        return report(doc);
    // The join is undone if there is no point, or if the end was taken away vertically: an end
    // lifted to 13 off a beam at 10 is unjoined if 3 is more than kJoinReach. Smaller differences
    // are pulled back by moveEnd.
    if (!isFound || (hasLeft && member->hasComputedSketchPlane() &&
                     std::abs(member->getCurveDriver()->getCurve()->getEnd(m_end).z - point.z) > kJoinReach))
        return postUnjoinCallback(doc, own, {own.getElementId(), m_drivingId}, {"IDS_UNJOIN", 10540},
                                  new SilentUnjoin(own), new UnjoinWalls(own, EndInfo(m_drivingId, m_drivingEnd)));
    return moveEnd(doc, member, point);
}

Err StructCurveEndPointStep::moveEnd(ADocument* doc, FamilyInstance* member, const XYZ& point) {
    XYZ ends[2], origin, normal(0, 0, 1);
    const CurveDriver* driver = member->getCurveDriver();
    if (driver->getEnds(&ends[0], &ends[1]) || vecDist(point, ends[m_end]) <= kVecTolerance) {
        setStepDidNothing();
        return Err_Success;
    }
    if (vecDist(point, ends[1 - m_end]) < kVecTolerance) {  // the member would have no length
        // The other end may only be moved if its own carriers have gone. If they still hold it,
        // the member can't keep a length and an error is reported.
        if (!isLeftAt(*member, 1 - m_end))
            return report(doc);
        // The other end is shifted by the same amount to keep the length: if this end goes from 0
        // to 5 and the other was at 5, that one goes to 10.
        setEnd(member, 1 - m_end, ends[1 - m_end] + (point - ends[m_end]));  // it follows in the next step
    }
    // The end can be set directly if there is no plane, if the plane is only computed from the
    // member, or if the point lies in the plane. Only a real sketch plane holds the member back.
    if (FamInstUtil::getSketchOrComputedPlaneParams(member, &origin, &normal, true) ||
        member->hasComputedSketchPlane() || std::abs(vecDot(point - origin, normal)) <= kVecTolerance) {
        // The check needs the member with its old end and the new point side by side, so it has to
        // come before setEnd.
        WarnIfTilted::postIfNeeded(*member, m_end, point);
        setEnd(member, m_end, point);
        return Err_Success;
    }
    // A curved member can leave its sketch plane only if that plane is level; in any other plane
    // the move is reported as a join error.
    if (!asKindOf<const GLine>(driver->getGeomCurve()) && !vecAlmostEqual(normal, {0, 0, 1}))
        return report(doc);
    // The end stays where it is for now. The callback carries the point and runs after execution,
    // together with the warning about leaving the sketch plane.
    doc->postAfterExecutionCallback(new DetachFromSketchPlaneCB(member->getId(), m_end, point), nullptr);
    return DetachFromSketchPlaneWarning(member->getId(), member->getAssocSketchPlaneId()).updateWarning(doc, true);
}
