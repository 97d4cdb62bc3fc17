// Rules for what may be joined to what, and where. The host calls this before it joins elements that meet; nothing is
// changed here.
//
// Positions: 0 and 1 are the ends of the driving curve, 2 and 3 its sides. -2 means 2, except for the side of a
// boundary line, where a wall may end.
#define A_SOURCE "Elem\\CanAttachElements"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Formex/PlaneTools.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/EndSetback.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"
#include "Wallix/WallSpans.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// Whatever isn't 2 or 3 counts as an end, so a raw -2 would too. canAttachElementsAtEnds therefore
// turns a second position of -2 into 2 before its tests use it.
bool isEndPosition(int position) { return position != 2 && position != 3; }

// Transient elements count as dummies here, while the tests further down that call isDummy() on
// the element itself don't include them.
bool isDummy(const Element* element) { return element->isTransient() || element->isDummy(); }

// One of the two elements, cast to the class that matters.
struct Side {
    // The fields are initialised in the order they are declared, and each cast relies on those
    // above it, so keep the order. At most one of wall, curve and instance is set, and framing is
    // set only along with instance.
    const Element* element;
    const VWall* wall = asKindOf<const VWall>(element);
    const CurveElem* curve = wall ? nullptr : asKindOf<const CurveElem>(element);
    const FamilyInstance* instance = wall || curve ? nullptr : asKindOf<const FamilyInstance>(element);
    const StructCurveDriverBase* framing = instance ? instance->getStructCurveDriverBase() : nullptr;
    bool isOfStructure = DLLAccess_Trussel::getInstance().isCurveElement(element);

    explicit Side(const Element* element) : element(element) {}

    bool isBoundary() const { return curve && (curve->isRoomBoundary() || curve->isAreaBoundary()); }
    bool isKeyed() const { return curve && curve->isKeyed(); }
    bool isCurveDriven() const { return isOfStructure || (instance && instance->getCurveDriver()); }
    // A wall carries loads only if it is structural. canOthersMeet compares heights itself when
    // this holds for both elements, and otherwise leaves the decision to Loadwise.
    bool carriesLoads() const { return framing || isOfStructure || (wall && wall->isStructural_(false)); }
    bool is(StructuralType::Enum type) const { return instance && instance->getStructType() == type; }
};

// A panel of a curtain wall isn't joined to curtain walls.
bool isPanelInCurtainWall(const VWall& panel, const VWall& wall) {
    return wall.hasCurtainWallType_() && panel.isHostPanel_(false);
}

// The owner ids are compared only once both calls have confirmed a panel, so two ordinary walls
// with unset ids don't pass as panels of one wall.
bool arePanelsOfSameWall(const VWall& a, const VWall& b) {
    ElementId ofA, ofB;
    return a.isHostPanel_(false, &ofA) && b.isHostPanel_(false, &ofB) && ofA == ofB;
}

// ---- Whether they can be joined at all ---------------------------------------------------------------------------

bool allowsAutojoinTypes(const CurveElem* a, const CurveElem* b) {
    const UserElemCurveData* ofA = a ? a->getUserData() : nullptr;
    const UserElemCurveData* ofB = b ? b->getUserData() : nullptr;
    if (!ofA && !ofB)
        return true;
    // -1 stands for a curve without user data and passes the tests against 0, whereas a 0 on
    // either side refuses the pair. If typeA is 2, typeB must be 2 as well, so a partner without
    // data (-1) is refused.
    const int typeA = ofA ? ofA->autojoinType() : -1, typeB = ofB ? ofB->autojoinType() : -1;
    return typeA != 0 && typeB != 0 && ((typeA != 2 && typeA != 3) || typeB == typeA);
}

// Both curves must be level lines or neither, and both must belong to the same sketch. Differing
// owner views matter only when both curves are specific to a view.
bool canPlainCurvesMeet(const CurveElem& a, const CurveElem& b) {
    if (a.isLevelLine() != b.isLevelLine() || a.getSketchAnyId() != b.getSketchAnyId() ||
        (a.getOwnerDBViewId() != b.getOwnerDBViewId() && a.isElementViewSpecific() && b.isElementViewSpecific()))
        return false;
    // Without a sketch plane there is nothing geometric to compare, so the shared sketch has to
    // justify the join. The ids were found equal above, so testing one of them for validity is
    // enough.
    if (!a.getSketchPlaneId().isValid())
        return !b.getSketchPlaneId().isValid() && a.getSketchAnyId().isValid();
    // Two different sketch plane elements can still describe the same plane, so the planes
    // themselves are compared when the ids differ.
    return a.getSketchPlaneId() == b.getSketchPlaneId() ||
           (a.getSketchPlane() && b.getSketchPlane() && sketchPlanesAreSame(a.getSketchPlane(), b.getSketchPlane(), 1));
}

// Walls on different levels must overlap by more than their corners.
bool canWallsMeet(const VWall& a, const VWall& b) {
    if (!a.getBaseLevelId().isValid() || !b.getBaseLevelId().isValid())
        return false;
    // A dummy wall on the same base level as its partner is accepted here, before the heights and
    // elemsCoexist are looked at.
    if ((a.isDummy() || b.isDummy()) && a.getBaseLevelId() == b.getBaseLevelId())
        return true;
    if (!elemsCoexist(&a, &b))
        return false;
    // This is half the average width of the two walls: widths of 1.0 and 0.6 give 0.4.
    const double margin = 0.25 * (a.getWidth() + b.getWidth());
    double ofA[2], ofB[2];
    a.getZSpan(ofA, a.isDummy() ? 10 * margin : 0.0);
    b.getZSpan(ofB, b.isDummy() ? 10 * margin : 0.0);
    // The required overlap is capped at half the height of the lower wall, or a wall that is low
    // compared with its width could not meet anything. With a margin of 0.4, a wall from 0 to 10
    // meets one that starts at 9.5, since 9.6 > 9.5, but not one that starts at 9.7.
    const double overlap = std::min(margin, 0.5 * std::min(ofA[1] - ofA[0], ofB[1] - ofB[0]));
    return ofA[0] > ofB[0] ? ofB[1] - overlap > ofA[0] : ofA[1] - overlap > ofB[0];
}

// A dummy is judged by its level alone. For other elements the level must exist, because its
// elevation is the height at which Zonara looks for the boundary.
bool canMeetBoundary(const CurveElem& boundary, const Element& other) {
    if (other.isDummy())
        return boundary.getAssocLevelId() == other.getAssocLevelId();
    const auto* level = boundary.getDocument()->getElementAs<Level>(boundary.getAssocLevelId());
    return level && DLLAccess_Zonara::getInstance().isBoundaryAt(&other, level->getElevation(), 0.0, false);
}

// Returns true if the plane was found; false makes canCurveDrivenMeet refuse the pair. A column
// has no usable plane against an element of a structure, which rules out that pairing.
bool getPlaneOf(const Side& side, const Side& other, XYZOut origin, XYZOut normal) {
    if (side.instance)
        return !(other.isOfStructure && side.is(StructuralType::Column)) &&
               !FamInstUtil::getSketchOrComputedPlaneParams(side.instance, origin, normal, false);
    // An element that hosts the other instance isn't joined to it.
    if (other.instance && other.instance->getHostId() == side.element->getId())
        return false;
    // This call takes the normal before the origin, the reverse of the order used for instances
    // above.
    DLLAccess_Trussel::getInstance().getPlaneOfCurveElement(side.element, normal, origin);
    return true;
}

// Elements driven by a curve: each joins its own kind, and beams join columns. Both must be in the same plane.
bool canCurveDrivenMeet(const Side& a, const Side& b) {
    if (a.isOfStructure && b.isOfStructure)
        return false;
    // Instances of different structural types are refused, except for a beam with a column in
    // either order.
    if (a.instance && b.instance && a.instance->getStructType() != b.instance->getStructType() &&
        !(a.is(StructuralType::Beam) && b.is(StructuralType::Column)) &&
        !(a.is(StructuralType::Column) && b.is(StructuralType::Beam)))
        return false;
    if (!elemsCoexist(a.element, b.element))
        return false;
    const auto isUpright = [](const Side& side) {
        return side.is(StructuralType::Column) && !side.instance->isSlantedColumnThatIsActuallySlanted();
    };
    // Exactly one of the two is upright here. Two upright columns, or two instances of which
    // neither is upright, go on to the comparison of planes.
    if (a.instance && b.instance && isUpright(a) != isUpright(b))
        return true;  // a line is in every plane through its axis
    XYZ originA, normalA, originB, normalB;
    return getPlaneOf(a, b, &originA, &normalA) && getPlaneOf(b, a, &originB, &normalB) &&
           std::fabs(planePlaneDist(originA, normalA, originB, normalB)) <= kVecTolerance;
}

struct Heights {
    double low, high;
};

// Empty for elements without a height. `isUnknown`: the type has no bounding box, so the instance may meet anything.
std::optional<Heights> getHeights(const Side& side, bool* isUnknown) {
    // An instance without a computed symbol gives no heights and leaves isUnknown alone, so
    // canOthersMeet refuses it. A missing bounding box sets isUnknown, which makes canOthersMeet
    // accept the pair.
    if (side.instance) {
        const FamilySymbol* type = side.instance->getComputedSymbol();
        XYZ low, high;
        if (!type)
            return std::nullopt;
        if (!type->getBBox(&low, &high)) {
            *isUnknown = true;
            return std::nullopt;
        }
        // The box of the type is in the type's own coordinates, so it has to go through the
        // instance's transform before its z values can be compared with those of other elements.
        Outline box(low, high);
        box.transform(side.instance->getTrf());
        return Heights{box.getMin().z, box.getMax().z};
    }
    double span[2];
    // getZSpan returns an error code, so zero means success. If it fails, the wall goes on to the
    // driver test below instead of using an unfilled span.
    if (side.wall && !side.wall->getZSpan(span))
        return Heights{span[0], span[1]};
    const CurveDriver* driver = side.isOfStructure ? side.element->getCurveDriver() : nullptr;
    if (!driver || !driver->getCurve())
        return std::nullopt;
    // Only the heights of the two ends count, and they are sorted because the curve may run
    // downwards.
    const double start = driver->getCurve()->getEnd(0).z, end = driver->getCurve()->getEnd(1).z;
    return Heights{std::min(start, end), std::max(start, end)};
}

bool canOthersMeet(const Side& a, const Side& b) {
    if (!elemsCoexist(a.element, b.element))
        return false;
    if (!a.carriesLoads() || !b.carriesLoads())
        return DLLAccess_Loadwise::getInstance().canAttach(a.element, b.element);
    bool isUnknown = false;
    const std::optional<Heights> ofA = getHeights(a, &isUnknown);
    // The second element is looked at only if the first has heights. If the first has none, the
    // result depends on isUnknown alone.
    const std::optional<Heights> ofB = ofA ? getHeights(b, &isUnknown) : std::nullopt;
    // The slack lets elements that merely touch be joined: heights of 0 to 10 and 10 to 20 meet
    // here, whereas canWallsMeet asks for a real overlap.
    const double slack = 5 * TessEpsCntrl().getVertexEps();
    return isUnknown || (ofA && ofB && ofB->low - slack <= ofA->high && ofA->low - slack <= ofB->high);
}

// ---- Where they can be joined ------------------------------------------------------------------------------------

bool hasEndAt(const Side& side, int position) {
    // A closed or otherwise unbounded curve has no ends to join at, but its sides remain
    // available. Elements without a driver or curve pass and are left to the later tests.
    const CurveDriver* driver = side.element->getCurveDriver();
    return !isEndPosition(position) || !driver || !driver->getCurve() || driver->getCurve()->isBounded();
}

// Whether something other than `other` already holds the end. A beam on top of its post can still be joined to others
// there.
bool isHeld(const Side& side, int position, const Side& other) {
    // An end that is free, or already attached to this same partner, isn't held, so checking an
    // existing join again doesn't refuse it.
    if (!side.framing || !side.framing->isStructJoinedAtEnd(side.instance, position, true) ||
        side.framing->isAttachedAtEndTo(position, other.element->getId()))
        return false;
    bool liesOnPost = false;
    for (const ElementId id : side.instance->getCarriers(position)) {
        const auto* post = side.element->getDocument()->getElementAs<FamilyInstance>(id);
        // A carrier holds the end unless the side is a beam, the carrier is a column, and the beam
        // passes above or below it. One such holder settles the matter, whatever the other
        // carriers are.
        if (post && (!side.is(StructuralType::Beam) || post->getStructType() != StructuralType::Column ||
                     !passesAboveOrBelow(*side.instance, position, *post)))
            return true;
        liesOnPost |= post != nullptr;
    }
    // Reached when no carrier holds the end. If the beam lies on a post, the end is still open; if
    // no family instance was found among the carriers, the end is joined to something else and
    // counts as held.
    return !liesOnPost;
}

// Framing ends at walls, but a wall never ends at framing. An end that is already held can't be joined to anything
// else.
bool canEndAt(const Side& side, int position, const Side& other) {
    if (side.wall)
        return !other.framing || !isEndPosition(position);
    if (!side.framing)
        return true;
    if (other.framing)
        return !isEndPosition(position) || !isHeld(side, position, other);
    // Against a wall, a held end matters only for beams and columns; other types of framing are
    // accepted.
    const bool isBeamOrColumn = side.is(StructuralType::Beam) || side.is(StructuralType::Column);
    return !other.wall || !isBeamOrColumn || !isHeld(side, position, other);
}

// Trusses end at the sides of framing and walls.
bool endsAtSide(const Side& truss, int position, const Side& other, int otherPosition) {
    // The test works in one direction, so canAttachElementsAtEnds calls it twice with the sides
    // swapped.
    return truss.isOfStructure && !other.isOfStructure && (other.framing || other.wall) && isEndPosition(position) &&
           !isEndPosition(otherPosition);
}

// A truss is joined only through its members.
bool canTrussMembersMeet(const Side& a, int positionA, const Side& b, int positionB) {
    // Both instances must be set; the caller makes sure of it by testing framing on both sides
    // first.
    const bool isA = a.instance->isTrussMember(), isB = b.instance->isTrussMember();
    if ((!isA && !isB) || (isA && b.instance->isCurveDrivenColumn()) || (isB && a.instance->isCurveDrivenColumn()))
        return true;
    // A truss rests on its supports; the supports don't end at the truss.
    const auto carriesTrussOf = [](const Side& carrier, const Side& member) {
        // The host of a truss member is the truss, so this asks whether the carrier is among the
        // elements that the truss counts as its own.
        return DLLAccess_Trussel::getInstance().isMemberOfHost(
            member.element->getDocument()->getElement(member.instance->getHostId()), carrier.element->getId());
    };
    // End to end, both must be members of the same truss. A member and an ordinary beam are
    // refused here, though one may still end at the side of the other.
    if (isEndPosition(positionA) && isEndPosition(positionB))
        return isA && isB && a.instance->getHostId() == b.instance->getHostId();
    // Here the end of a meets the side of b. It is refused if b belongs to a truss that a
    // supports, since the support would then end at the truss. The return below does the same with
    // the roles swapped, and accepts side against side.
    if (isEndPosition(positionA))
        return !isB || !carriesTrussOf(a, b);
    return !isEndPosition(positionB) || !isA || !carriesTrussOf(b, a);
}

bool canBeamsMeet(const Side& a, int positionA, const Side& b, int positionB) {
    constexpr double kTolerance = 0.10416666666666666;
    const auto reaches = [](const Side& beam, int position, const Side& other) {
        // Only an end has to reach the other beam; a position along the side passes without a
        // test.
        return !isEndPosition(position) ||
               FamInstUtil::doesEndZSpanIntersectBBox(beam.instance, position, other.element, kTolerance, nullptr);
    };
    // Concrete joists may run into girders at a different height, and keep their own.
    const auto isAtLine = [](const Side& beam, int position, const Side& other, int otherPosition) {
        // The height test applies just where an end meets a side and both beams have their join
        // geometry cleaned. Other combinations are left to the reaches test.
        if (!isEndPosition(position) || isEndPosition(otherPosition) ||
            !StructJoinCleanup::shouldHaveJoinGeometryCleaned(beam.instance) ||
            !StructJoinCleanup::shouldHaveJoinGeometryCleaned(other.instance))
            return true;
        const XYZ at = beam.instance->getCurveDriver()->getCurve()->getEnd(position);
        XYZ foot;
        // closestPoint returns an error code, so a failed projection accepts the pair. Otherwise
        // the heights may differ by the tolerance: an end at 10.0 over a line at 10.1 passes, but
        // over a line at 10.2 it doesn't.
        return other.instance->getCurveDriver()->getCurve()->closestPoint(at, &foot) ||
               std::fabs(at.z - foot.z) <= kTolerance;
    };
    // Both helpers are asked in both directions, since either beam may be the one that ends. Beams
    // of a joist system are also refused end to end, but may end at the side of another beam.
    return isAtLine(a, positionA, b, positionB) && isAtLine(b, positionB, a, positionA) && reaches(a, positionA, b) &&
           reaches(b, positionB, a) &&
           !(isEndPosition(positionA) && isEndPosition(positionB) &&
             (a.instance->isJoistSystemBeam() || b.instance->isJoistSystemBeam()));
}

// Gives a line a small height so that it can be compared like a wall. At the base of a wall both
// ranges start at the same z, and a range without height could then fail the overlap test in
// doHeightsMeet.
void makeLevelZInterval(double z, Arr<ZSpan>* spans) {
    constexpr double kHeight = 0.026041666666666668;
    if (A_ASSERT(spans))
        *spans = {{z, z + kHeight}};
}

const Level* getLevelOf(const Side& side) {
    return side.curve ? side.curve->getDocument()->getElementAs<Level>(side.curve->getAssocLevelId()) : nullptr;
}

// Describes the partner whose end meets a wall. A wall brings its own data; another element gets a
// very small width derived from the vertex tolerance.
WideCurveDriver getWideDriver(const Side& side) {
    WideCurveDriver driver;
    if (side.wall)
        driver.set(side.wall);
    else
        driver.set(side.element, side.element->getCurveDriver(), 10 * TessEpsCntrl().getVertexEps());
    return driver;
}

// The height range of the element next to its partner. Fails if it can't be determined.
Err getZSpans(const Side& side, const Side& partner, int partnerPosition, Arr<ZSpan>* spans) {
    if (!side.wall) {
        const Level* level = getLevelOf(side);
        makeLevelZInterval(level ? level->getElevation() : 0.0, spans);
        return Err_Success;
    }
    // Where the partner ends at this wall, the spans are those found for that end of the partner.
    // Where it is met at its side, the spans of the whole wall are used.
    return isEndPosition(partnerPosition)
               ? findJoinTargetZSpans(getWideDriver(partner), partnerPosition, side.wall, spans)
               : computeZSpans(side.wall, spans);
}

bool doHeightsMeet(const Side& a, int positionA, const Side& b, int positionB) {
    Arr<ZSpan> ofA, ofB;
    // Each call gets the position of the partner, not of the element measured, hence positionB for
    // a and positionA for b. A failure on either side refuses the join.
    if (getZSpans(a, b, positionB, &ofA) || getZSpans(b, a, positionA, &ofB)) {
        A_WARN_SEVERITY(5, "Cannot determine span(s) in archCanAttachElementsAtEnds.");
        return false;
    }
    const double tolerance = TessEpsCntrl().getShortCurveEps();
    // A wall can have several spans, and one overlapping pair is enough. The range that starts
    // lower must reach past the start of the other by more than the tolerance, so walls that only
    // touch don't meet.
    const bool meet = std::any_of(ofA.begin(), ofA.end(), [&](const ZSpan& spanA) {
        return std::any_of(ofB.begin(), ofB.end(), [&](const ZSpan& spanB) {
            return spanA.first > spanB.first ? spanB.second - tolerance > spanA.first
                                             : spanA.second - tolerance > spanB.first;
        });
    });
    // When two walls meet at the side of b, overlapping spans aren't enough; the wall that is
    // attached there is checked once more against b.
    return meet && (isEndPosition(positionB) || !a.wall || !b.wall ||
                    !wallDoNotOverlapWithAttachedWall(a.wall, positionA, b.wall));
}

// Walls, and the boundary lines of rooms and areas.
bool canWallsAndBoundariesMeet(const Side& a, int positionA, const Side& b, int givenB) {
    const int positionB = givenB == -2 ? 2 : givenB;
    const bool isCurveA = a.isBoundary() || a.isKeyed(), isCurveB = b.isBoundary() || b.isKeyed();
    // Pairs with any other kind of element have passed their own tests in canAttachElementsAtEnds
    // by now, so they are accepted.
    if ((!a.wall && !isCurveA) || (!b.wall && !isCurveB))
        return true;
    if (a.isKeyed() || b.isKeyed()) {
        if (!a.isKeyed() || !b.isKeyed() || a.curve->getJoinKey() != b.curve->getJoinKey())
            return false;
    } else if ((a.wall && isCurveB && isEndPosition(positionA) && !isEndPosition(positionB) && givenB != -2) ||
               (b.wall && isCurveA && isEndPosition(positionB) && !isEndPosition(positionA))) {
        return false;
    }
    if (isCurveA && isCurveB) {
        const ElementId levelA = a.curve->getAssocLevelId(), levelB = b.curve->getAssocLevelId();
        // A missing level on either line counts as a match; two valid levels must be equal.
        return !levelA.isValid() || !levelB.isValid() || levelA == levelB;
    }
    // Without a level the line has no height to compare, so the pair is accepted before getZSpans
    // would fall back to an elevation of 0.
    if ((isCurveA && !getLevelOf(a)) || (isCurveB && !getLevelOf(b)))
        return true;
    return doHeightsMeet(a, positionA, b, positionB);
}

}  // namespace

// The order of the tests matters: each return settles one kind of pair, and the later ones rely on
// those kinds being gone. Null elements are refused here, as are elements that differ in family id
// or unplaced owner.
bool DLLAccess_TarnholdImpl::canAttachElements(const Element* first, const Element* second, bool ignoreDummyState) {
    if (!first || !second || first->getFamilyId() != second->getFamilyId() ||
        first->getUnplacedOwnerId_() != second->getUnplacedOwnerId_() ||
        (!ignoreDummyState && isDummy(first) != isDummy(second)))
        return false;
    const Side a(first), b(second);
    if (a.wall && b.wall && (isPanelInCurtainWall(*a.wall, *b.wall) || isPanelInCurtainWall(*b.wall, *a.wall)))
        return false;
    const bool hasBoundary = a.isBoundary() || b.isBoundary();
    // A wall is joined to a curve only if a room or area boundary is involved.
    if ((!hasBoundary && (a.wall || b.wall) && (a.curve || b.curve)) || !allowsAutojoinTypes(a.curve, b.curve))
        return false;
    // This comes before the tests for plain curves and boundaries, so a keyed curve is judged by
    // its key and level alone.
    if (a.isKeyed() || b.isKeyed())
        return a.isKeyed() && b.isKeyed() && a.curve->getJoinKey() == b.curve->getJoinKey() &&
               a.curve->getAssocLevelId() == b.curve->getAssocLevelId();
    if (!hasBoundary && a.curve && b.curve)
        return canPlainCurvesMeet(*a.curve, *b.curve);
    if (a.wall && b.wall)
        return canWallsMeet(*a.wall, *b.wall);
    // If both are boundaries, the first one supplies the level and the second is tested against
    // it.
    if (hasBoundary)
        return a.isBoundary() ? canMeetBoundary(*a.curve, *second) : canMeetBoundary(*b.curve, *first);
    return a.isCurveDriven() && b.isCurveDriven() ? canCurveDrivenMeet(a, b) : canOthersMeet(a, b);
}

// Both elements must be non-null, because hasEndAt dereferences them. The conditions of
// canAttachElements, such as coexistence and matching levels, aren't all repeated here.
bool DLLAccess_TarnholdImpl::canAttachElementsAtEnds(const Element* first, int firstPosition, const Element* second,
                                                     int givenSecond) {
    const Side a(first), b(second);
    const int secondPosition = givenSecond == -2 ? 2 : givenSecond;
    if (!hasEndAt(a, firstPosition) || !hasEndAt(b, secondPosition) || (a.wall && a.wall->isStackedWall()) ||
        (b.wall && b.wall->isStackedWall()))
        return false;
    if (a.wall && b.wall &&
        (arePanelsOfSameWall(*a.wall, *b.wall) || isPanelInCurtainWall(*a.wall, *b.wall) ||
         isPanelInCurtainWall(*b.wall, *a.wall)))
        return false;
    // Each element is asked about its own position with the other as partner, since walls and
    // framing follow different rules about which may end at which.
    if (!canEndAt(a, firstPosition, b) || !canEndAt(b, secondPosition, a))
        return false;
    if (a.framing && b.framing) {
        if (!canTrussMembersMeet(a, firstPosition, b, secondPosition))
            return false;
        // Two beams get their final answer here. Other pairs of framing go on, and if neither is
        // of a structure, canWallsAndBoundariesMeet accepts them because they are neither walls
        // nor lines.
        if (a.is(StructuralType::Beam) && b.is(StructuralType::Beam))
            return canBeamsMeet(a, firstPosition, b, secondPosition);
    }
    if (a.isOfStructure || b.isOfStructure)
        return endsAtSide(a, firstPosition, b, secondPosition) || endsAtSide(b, secondPosition, a, firstPosition);
    // The position is passed as it was given, because the exception for -2 would be lost if it had
    // already been turned into 2.
    return canWallsAndBoundariesMeet(a, firstPosition, b, givenSecond);
}
