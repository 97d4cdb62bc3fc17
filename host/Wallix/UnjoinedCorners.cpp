/*
 * Keeps joins between walls in step with their lines when walls are rotated, mirrored or moved
 * along themselves. unjoinCorners and unjoinWallsAtEnds unjoin the ends that can't stay and post a
 * callback. It reaches rejoinWalls, directly or after ExtendToPassedWalls has moved ends to other
 * walls, and there further ends that have left their corner are detached and the walls joined
 * anew. JoinAgain then tries the same ends once more and can report those still free.
 * unjoinCorners reads the wall's line as the old one and transforms a copy, whereas
 * unjoinWallsAtEnds reads it as the new one.
 */
#include "Wallix/UnjoinedCorners.h"

#include "Formex/CurveTools.h"
#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/VWall.h"
#include "Wallix/WallNeighbors.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

namespace {

// Rejoins the walls of the stored ends once their lines have changed. It holds ids instead of
// pointers, so a wall that has been deleted in the meantime is skipped.
class JoinLater : public CallbackBeforeNextCall {
public:
    explicit JoinLater(const Arr<EndInfo>& ends) : m_ends(ends) {}
    Err operator()(ADocument* doc) const override {
        kvo::Set<ElementId> walls;
        for (const EndInfo& end : m_ends)
            if (doc->getElement(end.getElementId()))
                walls.insert(end.getElementId());
        const Err err = rejoinWalls(doc, walls);
        // This is posted even if rejoining failed, and the error of rejoining is still returned.
        joinAgainAtEnd(doc, m_ends);
        return err;
    }
    // Each callback carries its own ends. Dropping a pending one in favor of this one would lose
    // the joins that it still has to make.
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    Arr<EndInfo> m_ends;
};

class JoinAgain : public AfterExecutionCallback {
public:
    // The next id is read when the callback is posted, not when it runs, so that later walls can
    // be told apart. If it is 500, the wall with id 499 can be joined and the one with id 500 is
    // ignored.
    JoinAgain(const ADocument& doc, const Arr<EndInfo>& ends, bool warns)
        : m_ends(ends), m_nextId(doc.getElementTable().getNextId()), m_warns(warns) {}
    Err operator()(ADocument* doc) const override {
        const kvo::Set<ElementId> toJoin =
            findWalls(doc, [&](const Element& wall, int end) { return meetsAnother(wall, end); });
        const Err err = autoJoin(doc, false, {toJoin.begin(), toJoin.end()});
        // Free ends are looked for after autoJoin, because the joins it has just made decide which
        // ends are still free.
        const auto isFree = [](const Element& wall, int end) { return !wall.getCurveDriver()->isJoinedAtEnd(end); };
        if (const kvo::Set<ElementId> free = findWalls(doc, isFree); m_warns && !free.empty())
            doc->postFailure(Owner<FailureMessage>(new FailureMessage(KernovaFailures::JoinedEndsNoLongerMeet, free)));
        return err;
    }
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    kvo::Set<ElementId> findWalls(const ADocument* doc, const std::function<bool(const Element&, int)>& matches) const {
        kvo::Set<ElementId> walls;
        for (const EndInfo& end : m_ends)
            if (const Element* wall = doc->getElement(end.getElementId()); wall && matches(*wall, end.getEnd()))
                walls.insert(end.getElementId());
        return walls;
    }
    // Whether there is a wall at the end that isn't joined to it. Walls drawn since then are only joined on request.
    bool meetsAnother(const Element& wall, int end) const {
        const CurveDriver& driver = *wall.getCurveDriver();
        const XYZ point = driver.getCurve()->getEnd(end);
        kvo::Set<ElementId> near;
        if (asKindOf<const VWall>(&wall))  // rather than a beam or a line of an outline
            DocumentJoinHandler::get(wall.getDocument())->findNear(Outline(point, point), &near);
        // An end meets another wall if it lies at one of that wall's ends in plan, or on its side,
        // at most half its width from its line: 0.25 for a width of 0.5. Parallel walls are
        // excluded from the second case, as a wall running alongside so closely doesn't carry the
        // end.
        return std::any_of(near.begin(), near.end(), [&](ElementId id) {
            const auto* other = wall.getDocument()->getElementAs<VWall>(id);
            if (!other || other == &wall || id >= m_nextId || !other->getCurve() || driver.isAttachedAtEndTo(end, id))
                return false;
            const GCurve& curve = *other->getCurve();
            double distance = 0.0;
            return std::min(vecDist2d(point, curve.getEnd(0)), vecDist2d(point, curve.getEnd(1))) < kVecTolerance ||
                   (!areParallel(*driver.getCurve(), curve) &&
                    !copyCurveAtHeightOf(wall, *other)->closestPoint(point, nullptr, nullptr, true, &distance) &&
                    distance <= 0.5 * other->getWidth());
        });
    }

    Arr<EndInfo> m_ends;
    ElementId m_nextId;
    bool m_warns;
};

}  // namespace

// ---- Ends on sides -------------------------------------------------------------------------------------------------

static double measureToEnd(const GCurve& curve, const XYZ& point) {
    return std::min(vecDist(point, curve.getEnd(0)), vecDist(point, curve.getEnd(1)));
}

// Whether a point on the extended curve is too far beyond the end for walls to meet there.
static bool isOutOfReach(const VWall& carrier, const GCurve& curve, const Element& other, const XYZ& foot,
                         double param) {
    // Half of both widths is allowed, since the bodies still touch there although the lines don't.
    // For widths of 1.0 and 0.5 the reach is 0.75: a foot 0.7 beyond the end is accepted, one 0.8
    // beyond it isn't.
    const double reach = 0.5 * (carrier.getWidth() + other.getCurveDriver()->getWidth(&other));
    return (param < curve.getEndParam(0) || param > curve.getEndParam(1)) && measureToEnd(curve, foot) > reach;
}

// A foot at the very end of the carrier also counts as beyond, because the walls then form a
// corner rather than an end on a side. If the point can't be projected, the result is false and
// the join stays.
bool isBeyondSide(const VWall& carrier, const Element& other, int end) {
    const GCurve &curve = *carrier.getCurve(), &theirs = *other.getCurveDriver()->getCurve();
    double param = 0.0;
    XYZ foot;
    return !curve.projectPoint(theirs.getEnd(end), &foot, &param) &&
           (measureToEnd(curve, foot) < kVecTolerance || isOutOfReach(carrier, curve, other, foot, param));
}

// The given curve is the wall's line after the change. The result is true if a stationary wall at
// the corner can no longer meet that line and a second one there is parallel to it. Such a pair is
// better kept together than pulled apart to follow this wall.
bool hasLeftWallsInLine(const VWall& wall, const GCurve& curve, int end,
                        const std::function<bool(ElementId)>& isMoved) {
    Arr<EndInfo> corner;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &corner);
    std::vector<const VWall*> others, passed;
    for (const EndInfo& member : corner) {
        const auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
        if (!other || other == &wall || !other->getCurve() || member.isSide() || isMoved(other->getId()))
            continue;
        // Added before the far end is checked: a wall whose far end is moved can't count as
        // passed, but it can still be the parallel partner of one that is.
        others.push_back(other);
        Arr<EndInfo> farCorner;
        other->getCurveDriver()->getElemsAtControlJoin(1 - member.getEnd(), &farCorner);
        if (std::any_of(farCorner.begin(), farCorner.end(),
                        [&](const EndInfo& info) { return isMoved(info.getElementId()); }))
            continue;  // its far end is moved, too
        const Owner<GCurve> theirs = copyCurveAtHeightOf(wall, *other);
        XYZ crossing;
        // Both walls must be able to end at the crossing, since each of them would have to be
        // extended or shortened to it.
        if (!intersectCurvesNearPnt(*theirs, curve, curve.getEnd(end), false, false, &crossing) ||
            !canEndAt(curve, end, crossing) || !canEndAt(*theirs, member.getEnd(), crossing))
            passed.push_back(other);
    }
    return std::ranges::any_of(passed, [&](const VWall* a) {
        return std::ranges::any_of(
            others, [&](const VWall* b) { return a != b && areParallel(*a->getCurve(), *b->getCurve()); });
    });
}

// Looks at the ends of other elements on this wall's sides, not at the wall's own ends. It reads
// the current line, so it finds something only after the line has changed.
Arr<EndInfo> findEndsBeyond(const VWall& wall) {
    const CurveDriver& driver = *wall.getCurveDriver();
    Arr<EndInfo> found;
    for (int i = 0; i < driver.getNumSideJoins(); ++i)
        for (const EndInfo& member : driver.getSideJoinInfo(i).getMembers()) {
            const Element* other = member.isSide() ? nullptr : wall.getDocument()->getElement(member.getElementId());
            if (other && other->getCurveDriver() && isBeyondSide(wall, *other, member.getEnd()))
                found.push_back(member);
        }
    return found;
}

// ---- Corners that have come apart ----------------------------------------------------------------------------------

namespace {

// True if the element doesn't exist yet in the phase in which the other one is created.
bool isBuiltLater(const Element& element, const Element& other) {
    return getPresence(element, other.getCreatedPhaseId()) == Presence::NotYetBuilt;
}

// Of two walls from different phases, one stays when the other is moved, although they remain joined.
bool areOfOnePhase(const VWall& a, const VWall& b) { return !isBuiltLater(a, b) && !isBuiltLater(b, a); }

// Whether most members of the corner end elsewhere: a wall drawn here would not be joined to them. Of several places
// with as many ends, the one listed first counts. Walls in one line stay joined when one of them is moved aside.
bool isBesideCorner(const VWall& wall, int end) {
    std::vector<XYZ> places;
    bool isCrossed = false;
    Arr<EndInfo> corner;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &corner);
    for (const EndInfo& member : corner)
        if (const auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
            other && other->getCurve() && !member.isSide() && areOfOnePhase(wall, *other)) {
            // The wall itself isn't excluded, so if the corner lists it, its own end takes part in
            // the count.
            places.push_back(other->getCurve()->getEnd(member.getEnd()));
            isCrossed = isCrossed || !areParallel(*wall.getCurve(), *other->getCurve());
        }
    const auto isAt = [](const XYZ& place) {
        return [&](const XYZ& point) { return vecDist2d(place, point) <= TessEpsCntrl().getVertexEps(); };
    };
    const auto countAt = [&](const XYZ& place) { return std::ranges::count_if(places, isAt(place)); };
    // The place with the most ends near it is taken as the corner. With ends at P, P and Q the
    // counts are 2, 2 and 1, so a wall ending at Q is beside it. With only P and Q it is 1 to 1
    // and the first one listed stays. If there are no places, isCrossed is false, which keeps the
    // result of max_element from being dereferenced.
    return isCrossed && !isAt(*std::ranges::max_element(places, {}, countAt))(wall.getCurve()->getEnd(end));
}

}  // namespace

// An end on a side is judged by the walls that carry it, any other end by where most ends of its
// corner are. One carrier that has been passed is enough.
bool hasLeftCorner(const VWall& wall, int end) {
    if (!wall.getCurveDriver()->isEndAtSideJoin(end))
        return isBesideCorner(wall, end);
    Arr<EndInfo> members;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
    return std::any_of(members.begin(), members.end(), [&](const EndInfo& member) {
        const auto* carrier =
            member.isSide() ? wall.getDocument()->getElementAs<VWall>(member.getElementId()) : nullptr;
        return carrier && carrier->getCurve() && isBeyondSide(*carrier, wall, end);
    });
}

Err rejoinWalls(ADocument* doc, const kvo::Set<ElementId>& ids) {
    // A set, because the same end can be found from several walls of one corner.
    kvo::Set<EndInfo> leaving;  // all at once, otherwise the new corner of one would be joined to another's former one
    for (const ElementId id : ids)
        if (const auto* wall = doc->getElementAs<VWall>(id); wall && wall->getCurve())
            for (const int end : {0, 1}) {
                // The wall's own end is put in first, so that it is a candidate along with the
                // other members of its corner.
                Arr<EndInfo> corner{{id, end}};
                wall->getCurveDriver()->getElemsAtControlJoin(end, &corner);
                for (const EndInfo& member : corner)
                    if (const auto* other = doc->getElementAs<VWall>(member.getElementId());
                        other && other->getCurve() && !member.isSide() && hasLeftCorner(*other, member.getEnd()))
                        leaving.insert(member);
            }
    kvo::Set<ElementId> toJoin = ids;
    for (const EndInfo& end : leaving) {
        unjoinEnd(doc, end);
        // The walls that were detached are joined anew as well, even if the caller didn't name
        // them. Otherwise they would stay free where they now meet another wall.
        toJoin.insert(end.getElementId());
    }
    return autoJoin(doc, false, Arr<ElementId>(toJoin.begin(), toJoin.end()));
}

void joinAgainAtEnd(ADocument* doc, const Arr<EndInfo>& ends, bool warns) {
    doc->postAfterExecutionCallback(new JoinAgain(*doc, ends, warns), nullptr);
}

// ---- Rotated and mirrored walls -----------------------------------------------------------------------------------

namespace {

// These ends belong to stationary elements. Those that are moved along keep their place on the
// wall and need no check.
Arr<EndInfo> findEndsOnSides(const VWall& wall, const std::function<bool(ElementId)>& isMoved) {
    const CurveDriver& driver = *wall.getCurveDriver();
    Arr<EndInfo> found;
    for (int i = 0; i < driver.getNumSideJoins(); ++i)
        for (const EndInfo& member : driver.getSideJoinInfo(i).getMembers())
            if (!member.isSide() && !isMoved(member.getElementId()))
                found.push_back(member);
    return found;
}

// Whether a rotated wall can still end on the side of another one.
bool meetsSide(const VWall& wall, const GCurve& turned, int end, const VWall& carrier) {
    const Owner<GCurve> theirs = copyCurveAtHeightOf(wall, carrier);
    XYZ crossing;
    double param = 0.0;
    return intersectCurvesNearPnt(*theirs, turned, turned.getEnd(end), false, false, &crossing, &param) &&
           canEndAt(turned, end, crossing) && !isOutOfReach(carrier, *theirs, wall, crossing, param);
}

// Extends or shortens the line of a rotated wall to the stationary walls that it remains joined to.
void followCorners(const VWall& wall, const std::function<bool(const EndInfo&, int)>& hasLeft, GCurve* turned) {
    double ends[] = {turned->getEndParam(0), turned->getEndParam(1)};
    for (const int end : {0, 1}) {
        Arr<EndInfo> members;
        wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
        for (const EndInfo& member : members) {
            const auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
            if (!other || other == &wall || !other->getCurve() || hasLeft(member, end))
                continue;
            const Owner<GCurve> theirs = copyCurveAtHeightOf(wall, *other);
            XYZ crossing;
            double param = 0.0;
            if (intersectCurvesNearPnt(*turned, *theirs, turned->getEnd(end), false, false, &crossing, &param) &&
                canEndAt(*turned, end, crossing) && (member.isSide() || canEndAt(*theirs, member.getEnd(), crossing)))
                ends[end] += asKindOf<GArc>(turned) ? std::remainder(param - ends[end], 2 * std::numbers::pi)
                                                    : param - ends[end];
        }
    }
    // If the crossings have changed places, there is no valid piece between them and the curve
    // keeps its bounds.
    if (ends[0] < ends[1])
        turned->boundCurve(ends[0], ends[1]);
}

// Whether the line of a partition no longer meets the rotated wall on whose side it ended.
bool isTurnedAway(const VWall& wall, const GCurve& turned, const EndInfo& partition) {
    const auto* other = wall.getDocument()->getElementAs<VWall>(partition.getElementId());
    XYZ crossing;
    double param = 0.0;
    if (!other || !other->getCurve())
        return false;
    const Owner<GCurve> theirs = copyCurveAtHeightOf(wall, *other);
    return !intersectCurvesNearPnt(turned, *theirs, theirs->getEnd(partition.getEnd()), false, false, &crossing,
                                   &param) ||
           isOutOfReach(wall, turned, *other, crossing, param);
}

}  // namespace

// Must be called while the wall still has its old line. Translations are left to
// unjoinWallsAtEnds. The ends are collected first and unjoined last, because the checks read the
// joins that unjoining would change.
void unjoinCorners(const VWall& wall, const std::function<bool(ElementId)>& isMoved, const Trf& trf) {
    const CurveDriver& driver = *wall.getCurveDriver();
    const GCurve* curve = wall.getCurve();
    if (!curve || trf.isTranslation())
        return;
    const bool isMirrored = trf.det() < 0.0;
    const Owner<GCurve> turned = curve->copy();
    turned->transform(trf);
    // True if following the rotated wall would drag the other one too far along its own line, or
    // if there is no crossing before or after the rotation. The second call overwrites the
    // crossing, so the new one is measured. If the end moves by 0.5, a crossing 1.5 from the old
    // corner still holds the join, while one at 2.0 doesn't.
    const auto continuesStraight = [&](const EndInfo& member, int end) {
        const auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
        const XYZ corner = curve->getEnd(end), now = turned->getEnd(end);
        XYZ crossing;
        if (!other || !other->getCurve() || member.isSide())
            return false;
        const Owner<GCurve> theirs = copyCurveAtHeightOf(wall, *other);
        return !intersectCurvesNearPnt(*curve, *theirs, corner, false, false, &crossing) ||
               !intersectCurvesNearPnt(*turned, *theirs, now, false, false, &crossing) ||
               vecDist(corner, crossing) > 3.0 * vecDist(corner, now);
    };
    const auto hasLeftSide = [&](const EndInfo& member, int end) {
        const auto* carrier =
            member.isSide() ? wall.getDocument()->getElementAs<VWall>(member.getElementId()) : nullptr;
        return carrier && carrier->getCurve() && !meetsSide(wall, *turned, end, *carrier);
    };
    Arr<EndInfo> leaving;
    for (const int end : {0, 1}) {
        const EndInfo self(wall.getId(), end);
        Arr<EndInfo> members;
        driver.getElemsAtControlJoin(end, &members);
        // An end at the center of the rotation stays where it is, and so do its joins.
        if (vecAlmostEqual(trf.mapPoint(curve->getEnd(end)), curve->getEnd(end)))
            continue;
        if (hasLeftWallsInLine(wall, *turned, end, isMoved)) {
            leaving.push_back(self);
            continue;
        }
        // A mirrored wall, or one that misses its carrier, leaves the corner itself. When another
        // wall merely continues straight, that wall is released instead, so that the rotated one
        // stays joined to the rest. A corner of two has no rest, so both ends are released.
        for (const EndInfo& member : members)
            if (isMoved(member.getElementId()) || member == self)
                continue;
            else if (isMirrored || hasLeftSide(member, end))
                leaving.push_back(self);
            else if (continuesStraight(member, end)) {
                leaving.push_back(member);
                if (members.size() == 2)
                    leaving.push_back(self);  // it may have reached another wall
            }
    }
    XYZ onLine;
    const XYZ start = trf.mapPoint(curve->getEnd(0)), stop = trf.mapPoint(curve->getEnd(1));
    const auto isOnLine = [&](const XYZ& point) {
        return !curve->projectPoint(point, &onLine, nullptr) && vecAlmostEqual(point, onLine);
    };
    // This has to follow the loop above, since ends that are leaving must not pull the line to
    // their former neighbors. It has to precede the check of partitions, which depends on how far
    // the line reaches.
    if (!isMirrored)
        followCorners(
            wall,
            [&](const EndInfo& member, int end) {
                return isMoved(member.getElementId()) || leaving.contains(member) ||
                       leaving.contains({wall.getId(), end});
            },
            turned.get());
    // A mirrored wall may cover its own line again. One from x = 0 to 10 that is mirrored at x = 5
    // only swaps its ends, so partitions on its sides can stay.
    const bool staysOnLine = isOnLine(start) && isOnLine(stop);
    for (const EndInfo& member : findEndsOnSides(wall, isMoved))
        if (isMirrored ? !staysOnLine : isTurnedAway(wall, *turned, member))
            leaving.push_back(member);
    for (const EndInfo& member : leaving)
        unjoinEnd(wall.getDocument(), member);
    // Joining has to wait until the wall has its new line; here it would restore the old corners.
    if (!leaving.empty())
        wall.getDocument()->postAfterExecutionCallback(new JoinLater(leaving), nullptr);
}

// ---- Walls moved along themselves ---------------------------------------------------------------------------------

namespace {

// Extends or shortens ends that have passed the wall on whose side they ended to the next suitable wall. Walls more
// than three wall lengths away are assumed to belong to another building.
class ExtendToPassedWalls : public CallbackBeforeNextCall {
public:
    explicit ExtendToPassedWalls(const Arr<EndInfo>& ends) : m_ends(ends) {}  // all of the same wall
    // The list must not be empty, as its first entry names the wall. An end for which no place is
    // found keeps its position, and the line is written only if at least one was found.
    Err operator()(ADocument* doc) const override {
        auto* wall = doc->getElementAs<VWall>(m_ends[0].getElementId());
        if (!wall || !wall->getCurve())
            return Err_Success;
        XYZ places[] = {wall->getCurve()->getEnd(0), wall->getCurve()->getEnd(1)};
        bool isFound = false;
        for (const EndInfo& end : m_ends)
            if (const std::optional<XYZ> place = isHeldByGroup(*wall) ? std::nullopt : findPlace(*wall, end.getEnd())) {
                places[end.getEnd()] = *place;
                isFound = true;
            }
        const Err err = isFound ? wall->getCurveDriverForWrite()->setLineEnds(wall, places[0], places[1]) : Err_Success;
        // Called directly rather than posted, so that the ends are joined at the positions just
        // set. If these couldn't be set, nothing is joined.
        return err ? err : JoinLater(m_ends)(doc);
    }
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    // It follows the wall, so it can't hold it in place.
    static bool endsOn(const VWall& other, const VWall& wall) {
        return other.getCurveDriver()->isAttachedAtEndTo(0, wall.getId()) ||
               other.getCurveDriver()->isAttachedAtEndTo(1, wall.getId());
    }
    // Searches from the middle of the wall to that end and beyond.
    static std::optional<XYZ> findPlace(const VWall& wall, int end) {
        const auto* line = asKindOf<GLine>(wall.getCurve());
        // The limit is measured from the middle. For a wall of length 4 it is 12, which is 10
        // beyond the end. It shrinks with each closer wall that is found.
        double heights[2], nearest = line ? 3.0 * line->approxLength() : 0.0;
        std::optional<XYZ> found;
        if (!line || wall.getZSpan(heights))
            return std::nullopt;
        const XYZ middle = line->getPoint(0.5), out = (line->getEnd(end) - middle).unit();
        ADocument* doc = wall.getDocument();
        Outline way;
        // The box spans the full height of the wall, so that walls starting at other levels are
        // found, too.
        for (const double height : heights)
            for (const XYZ& point : {middle, middle + nearest * out})
                way.addPoint({point.x, point.y, height});
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(doc)->findNear(way, &near);
        for (const ElementId id : near) {
            const auto* other = doc->getElementAs<VWall>(id);
            double theirs[2], param = 0.0;
            XYZ crossing;
            // A candidate must be of the same family, overlap the wall in height by more than the
            // tolerance and exist together with it. One that merely stands on top of it can't hold
            // its end.
            if (!other || other == &wall || !other->getCurve() || other->isHostPanel_() ||
                other->getFamilyId() != wall.getFamilyId() || other->getZSpan(theirs) ||
                theirs[0] >= heights[1] - kVecTolerance || theirs[1] <= heights[0] + kVecTolerance ||
                !elemsCoexist(&wall, other) || endsOn(*other, wall))
                continue;
            const Owner<GCurve> curve = copyCurveAtHeightOf(wall, *other);
            Arr<XYZ> points;
            intersectCurves(*line, *curve, false, nullptr, nullptr, &points);
            for (const XYZ& point : points) {
                // The distance is signed: crossings on the other side of the middle are negative
                // and fail the test below. That test also drops a wall that runs through the
                // middle itself, which would leave no length on this side.
                const double away = vecDot(point - middle, out), reach = 0.5 * other->getWidth();
                const bool isOnWall = !curve->projectPoint(point, &crossing, &param) &&
                                      param >= curve->getEndParam(0) - reach && param <= curve->getEndParam(1) + reach;
                if (isOnWall && vecAlmostEqual(point, line->getEnd(end)))
                    return point;  // it is already there, for instance where the outer wall continues
                // The closest crossing wins, even if it shortens the wall. If the end is 2 from
                // the middle and walls cross at 1.5 and 5, the end moves to 1.5.
                if (isOnWall && away > reach && away < nearest) {
                    nearest = away;
                    found = point;
                }
            }
        }
        return found;
    }

    Arr<EndInfo> m_ends;
};

// Whether the carrier's end nearer to the point follows another wall that is being moved.
bool isNearerCornerMoved(const VWall& carrier, const XYZ& point, const MovePickPredicate& moved) {
    const GCurve& curve = *carrier.getCurve();
    Arr<EndInfo> corner;
    carrier.getCurveDriver()->getElemsAtControlJoin(
        vecDist2d(point, curve.getEnd(0)) < vecDist2d(point, curve.getEnd(1)) ? 0 : 1, &corner);
    return std::any_of(corner.begin(), corner.end(),
                       [&](const EndInfo& member) { return moved.isMoved(member.getElementId()); });
}

// The ends on sides of walls that the wall is moved past.
Arr<EndInfo> findPassedEnds(const VWall& wall, const MovePickPredicate& moved) {
    Arr<EndInfo> passed;
    for (const int end : {0, 1}) {
        if (hasLeftWallsInLine(wall, *wall.getCurve(), end, [&](ElementId id) { return moved.isMoved(id); })) {
            passed.push_back({wall.getId(), end});
            continue;
        }
        Arr<EndInfo> members;
        wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
        for (const EndInfo& member : members) {
            const auto* carrier = member.isSide() && !moved.isMoved(member.getElementId())
                                      ? wall.getDocument()->getElementAs<VWall>(member.getElementId())
                                      : nullptr;
            if (carrier && carrier->getCurve() && isBeyondSide(*carrier, wall, end) &&
                !isNearerCornerMoved(*carrier, wall.getCurve()->getEnd(end), moved)) {
                passed.push_back({wall.getId(), end});
                break;
            }
        }
    }
    return passed;
}

// The position along the line, from its start, at which stationary walls hold the end. The first intersecting one
// decides.
bool findStopAtEnd(const VWall& wall, const GLine& line, int end, const MovePickPredicate& moved, double* along) {
    Arr<ElementId> neighbors;
    wall.getCurveDriver()->isEndDetermByNbrs(&wall, end, &neighbors);
    for (const ElementId id : neighbors) {
        const auto* other = wall.getDocument()->getElementAs<VWall>(id);
        XYZ crossing;
        if (other && other->getCurve() &&
            intersectCurvesNearPnt(line, *copyCurveAtHeightOf(wall, *other), line.getEnd(end), false, false, &crossing,
                                   along))
            return !moved.isMoved(id);
    }
    return false;
}

}  // namespace

// Returns whether ends were unjoined and a callback was posted. The wall must already have been
// moved by the translation, while its joins are still the old ones.
bool unjoinWallsAtEnds(const VWall& wall, const Trf& trf, const MovePickPredicate& moved) {
    const auto* line = asKindOf<GLine>(wall.getCurve());
    if (!line || wall.isHostPanel_() || !trf.isTranslation())
        return false;
    // Ends that have passed their carrier are handled first and alone, because they look for a new
    // wall to end at. The rest concerns walls at corners.
    if (const Arr<EndInfo> passed = findPassedEnds(wall, moved); !passed.empty()) {
        for (const EndInfo& end : passed)
            unjoinEnd(wall.getDocument(), end);
        wall.getDocument()->postAfterExecutionCallback(new ExtendToPassedWalls(passed), nullptr);
        return true;
    }
    double holds[] = {line->getEndParam(0), line->getEndParam(1)};
    const double middle = 0.5 * (holds[0] + holds[1]);
    // Only the part of the movement along the wall counts. Up to half its length, the stationary
    // walls can still hold it by making it longer or shorter: for a length of 10, a move by 5
    // changes nothing here.
    if (std::fabs(vecDot(trf.getOrigin(), line->getDirection())) <= middle - holds[0])
        return false;
    Arr<EndInfo> leaving;
    for (const int end : {0, 1})
        if (findStopAtEnd(wall, *line, end, moved, &holds[end]))
            leaving.push_back({wall.getId(), end});
        else if (wall.getCurveDriver()->isJoinedAtEnd(end))
            return false;  // it moves with the others
    // With two stops, the wall's new middle must lie between them for the joins to stay. If a wall
    // of length 10 is moved by 6, the stops are at -6 and 4, the middle at 5 is outside and the
    // ends are unjoined. With one stop, it is enough that the wall keeps a positive length.
    const bool isBetween = leaving.size() == 2 ? holds[0] < middle && middle < holds[1] : holds[0] < holds[1];
    if (leaving.empty() || isBetween)
        return false;
    // Stationary partitions that the wall has been pulled away from are released with it,
    // otherwise they would stay joined to a side that is no longer there.
    for (const EndInfo& end : findEndsBeyond(wall))
        if (!moved.isMoved(end.getElementId()))
            leaving.push_back(end);
    for (const EndInfo& end : leaving)
        unjoinEnd(wall.getDocument(), end);
    wall.getDocument()->postAfterExecutionCallback(new JoinLater(leaving), nullptr);
    return true;
}
