// Set-backs of straight members. If both members are boxes, one ends where the other's box begins. For walls, and in
// old documents, the set-back is calculated from the angle and half the sections instead.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "FramingEnds/EndSetback.h"
#include "FramingEnds/SetbackInfo.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Reach.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>

namespace {

// Calculates how much to take off a member's end where it meets another element. computeSetback is
// the entry: it rejects unsuitable elements, then picks computeByBoxes or AngleMethod by the kind
// of the other element and the driver's version. The box way measures how deep the other box, or
// the solids of an upright post, lie inside the member; the angle way uses trigonometry on the two
// directions and half sections. Both give lengths along the member from its end, and both put
// kSmallest where there is nothing to take off.
constexpr double kTolerance = kVecTolerance, kSmallest = 2e-9;
// Lies below any real reach, so std::max can start from it, and a result still equal to it means
// that nothing was met.
constexpr double kNone = -1e30;

const GLine* getLine(const CurveDriver* driver) { return driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr; }

// ---- From the boxes ------------------------------------------------------------------------------------------------

// How far the other member's box reaches into the member, measured from the end.
double getReach(const StructMemberBox& member, const StructMemberBox& joined, int end) {
    // The first edge runs along the member from its start, the first two faces are its ends and
    // the other four its sides. Three passes follow because boxes can meet without a corner of one
    // lying inside the other.
    const double length = member.edges[0].approxLength();
    double reach = kNone;
    for (const XYZ& corner : joined.corners) {
        // Only the sides are tested, so a corner in front of the end counts too, with a negative
        // reach.
        const bool isWithinSection = std::all_of(member.faces + 2, member.faces + 6, [&](const Plane& side) {
            return side.signedDistance(corner) <= kTolerance;
        });
        if (isWithinSection)
            reach = std::max(reach, -member.faces[end].signedDistance(corner));
    }
    // The deepest point wins. With a length of 10 and a box crossing from 9.4 to 10.3, end 1 gets
    // 0.6 and -0.3, so the reach is 0.6.
    const auto visit = [&](double fromStart) { reach = std::max(reach, end == 0 ? fromStart : length - fromStart); };
    UV place;
    double param = 0.0;
    // Finds a box that is larger than the member's section, where the member's long edges pierce
    // its faces but none of its corners is within the section.
    for (int edge = 0; edge < 4; ++edge)
        for (const Plane& face : joined.faces)
            if (intersectPlaneWithLine(face, member.edges[edge], false, false, &place, &param) ==
                    IntersectionResult::Points &&
                face.getEnvelope().pntInside(place, kTolerance))
                visit(param);
    // Finds edges that pass through a side between the long edges. Only v is limited to the face:
    // u runs along the member and may lie beyond either end.
    for (const GLine& edge : joined.edges)
        for (int side = 2; side < 6; ++side) {
            const Plane& face = member.faces[side];
            const Envelope& envelope = face.getEnvelope();
            if (intersectPlaneWithLine(face, edge, true, false, &place) == IntersectionResult::Points &&
                place.v > envelope.getMin().v - kTolerance && place.v < envelope.getMax().v + kTolerance)
                visit(place.u);
        }
    return reach;
}

// Whether the solid is entirely below the bottom of the member or above its top.
bool isBelowOrAbove(const StructMemberBox& member, const Geometry& solid, const Trf& place) {
    // Sides with a level normal are skipped, so a solid that is merely beside the member is not
    // dropped. For a member whose bottom is at 9, a base plate from 0 to 0.1 has its low at -0.1
    // along the downward normal, which is 8.9 outside that side.
    return std::any_of(member.faces + 2, member.faces + 6, [&](const Plane& side) {
        const XYZ out = side.getNorm();
        const double low = solid.getReach(place.invert().mapVector(out)).low;
        return std::abs(out.z) > kTolerance && low + vecDot(place.getOrigin() - side.getOrigin(), out) > -kTolerance;
    });
}

// How far the solids of a post reach into the member, ignoring those at another height, such as a base plate. Uses
// solids because a round post approached at an angle begins further in than its box.
double getReachOfPost(const StructMemberBox& member, const FamilyInstance& post, int end) {
    const FamilySymbol* type = post.getComputedSymbol();
    Arr<const Geometry*> solids;
    Arr<Trf> places;
    if (type)
        parseForGeometryIn3d(type->getGRep(), &solids, &places);
    const XYZ inwards = end == 0 ? member.edges[0].getDirection() : -member.edges[0].getDirection();
    double reach = kNone;
    for (int i = 0; i < solids.size(); ++i) {
        // Takes the solid from its own coordinates through the type's to the document's.
        // Directions go the opposite way, through the inverse, before a solid is asked for its
        // reach.
        const Trf place = post.getTrf() * places[i];
        if (isBelowOrAbove(member, *solids[i], place))
            continue;
        const Reach own = solids[i]->getReach(place.invert().mapVector(inwards));
        if (!own.isEmpty())
            reach = std::max(reach, own.high + vecDot(place.getOrigin() - member.edges[0].getEnd(end), inwards));
    }
    // Still kNone if the type is missing or no solid counted; the caller then keeps the reach of
    // the box.
    return reach;
}

EndSetback computeByBoxes(const FamilyInstance& inst, const FamilyInstance& other, int end, int version) {
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const Family* family = inst.getFamInstFamily();
    StructMemberBox member, joined;
    // A mitred neighbour extends into the joint.
    const bool extended = family && family->getStructMaterialType() != StructuralMaterialType::Concrete &&
                          !structure.isMiterCandidate(&inst, end, true) &&
                          structure.isMiterCandidate(&other, getOtherEndAtJoin(&inst, end, other.getId()), true);
    if (getStructMemberBox(&inst, &member, false) || getStructMemberBox(&other, &joined, extended))
        return {};
    EndSetback result{getReach(member, joined, end), -1.0};
    // The solids can only reduce the reach. A round post of radius 0.5 centred on the end and met
    // at 45 degrees has a box edge 0.707 inside, but its solid reaches just 0.5.
    if (other.getStructType() == StructuralType::Column && !other.getCurveDriver() && result.solid > kTolerance)
        if (const double reach = getReachOfPost(member, other, end); reach > kNone)
            result.solid = std::min(result.solid, reach);
    const GLine* line = getLine(inst.getCurveDriver());
    // A reach longer than the member's line would leave nothing of it, so it is dropped. This must
    // precede the next step, or the stick would get that length as well.
    if (result.solid > kTolerance && line && result.solid > line->approxLength())
        result.solid = 0.0;
    // Copied before kSmallest is filled in, so a joint without a real reach keeps -1 here.
    if (result.solid > kTolerance && version > 0)
        result.stick = result.solid;
    // Replaces a reach of about zero and kNone. Other negative values stay: -0.3 means that the
    // other box begins 0.3 in front of the end.
    if (std::abs(result.solid) < kSmallest || result.solid <= kNone)
        result.solid = kSmallest;
    return result;
}

// ---- From the angle ------------------------------------------------------------------------------------------------

// A justified section is entirely on one side of the line, so it reaches either its full width or nothing to this side.
double justify(double half, bool isOnThatSide) { return isOnThatSide ? 2.0 * half : 0.0; }

// Works in the plane of the two directions, with each section reduced to its half extent in that
// plane. The curve driver of the instance must be a FamInstCurveDriver, since getOwnHalf uses it
// unchecked.
class AngleMethod {
public:
    AngleMethod(const FamilyInstance& inst, const GLine& line, const Element& other, int end)
        : m_inst(inst),
          m_line(line),
          m_other(asKindOf<const FamilyInstance>(&other)),
          m_wall(asKindOf<const VWall>(&other)),
          m_otherLine(getLine(other.getCurveDriver())),
          m_end(end) {}

    EndSetback compute(int version) {
        const XYZ inwards = m_end == 0 ? m_line.getDirection() : -m_line.getDirection();
        const XYZ theirs = getDirectionOfOther();
        XYZ along, across;
        // Splits the inward direction into a part along the other element and a part across it. A
        // part too short to become a unit vector shows that the two are square or parallel, and
        // must not be used as a direction afterwards.
        vecDecompose(inwards, theirs, &along, &across);
        const bool isSquare = vecUnit(&along) != Err_Success, isParallel = vecUnit(&across) != Err_Success;
        const double sine = isParallel ? 0.0 : vecDot(inwards, across);
        const double cosine = isSquare ? 0.0 : std::abs(vecDot(inwards, along));

        EndSetback result{kSmallest, -1.0};
        double theirHalf = 0.0, ownHalf = 0.0;
        if (!isParallel) {
            const double angle = vecAngle(getReferenceDirection(), across, theirs);
            theirHalf = getHalfSectionExtentAtAngle(m_other, m_wall, angle);
            // The stick takes the half extent before justification, so the order of these two
            // steps matters.
            if (theirHalf > kTolerance && version > 0)
                result.stick = theirHalf;
            theirHalf = justifyOther(theirHalf, angle);
        }
        if (!isParallel && !isSquare)
            ownHalf = getOwnHalf(inwards, along);
        // Parallel members leave here with kSmallest, before the divisions by the sine.
        if (std::abs(sine) <= kTolerance)
            return result;
        const double cotangent = cosine / std::abs(sine);
        // This is where the member's edge on the acute side leaves the other's section. At 45
        // degrees, with half extents of 0.25 for the member and 0.5 for the other, it is 0.25 +
        // 0.5 / 0.707 = 0.957.
        double length = cotangent * ownHalf + theirHalf / std::abs(sine);
        // The limit passed is how far along the other's line that same point lies, here 0.5 + 0.25
        // / 0.707 = 0.854. If the other stops after 0.6, the missing 0.254 times the cosine comes
        // off, leaving about 0.778.
        if (m_otherLine)
            length -=
                getPartBeyondEnd(inwards, theirs, along, isParallel, cotangent * theirHalf + ownHalf / std::abs(sine)) *
                cosine;
        result.solid = std::max(length, kSmallest);
        return result;
    }

private:
    // A round wall counts with its tangent at the member's end, other elements without a line as vertical.
    XYZ getDirectionOfOther() const {
        if (m_otherLine)
            return m_otherLine->getDirection();
        // Reached by curved walls and by elements without a straight line. A wall falls back to
        // vertical if its curve is missing or the projection fails.
        const CurveDriver* driver = m_wall ? m_wall->getCurveDriver() : nullptr;
        double param = 0.0;
        return driver && driver->getCurve() && !driver->getCurve()->projectPoint(m_line.getEnd(m_end), nullptr, &param)
                   ? driver->getCurve()->getTangent(param, false)
                   : XYZ(0, 0, 1);
    }
    // The zero from which the angle around the other element is measured. An instance without a
    // curve driver counts as vertical, so an upward direction would be parallel to its axis and it
    // supplies its own.
    XYZ getReferenceDirection() const {
        XYZ direction(0, 0, 1);
        if (m_other && m_other->getCurveDriver())
            getSectionUpDirection(m_other, &direction);
        else if (m_other)
            m_other->getRefDir(&direction);
        return direction;
    }
    double justifyOther(double half, double angle) const {
        const FamInstCurveDriver* driver = m_other ? m_other->getFamInstCurveDriver() : nullptr;
        // Near 0 or half a turn the section is met along its up direction, where horizontal
        // justification shifts nothing. Otherwise, with Right, an angle of three quarters of a
        // turn makes a half of 0.25 into 0.5, and a quarter turn makes it 0.
        const double turn = std::fmod(angle, std::numbers::pi);
        if (!driver || driver->getBeamHJustification() == BeamHJustification::Origin || turn <= kTolerance ||
            turn >= std::numbers::pi - kTolerance)
            return half;
        return justify(half,
                       (angle > std::numbers::pi) == (driver->getBeamHJustification() == BeamHJustification::Right));
    }
    double getOwnHalf(const XYZ& inwards, const XYZ& along) const {
        XYZ side, up;
        // Leaves the part of the other's direction that is square to this member, which points to
        // the acute side where the edges meet first.
        vecDecompose(along, inwards, nullptr, &side);
        getSectionUpDirection(&m_inst, &up);
        if (vecUnit(&side))
            return 0.0;
        const double half = getHalfSectionExtentAtAngle(&m_inst, nullptr, vecAngle(up, side, m_line.getDirection()));
        const BeamHJustification::Enum justification = m_inst.getFamInstCurveDriver()->getBeamHJustification();
        if (justification == BeamHJustification::Origin)
            return half;
        // Uses the line's own direction rather than the inward one, so the side stays the same for
        // both ends. With up along z and the line along x, Right puts the section on the positive
        // y side.
        const XYZ aside = vecCross(up, m_line.getDirection());
        return justify(half, vecDot(justification == BeamHJustification::Right ? aside : -aside, along) > 0);
    }
    // How far the member would extend past the end of the other.
    double getPartBeyondEnd(const XYZ& inwards, const XYZ& theirs, const XYZ& along, bool isParallel,
                            double limit) const {
        // Picks the end of the other towards which the member leans, because only there can the
        // other be too short to meet the member's edge.
        const XYZ way = m_otherLine->getEnd(vecDot(theirs, along) > 0 ? 1 : 0) - m_line.getEnd(m_end);
        XYZ normal, beside;
        if (isParallel)
            getSectionUpDirection(&m_inst, &normal);
        else if (vecCrossUnit(inwards, theirs, &normal))
            return 0.0;
        // Removes the offset square to the plane of both lines, so a difference in height between
        // them doesn't count as length.
        vecDecompose(way, normal, nullptr, &beside);
        return std::max(0.0, limit - vecLength(beside));
    }

    // This and the line are references, so the object must not outlive them; computeSetback uses
    // it as a temporary.
    const FamilyInstance& m_inst;
    const GLine& m_line;
    const FamilyInstance* m_other;
    const VWall* m_wall;
    // Null for a curved wall or a post without a driver, in which case nothing is deducted for the
    // other's end.
    const GLine* m_otherLine;
    const int m_end;
};

}  // namespace

EndSetback FamInstCurveDriver::computeSetback(const FamilyInstance* inst, int end, ElementId other) const {
    A_ASSERT(inst->getCurveDriver() == this);
    const Element* element = inst->getDocument()->getElement(other);
    const auto* wall = asKindOf<const VWall>(element);
    const auto* joined = asKindOf<const FamilyInstance>(element);
    if ((!wall && !joined) || (wall && !wall->isStructural_(false)))
        return {};
    const StructuralType::Enum type = joined ? joined->getStructType() : StructuralType::NonStructural;
    const bool isBox = type == StructuralType::Beam || type == StructuralType::Brace || type == StructuralType::Column;
    // A beam joined to a column uses boxes from version 3 on and angles at version 2. Walls and
    // instances of other structural types use angles at every version, which needs a straight line
    // in this driver.
    if (isBox && m_version >= 3)
        return computeByBoxes(*inst, *joined, end, m_version);
    const GLine* line = getLine(this);
    return line ? AngleMethod(*inst, *line, *element, end).compute(m_version) : EndSetback{};
}
