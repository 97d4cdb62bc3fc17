// Builds the shape against which one end of a concrete member is cut, either a single face or a
// solid. ConcreteTarget first finds up to two neighbours of the end, then lets walls complete the
// target or drop out, and finally takes the path for a pair of members or the one for a member
// beside others. The neighbours are shared state that these steps replace or clear, so their order
// matters. The target, the setback and the tag counter belong to the caller and are filled along
// the way.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/ConcreteJoinTarget.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/CornerPrism.h"
#include "JoinCleanup/FarSideSolid.h"
#include "JoinCleanup/JoinNeighbours.h"
#include "JoinCleanup/JoinSetback.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/JoinSolids.h"
#include "JoinCleanup/MiterCut.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "JoinCleanup/WallExtensionSolids.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using BeamJoinType = ConcreteJoinGStep::BeamJoinType;

constexpr double kDegree = std::numbers::pi / 180;
const XYZ kUp(0, 0, 1);

// Projects the direction to plan, unless it is vertical.
bool flatten(XYZ* direction) {
    // (3,0,4) becomes (1,0,0), while (0,0,2) keeps its z and becomes (0,0,1). The result is false
    // if no unit vector can be made.
    if (std::hypot(direction->x, direction->y) > kVecTolerance)
        direction->z = 0;
    return !vecUnit(direction);
}
bool isUpright(const XYZ& direction) { return std::hypot(direction.x, direction.y) <= kVecTolerance; }

// Serves a single call of build(), because the neighbours are changed on the way. It refers to the
// array of joined elements without copying it, so that array must outlive the object.
class ConcreteTarget {
public:
    ConcreteTarget(const FamilyInstance* member, int end, BeamJoinType joinType, const Arr<EndInfo>& joined,
                   Geometry* target, double* setback, int* tagCounter)
        : m_member(member),
          m_end(end),
          m_joinType(joinType),
          m_joined(joined),
          m_target(target),
          m_setback(setback),
          m_tagCounter(tagCounter) {}

    Err build() {
        // The position in the joint decides the role of the member, so everything else depends on
        // it.
        if (getElemIndexInEndInfoList(m_member->getId(), m_joined, &m_ownIndex))
            return A_WARNED(Err_Failure, "The beam is not in the geom end infos");
        if (const Err err = findNeighbours())
            return err;
        bool isWall = false;
        // The result only counts if the flag is set. Otherwise the walls have been removed from
        // the neighbours and the members decide.
        if (const Err err = buildAtWall(&isWall); isWall)
            return err;
        // Clears neighbours that are neither walls nor members. If this leaves no first neighbour,
        // the build fails and the end stays as it is.
        for (MetNeighbour* neighbour : {&m_first, &m_second})
            if (!neighbour->getMember())
                *neighbour = MetNeighbour();
        if (!m_first || !getCurveDirectionAtEnd(m_member, m_end, &m_direction, true))
            return Err_Failure;
        // In an open joint, even the first two members are treated like the others as long as a
        // second neighbour is left. If it has dropped out, they are handled as a pair.
        return m_ownIndex < 2 && !(m_joinType == BeamJoinType::Open && m_second) ? buildForTwo() : buildForThird();
    }

private:
    // ---- Neighbours that count
    MetNeighbour getNeighbour(int index) const {
        // Callers rely on an empty neighbour for an index outside the joint, for example when they
        // ask for the one after the last.
        if (index < 0 || index >= m_joined.size())
            return {};
        const EndInfo& info = m_joined[index];
        const Element* element = m_member->getDocument()->getElement(info.getElementId());
        return element ? MetNeighbour{element, info.getEnd(), index} : MetNeighbour();
    }
    // The first two members of a joint are cut by each other, whatever else ends there. All others are cut by their
    // neighbours on either side.
    Err findNeighbours() {
        if (m_ownIndex < 2 && !(m_joinType == BeamJoinType::Open && m_joined.size() >= 3)) {
            // Maps 0 to 1 and 1 to 0. If the other one is a wall, the third element is fetched
            // too, so that buildAtWall can prefer a member to it.
            m_first = getNeighbour(1 - m_ownIndex);
            if (m_first.getWall() && m_joined.size() > 2)
                m_second = getNeighbour(2);
            return Err_Success;
        }
        int first = -1, second = -1;
        findJoinNeighbourIndices(m_member, m_joined, m_end, &first, &second, &m_hasOpenSide);
        m_first = getNeighbour(first);
        m_second = getNeighbour(second);
        if (!m_first || !m_second)
            return Err_InvalidInput;
        // Both sides may lead to the same end. It is then kept once, as the first neighbour.
        if (m_first.element == m_second.element && m_first.end == m_second.end)
            m_second = MetNeighbour();
        return Err_Success;
    }

    // ---- Walls
    // Members take precedence over walls that only end at the joint. `isDone`: the target is complete, or can't be
    // built.
    Err buildAtWall(bool* isDone) {
        const VWall *firstWall = m_first.getWall(), *secondWall = m_second.getWall();
        *isDone = true;
        if (firstWall && secondWall)
            return buildWallExtensionSolids(m_member, m_end, firstWall, m_first.end, secondWall, m_second.end, m_target,
                                            m_setback, m_tagCounter);
        // A wall decides if the joint lies on its side or if it is the only neighbour. The order
        // of these tests matters: the case of two walls has been dealt with above.
        if (firstWall && (m_first.isSide() || !m_second))
            return buildWallJoinTargetGeom(m_first, m_second);
        if (secondWall && m_second.isSide())
            return buildWallJoinTargetGeom(m_second, m_first);
        // The wall only ends here, so the member moves up into its place. The later steps expect
        // the neighbour that counts in m_first.
        if (firstWall)
            m_first = m_second;
        if (firstWall || secondWall)
            m_second = MetNeighbour();
        *isDone = false;
        return Err_Success;
    }

    // One wall, and possibly a member.
    Err buildWallJoinTargetGeom(const MetNeighbour& wall, const MetNeighbour& other) {
        // Must come first, because the solids of the wall and of the other member both use the
        // setback.
        if (computeJoinSetback(m_member, m_end, wall.element, wall.end, m_setback))
            return Err_Failure;
        const CurveDriver *driver = m_member->getCurveDriver(), *wallDriver = wall.element->getCurveDriver();
        XYZ point, own, along, others;
        if (driver->getControlPnt(m_end, &point) || driver->getTangAtControl(m_end, &own, true, true) ||
            wallDriver->getTangAtPntProj(point, &along, true, nullptr))
            return Err_Failure;
        // Starts as the own direction, so that without another member the test for parallel
        // directions below leaves `second` empty.
        others = own;
        if (other && other.element->getCurveDriver())
            other.element->getCurveDriver()->getTangAtPntProj(point, &others, true, nullptr);
        const auto areParallelInPlan = [](XYZ a, XYZ b) { return vecsAreParallel({a.x, a.y, 0}, {b.x, b.y, 0}) != 0; };
        const MetNeighbour second = areParallelInPlan(own, others) ? MetNeighbour() : other;
        // The member runs along the wall in plan. The other member stops it if there is one that
        // isn't parallel too, otherwise a face across its end does.
        if (areParallelInPlan(own, along)) {
            if (second)
                return buildFarSide(second, *m_setback, m_target);
            // The tangent is reversed at end 1 so that it points into the member at either end.
            XYZ inward = m_end == 0 ? own : -own;
            if (!isUpright(inward))
                inward.z = 0;
            return addEndFace(m_member, m_end, inward, m_target);
        }
        const Err err = sweepWallExtensionSolid(m_member, m_end, wall.getWall(), wall.end, *m_setback, m_target,
                                                m_tagCounter, false);
        if (err || !second.getMember())
            return err;
        // The end has to clear both the wall and the other member, so the two solids are united.
        return combineWithTarget(m_target, BooleanOperation::Union,
                                 [&](Geometry* solid) { return buildFarSide(second, *m_setback, solid); });
    }

    // ---- Two members
    Err buildForTwo() {
        XYZ flat = m_direction;
        if (!flatten(&flat))
            return Err_Failure;
        // At a column the end gets a plain face. This comes before findDirection, since the
        // direction of the column isn't needed.
        if (m_first.getMember()->getStructType() == StructuralType::Column)
            return addEndFace(m_member, m_end, flat, m_target);
        if (!m_first.findDirection(m_member, m_end))
            return Err_Failure;
        XYZ theirs = m_first.direction;
        if (vecsAreParallel(m_direction, theirs))
            return addEndFace(m_member, m_end, flat, m_target);
        // The corner types below need two ends that meet. Where the joint is on the side of the
        // neighbour, the member can only stop there.
        if (m_first.isSide() || m_joinType == BeamJoinType::Square || m_joinType == BeamJoinType::Open)
            return buildAtFarSide();
        if (m_joinType == BeamJoinType::Mitre) {
            // Only two level members get a mitre face. If either slopes, the member stops at the
            // other one as in a square joint.
            const bool areLevel = std::fabs(m_direction.z) <= kVecTolerance && std::fabs(theirs.z) <= kVecTolerance;
            return areLevel ? buildEndJoinTargetFace(m_ownIndex, m_member, m_end, m_joined, m_target, m_first.index)
                            : buildAtFarSide();
        }
        // Other types have no target, so the end stays as it is. `theirs` is only flattened from
        // here on; the tests above need its slope.
        if (m_joinType != BeamJoinType::Sharp || !flatten(&theirs))
            return Err_NotApplicable;
        return m_ownIndex == 0 ? buildLeaderOfSharpCorner(flat, theirs) : buildFollowerOfSharpCorner(flat, theirs);
    }

    Err buildAtFarSide() {
        if (computeJoinSetback(m_member, m_end, m_first.element, m_first.end, m_setback))
            return Err_Failure;
        return buildFarSide(m_first, *m_setback, m_target, {.mayBeFace = true});
    }

    // The leader extends to the outer edge of the other.
    Err buildLeaderOfSharpCorner(const XYZ& own, const XYZ& theirs) {
        Err err = Err_Success;
        const double offset =
            getCornerIntersectionOffset({m_member, m_end, own}, {m_first.getMember(), m_first.end, theirs}, &err);
        if (err)
            return err;
        // `own` points into the member, so a negative offset moves the face outwards. With the end
        // at x = 0, the direction (1,0,0) and an offset of -0.5, the plane is at x = -0.5 and its
        // normal points away from the member.
        const XYZ point = GeomPosUtil::getInsertionCurve(m_member->getCurveDriver())->getEnd(m_end) + offset * own;
        m_target->acquireFace(Owner<Face>(new Face(Owner<Surface>(new Plane(-own, point)), true)));
        return Err_Success;
    }

    Err buildFollowerOfSharpCorner(const XYZ& own, const XYZ& theirs) {
        if (computeJoinSetback(m_member, m_end, m_first.element, m_first.end, m_setback))
            return Err_Failure;
        *m_setback += 250 * TessEpsCntrl().getVertexEps();
        const double corner = getAngleInPlan(own, theirs);
        // At 60 degrees the corner is sharp, at 90 it isn't. At 88 it is only sharp if the
        // neighbour isn't straight, because for a straight one the limit is 86.
        const bool isSharp = corner <= 90 * kDegree - kVecTolerance && !(m_first.isStraight() && corner > 86 * kDegree);
        // With a prism to follow, a single face won't do, since the union needs a solid.
        const Err err = buildFarSide(m_first, *m_setback, m_target, {.mayBeFace = !isSharp});
        return err || !isSharp ? err : addPrism([&](Geometry* solid) {
            return buildCornerPrismSolid({m_first.getMember(), m_first.end, theirs}, {m_member, m_end, own}, *m_setback,
                                         solid, m_tagCounter);
        });
    }

    // ---- Between two neighbours
    Err buildForThird() {
        XYZ own = m_direction;
        // Has to be read before the direction is flattened.
        bool isAnyUpright = isUpright(own);
        int numNeighbours = 0, numParallel = 0;
        for (MetNeighbour* neighbour : {&m_first, &m_second}) {
            if (!*neighbour)
                continue;
            if (!neighbour->findDirection(m_member, m_end))
                return Err_Failure;
            ++numNeighbours;
            numParallel += vecsAreParallel(m_direction, neighbour->direction) != 0;
        }
        // Neither neighbour crosses the member, so a face across it is enough. It uses the
        // direction with its slope.
        if (numParallel == numNeighbours)
            return addEndFace(m_member, m_end, m_direction, m_target);
        if (!flatten(&own))
            return A_WARNED(Err_Failure, "Can't make end unit vector");
        for (MetNeighbour* neighbour : {&m_first, &m_second})
            if (*neighbour) {
                isAnyUpright = isAnyUpright || isUpright(neighbour->direction);
                // A parallel neighbour doesn't limit the end, so the other one decides alone. At
                // most one can be parallel here, because the case where all are has returned
                // above.
                if (vecsAreParallel(m_direction, neighbour->direction) || !flatten(&neighbour->direction))
                    *neighbour = MetNeighbour();
            }

        JoinCorner corner;
        if (m_first && m_second)
            corner = JoinCorner(own, m_first, m_second, isAnyUpright);
        // Neither neighbour is to one side, so the end gets a single face, built with the one that
        // comes first in the joint.
        if (corner.isFirstStraightOn && corner.isSecondStraightOn)
            return buildEndJoinTargetFace(m_ownIndex, m_member, m_end, m_joined, m_target,
                                          std::min(m_first.index, m_second.index));
        // The neighbour straight ahead drops out and the end stops at the remaining one.
        if (corner.isFirstStraightOn)
            m_first = MetNeighbour();
        else if (corner.isSecondStraightOn)
            m_second = MetNeighbour();
        bool hasTwo = false;
        const Err err = buildRoomBehind(
            m_member, m_end, m_first, m_second, corner, m_target, m_setback,
            [&](const MetNeighbour& neighbour, double setback, const JoinCorner& role, bool isOnly, Geometry* solid) {
                // Set by the callback as soon as a solid is requested that isn't the only one. The
                // corner of the leaders is filled only in that case, and only in a sharp joint
                // with an open side.
                hasTwo = !isOnly;
                return buildFarSide(neighbour, setback, solid, {.isCappedAtEnd = role.isOneLine, .mayBeFace = isOnly});
            });
        return err || !hasTwo || m_joinType != BeamJoinType::Sharp || !m_hasOpenSide ? err : fillCornerOfLeaders(own);
    }

    // The first two members form an acute corner, which this member must not fill.
    Err fillCornerOfLeaders(const XYZ& own) {
        int index = 0;
        // Skips walls and other elements that aren't members at the start of the joint.
        while (index < m_joined.size() && !getNeighbour(index).getMember())
            ++index;
        MetNeighbour leader = getNeighbour(index), next = getNeighbour(index + 1);
        if (!leader || leader.element->getId() == m_member->getId() ||
            !getCurveDirectionAtEnd(leader.element, leader.end, &leader.direction, true) || !flatten(&leader.direction))
            return Err_Failure;
        // At 120 degrees to the leader the member doesn't get near the corner and nothing is
        // added. At 60 degrees it needs the prism.
        if (getAngleInPlan(own, leader.direction) >= 89.9 * kDegree)
            return Err_Success;
        if (!next.getMember() || next.element->getId() == m_member->getId() ||
            !getCurveDirectionAtEnd(next.element, next.end, &next.direction, true) || !flatten(&next.direction))
            return Err_Failure;
        // Uses the setback that buildRoomBehind has determined, so it must run after it.
        return addPrism([&](Geometry* solid) {
            return buildCornerPrismSolid({leader.getMember(), leader.end, leader.direction},
                                         {next.getMember(), next.end, next.direction}, *m_setback, solid, m_tagCounter);
        });
    }

    // ---- Solids
    Err buildFarSide(const MetNeighbour& neighbour, double setback, Geometry* target,
                     const FarSideOptions& options = FarSideOptions()) {
        return buildFarSideSolid(neighbour.getMember(), neighbour.end, m_member, m_end, setback, target, m_tagCounter,
                                 options);
    }
    // Adds the prism of an acute corner. Fails if that isn't possible: the end then stays as in the type, because it
    // would otherwise extend into the corner.
    Err addPrism(const std::function<Err(Geometry*)>& build) {
        return combineWithTarget(m_target, BooleanOperation::Union, build, true);
    }

    const FamilyInstance* m_member;
    int m_end;
    BeamJoinType m_joinType;
    const Arr<EndInfo>& m_joined;
    Geometry* m_target;
    double* m_setback;
    int* m_tagCounter;

    int m_ownIndex = -1;
    XYZ m_direction;  // pointing into the member
    // Empty if there is none. buildForTwo expects the first one to be set.
    MetNeighbour m_first, m_second;
    // Set only where findJoinNeighbourIndices is called, so it stays false for a pair.
    bool m_hasOpenSide = false;
};

}  // namespace

Err buildConcreteJoinTargetGeom(const FamilyInstance* member, int end, BeamJoinType joinType,
                                const Arr<EndInfo>& joined, Geometry* target, double* setback, int* tagCounter) {
    if (!member || !target || !setback)
        return Err_InvalidInput;
    const CurveDriver* driver = member->getCurveDriver();
    // Without a usable curve the end has no direction. The setback is left untouched in that case.
    if (!driver || !driver->getGeomCurve() || driver->getGeomCurve()->isTooShort())
        return Err_NotApplicable;
    *setback = 0.0;
    return ConcreteTarget(member, end, joinType, joined, target, setback, tagCounter).build();
}
