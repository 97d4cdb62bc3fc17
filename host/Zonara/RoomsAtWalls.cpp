// Rooms follow their walls. Nothing ties the two together: the edges of rooms that lay along a wall before a change go
// where the wall goes.
#define A_SOURCE "Zonara\\RoomsAtWalls"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomIndex.h"
#include "Zonara/RoomsWithin.h"
#include "Zonara/WallsAround.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <map>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

constexpr double kNear = 0.01;
// Glass has no layers. Rooms are drawn up to its line, or to its panels and mullions.
constexpr double kGlassWidth = 0.5;
constexpr FailureDefinitionId kKeepsOutline{"C2E7B8A4-5D10-4F6B-9A37-61D4E0F2B9C5"};
constexpr FailureDefinitionId kOtherWalls{"7A1D5E93-0C64-4B28-8EF1-39B6D2C7A054"};
const RegisterFailureDefinition kDefinitions[] = {
    FailureDefinition::createFailureDefinition(kKeepsOutline, FailureSeverity::Warning,
                                               {"String_Zonara_KeepsOutline", 60606}, A_SOURCE, __LINE__),
    FailureDefinition::createFailureDefinition(kOtherWalls, FailureSeverity::Warning,
                                               {"String_Zonara_OtherWalls", 60616}, A_SOURCE, __LINE__),
};

// Rooms that stand for each other in the groups of a type are one to the user.
void tell(ADocument* doc, const FailureDefinitionId& what, const kvo::Set<ElementId>& rooms) {
    kvo::Set<std::pair<ElementId, int>> told;
    for (const ElementId id : rooms) {
        const Element* group = doc->getElement(doc->getElement(id)->getGroupId());
        const GroupHelper* helper = group ? group->getGroupHelper() : nullptr;
        if (helper && !told.emplace(group->getTypeId(), helper->getMemberIndex(id)).second)
            continue;
        Owner<FailureMessage> warning(new FailureMessage(what));
        warning->setRefsToShow(id);
        doc->postFailure(std::move(warning));
    }
}

XYZ getLeft(const GLine& line) { return vecCross({0.0, 0.0, 1.0}, line.getDirection()); }
// To the left of the line.
double getDistance(const GLine& line, const XYZ& point) { return vecDot(point - line.getOrigin(), getLeft(line)); }

// How much of its edge a room ends at a wall with this line and width. At its ends the wall may reach further than
// that.
double getLengthAlong(const GLine& edge, const GLine& wall, double width, double reach) {
    const double distance = getDistance(wall, edge.getEnd(0));
    if (std::abs(distance) > width / 2 + kNear || std::abs(getDistance(wall, edge.getEnd(1)) - distance) > kNear)
        return 0.0;
    const auto getParam = [&](const XYZ& point) { return vecDot(point - wall.getEnd(0), wall.getDirection()); };
    const auto [start, end] = std::minmax({getParam(edge.getEnd(0)), getParam(edge.getEnd(1))});
    return std::max(std::min(end, wall.approxLength() + reach) - std::max(start, -reach), 0.0);
}
// All, or nothing.
double getLengthAlong(const GArc& edge, const GArc& wall, double width) {
    const XYZ away = edge.getCenter() - wall.getCenter();
    XYZ middle, foot;
    edge.evaluate(0.5, true, &middle);
    middle.z = wall.getCenter().z;
    bool isOnWall = false;
    return std::hypot(away.x, away.y) < kNear && std::abs(edge.getRadius() - wall.getRadius()) <= width / 2 + kNear &&
                   !wall.projectPoint(middle, &foot, nullptr, false, &isOnWall) && isOnWall
               ? edge.approxLength()
               : 0.0;
}
double getLengthAlong(const GCurve& edge, const GCurve& wall, double width, double reach = 0.0) {
    const auto *line = asKindOf<GLine>(&edge), *wallLine = asKindOf<GLine>(&wall);
    const auto *arc = asKindOf<GArc>(&edge), *wallArc = asKindOf<GArc>(&wall);
    return line && wallLine ? getLengthAlong(*line, *wallLine, width, reach)
           : arc && wallArc ? getLengthAlong(*arc, *wallArc, width)
                            : 0.0;
}
// A room ends at what stands along half of its edge, were it in several parts.
bool isEnough(double lengthAlong, const GCurve& edge) { return lengthAlong >= edge.approxLength() / 2 - kNear; }

// Whether one goes on where the other ends.
bool areOneCurve(const GCurve& a, const GCurve& b) {
    const auto *line = asKindOf<GLine>(&a), *otherLine = asKindOf<GLine>(&b);
    if (line && otherLine)
        return vecsAreParallel(line->getDirection(), otherLine->getDirection()) &&
               std::abs(getDistance(*line, otherLine->getOrigin())) <= kVecTolerance;
    const auto *arc = asKindOf<GArc>(&a), *otherArc = asKindOf<GArc>(&b);
    const XYZ away = arc && otherArc ? otherArc->getCenter() - arc->getCenter() : XYZ();
    return arc && otherArc && std::hypot(away.x, away.y) <= kVecTolerance &&
           std::abs(arc->getRadius() - otherArc->getRadius()) <= kVecTolerance;
}

bool isGlass(const Element* type) {
    const auto* layers = asKindOf<HostObjAttr>(type);
    return layers && layers->hasCurtainGrid();
}
double getWidthOfType(const Element* type) {
    const auto* layers = asKindOf<HostObjAttr>(type);
    return isGlass(type) ? kGlassWidth : layers ? layers->getTotalLayersWidth() : 0.0;
}
double getWidth(const VWall& wall) { return getWidthOfType(wall.getDocument()->getElement(wall.getTypeId())); }

// ---- The walls of a room -------------------------------------------------------------------------------------------

// It may be one that is gone, and its type may have been another.
struct StandingWall {
    const VWall* wall;
    double width;
};
using Walls = std::vector<StandingWall>;

// Also a wall that is gone, unless its level is, too.
bool mayBound(const RoomElem& room, const VWall& wall) {
    const auto* level = room.getDocument()->getElementAs<Level>(wall.getBaseLevelId());
    const ElementId option = wall.getDesignOptionId();
    double base = 0.0;
    wall.getHeightAboveLevel(&base);  // says nothing of one that stands on it
    base += level ? level->getElevation() : 0.0;
    return level && room.getBase() < base + wall.getHeight() - kNear &&
           room.getBase() + room.getHeight() > base + kNear &&
           (!option.isValid() || option == room.getDesignOptionId()) && elemsCoexist(&room, &wall);
}

// As long as the room is there.
bool bounds(const VWall& wall, const RoomElem& room) {
    const ElementId end = wall.getDemolishedPhaseId();
    return mayBound(room, wall) && (!end.isValid() || getPresence(room, end) == Presence::Demolished);
}

// Earlier phases show the room as it was before the wall came.
bool isOlderThan(const VWall& wall, const RoomElem& room) {
    return getPresence(wall, room.getCreatedPhaseId()) != Presence::NotYetBuilt;
}

std::vector<const VWall*> findWallsNear(const RoomElem& room, const CurveLoop& outline) {
    ADocument* doc = room.getDocument();
    Outline place;
    for (const GCurve* edge : outline)
        edge->addToBBox(&place);
    place.addPoint(place.getMin() + XYZ(0.0, 0.0, room.getHeight()));
    kvo::Set<ElementId> near;
    if (DocumentJoinHandler* places = DocumentJoinHandler::get(doc))
        places->findNear(place, &near);
    std::vector<const VWall*> walls;
    for (const ElementId id : near)
        if (const auto* wall = doc->getElementAs<VWall>(id); wall && wall->getCurve())
            walls.push_back(wall);
    return walls;
}

// Round the room, or where it had its outline before.
Walls findWalls(const RoomElem& room, const kvo::Set<const VWall*>& butNot, const CurveLoop* former = nullptr) {
    Walls walls;
    for (const VWall* wall : findWallsNear(room, former ? *former : room.getOutline()))
        if (bounds(*wall, room) && !butNot.count(wall))
            walls.push_back({wall, getWidth(*wall)});
    return walls;
}

double getLengthAlong(const GCurve& edge, const Walls& walls) {
    double length = 0.0;
    for (const auto& [wall, width] : walls)
        length += getLengthAlong(edge, *wall->getCurve(), width);
    return std::min(length, edge.approxLength());
}

// A wall with some of the room on either hand, unlike those along its edge.
struct WallWithin {
    StandingWall wall;
    bool endsAtSide[2];
};

std::optional<WallWithin> findWithin(const RoomElem& room, const StandingWall& standing) {
    constexpr int kSteps = 50;
    const GCurve& curve = *standing.wall->getCurve();
    const double beyond = standing.width / 2 + 2 * kNear;
    const auto isInside = [&](double place, double along, double aside) {
        const XYZ tangent = curve.getTangent(place),
                  point = curve.getPoint(place) + along * tangent + aside * vecCross({0.0, 0.0, 1.0}, tangent);
        return room.contains({point.x, point.y, room.getBase()});
    };
    int inside = 0;
    for (int step = 1; step < kSteps; ++step)
        inside += isInside(double(step) / kSteps, 0.0, beyond) && isInside(double(step) / kSteps, 0.0, -beyond);
    if (inside <= 1)
        return std::nullopt;
    return WallWithin{standing, {!isInside(0.0, -beyond, 0.0), !isInside(1.0, beyond, 0.0)}};
}

// Where the end of a wall meets another one: at its start or end (0, 1), or on its way (2).
// Corners are the same seen from either wall.
std::optional<int> findMeeting(const StandingWall& standing, int end, const StandingWall& other) {
    const GCurve& curve = *other.wall->getCurve();
    const double reach = std::max(standing.width, other.width) / 2 + kNear;
    XYZ point = standing.wall->getCurve()->getEnd(end);
    point.z = curve.getEnd(0).z;
    for (const int at : {0, 1})
        if (vecDist(point, curve.getEnd(at)) <= reach)
            return at;
    XYZ foot;
    bool isOnWall = false;
    if (curve.projectPoint(point, &foot, nullptr, false, &isOnWall) || !isOnWall || vecDist(point, foot) > reach)
        return std::nullopt;
    return 2;
}

// Whether one of the walls from the given one on completes a way from one side of the room to another, or around a part
// of it. What ends within the room divides nothing.
bool isDividedSince(int first, const std::vector<WallWithin>& walls) {
    // What is connected has the same root: the sides of the room (0), and both ends of each wall.
    std::vector<int> next(2 * walls.size() + 1);
    std::iota(next.begin(), next.end(), 0);
    const auto connect = [&](int a, int b) {
        while (next[a] != a)
            a = next[a] = next[next[a]];
        while (next[b] != b)
            b = next[b] = next[next[b]];
        next[a] = b;
        return a != b;
    };
    const int count = int(walls.size());
    for (int i = 0; i < 2 * count; ++i) {
        const WallWithin& own = walls[i / 2];
        if (own.endsAtSide[i % 2]) {
            connect(i + 1, 0);
            continue;
        }
        for (int other = 0; other < count; ++other)
            if (other != i / 2)
                if (const auto at = findMeeting(own.wall, i % 2, walls[other].wall))
                    connect(i + 1, 2 * other + 1 + *at % 2);
    }
    bool isDivided = false;
    for (int i = 0; i < count; ++i)
        isDivided |= !connect(2 * i + 1, 2 * i + 2) && i >= first;
    return isDivided;
}

std::vector<const RoomElem*> findRoomsWithin(const RoomElem& room) {
    std::vector<const RoomElem*> within;
    for (const RoomElem* other : findRoomsNear(room.getDocument(), room.getFloorBox()))
        if (standsWithin(*other, room) && elemsCoexist(other, &room))
            within.push_back(other);
    return within;
}

// Along one of its sides, but for what is too narrow to walk through.
bool isLinedWith(const std::vector<const RoomElem*>& rooms, const StandingWall& standing) {
    constexpr double kPassage = 1.5;
    const GCurve& curve = *standing.wall->getCurve();
    double lengths[2] = {0.0, 0.0};
    for (const RoomElem* room : rooms)
        for (const GCurve* edge : room->getOutline())
            if (const double length = getLengthAlong(*edge, curve, standing.width); length > 0.0) {
                const XYZ middle = edge->getPoint(0.5);
                XYZ foot;
                double place = 0.0;
                if (!curve.closestPoint(middle, &foot, &place))
                    lengths[vecCross(curve.getTangent(place, false), middle - foot).z > 0.0] += length;
            }
    return std::max(lengths[0], lengths[1]) > curve.approxLength() - kPassage;
}

// Whether some of the walls divide the room, together with the others. Those of a cabin that is a room of its own do
// not.
bool divide(const Walls& some, const Walls& others, const RoomElem& room) {
    std::vector<WallWithin> within;
    Walls around;
    const std::vector<const RoomElem*> rooms = findRoomsWithin(room);
    const auto sort = [&](const StandingWall& wall) {
        if (isLinedWith(rooms, wall))
            return;
        if (const auto found = findWithin(room, wall))
            within.push_back(*found);
        else
            around.push_back(wall);
    };
    std::ranges::for_each(others, sort);
    const int first = int(within.size());
    std::ranges::for_each(some, sort);
    for (WallWithin& wall : within)  // the room may reach into those around it
        for (const int end : {0, 1})
            wall.endsAtSide[end] |= std::ranges::any_of(
                around, [&](const StandingWall& other) { return findMeeting(wall.wall, end, other).has_value(); });
    return first < int(within.size()) && isDividedSince(first, within);
}

// ---- Walls that move ---------------------------------------------------------------------------------------------

// Beside the middle of its edge.
XYZ findPointWithin(const RoomElem& room, const GCurve& edge) {
    const XYZ middle = edge.getPoint(0.5), aside = 2 * kNear * vecCross({0.0, 0.0, 1.0}, edge.getTangent(0.5));
    const XYZ left = middle + aside;
    return room.contains({left.x, left.y, room.getBase()}) ? left : middle - aside;
}

struct MovedWall {
    Owner<GCurve> from, to;  // of the same kind, lines in the same sense
    double width = 0.0, newWidth = 0.0;
    bool wasGlass = false, isGlass = false;
    const VWall* now = nullptr;

    // Where the edge of a room that lay along it goes with the wall, without ends.
    Owner<GCurve> takeAlong(const GCurve& edge, const RoomElem& room) const {
        const XYZ within = findPointWithin(room, edge);
        if (const auto* line = asKindOf<GLine>(to.get())) {
            const auto& before = static_cast<const GLine&>(*from);
            const double distance = getNewDistance(getDistance(before, edge.getEnd(0)), getDistance(before, within));
            XYZ origin = line->getOrigin() + distance * getLeft(*line);
            origin.z = edge.getEnd(0).z;
            return Owner<GCurve>(GLine::unbounded(origin, line->getDirection()).copy().release());
        }
        const auto &before = static_cast<const GArc&>(*from), &now = static_cast<const GArc&>(*to);
        Owner<GArc> moved = static_cast<const GArc&>(edge).copy();
        const XYZ inwards = within - before.getCenter();
        moved->setRadius(now.getRadius() + getNewDistance(moved->getRadius() - before.getRadius(),
                                                          std::hypot(inwards.x, inwards.y) - before.getRadius()));
        XYZ way = now.getCenter() - before.getCenter();
        way.z = 0.0;
        moved->move(way);
        return Owner<GCurve>(moved.release());
    }

private:
    // From the line of the wall to the edge. The room lies on the side of the other distance.
    double getNewDistance(double distance, double within) const {
        if (wasGlass != isGlass)
            return isGlass ? 0.0 : std::copysign(newWidth / 2, within);
        return distance * newWidth / width;
    }
};

const Element* getFormerType(const ADocument& doc, const FormerElements& former, ElementId typeId) {
    const auto changed = former.find(typeId);
    return changed != former.end() && changed->second ? changed->second : doc.getElement(typeId);
}

bool isMoved(const MovedWall& wall) {
    return !areOneCurve(*wall.from, *wall.to) || wall.width != wall.newWidth || wall.wasGlass != wall.isGlass;
}

std::optional<MovedWall> findMotion(const GCurve* from, double width, bool wasGlass, const VWall* now) {
    const GCurve* to = now ? now->getCurve() : nullptr;
    MovedWall moved;
    if (!from || !to || from->curveType() != to->curveType())
        return std::nullopt;
    moved.from = from->copy();
    moved.to = to->copy();
    if (auto* line = asKindOf<GLine>(moved.to.get());
        line && vecDot(static_cast<const GLine*>(from)->getDirection(), line->getDirection()) < 0.0)
        line->flip();
    const Element* type = now->getDocument()->getElement(now->getTypeId());
    moved.width = width;
    moved.newWidth = getWidthOfType(type);
    moved.wasGlass = wasGlass;
    moved.isGlass = isGlass(type);
    moved.now = now;
    return moved.width > 0.0 && isMoved(moved) ? std::optional(std::move(moved)) : std::nullopt;
}

// Walls that have taken each other's places, as the end walls of a house that was mirrored: rooms stay where they are,
// and have another wall beside them.
class Exchange {
public:
    explicit Exchange(std::list<MovedWall>* walls) : m_walls(*walls) {
        std::multimap<double, const MovedWall*> arrived;
        for (const MovedWall& wall : m_walls)
            arrived.emplace(measure(*wall.to), &wall);
        for (const MovedWall& wall : m_walls)
            if (const MovedWall* successor = findSuccessor(wall, arrived))
                m_successors.emplace(&wall, successor);
    }

    void settle() {
        std::vector<std::pair<MovedWall*, const MovedWall*>> exchanged;
        for (MovedWall& wall : m_walls)
            if (const MovedWall* successor = getSuccessor(wall); successor && isAmongExchanged(wall, successor))
                exchanged.emplace_back(&wall, successor);
        std::vector<MovedWall> settled;
        for (const auto& [wall, successor] : exchanged)
            settled.push_back({wall->from->copy(), wall->from->copy(), wall->width, successor->newWidth, wall->wasGlass,
                               successor->isGlass, successor->now});
        for (size_t i = 0; i < settled.size(); ++i)
            *exchanged[i].first = std::move(settled[i]);
        m_walls.remove_if([](const MovedWall& wall) { return !isMoved(wall); });
    }

private:
    static bool coincide(const GCurve& a, const GCurve& b) {
        const auto isNear = [](const XYZ& one, const XYZ& other) {
            return std::hypot(one.x - other.x, one.y - other.y) <= kNear;
        };
        return isNear(a.getPoint(0.5), b.getPoint(0.5)) &&
               ((isNear(a.getEnd(0), b.getEnd(0)) && isNear(a.getEnd(1), b.getEnd(1))) ||
                (isNear(a.getEnd(0), b.getEnd(1)) && isNear(a.getEnd(1), b.getEnd(0))));
    }
    // The middle along a direction in which walls of a regular building hardly ever lie beside each other.
    static double measure(const GCurve& wall) {
        const XYZ middle = wall.getPoint(0.5);
        return middle.x + 0.618034 * middle.y;
    }
    static const MovedWall* findSuccessor(const MovedWall& wall,
                                          const std::multimap<double, const MovedWall*>& arrived) {
        const double place = measure(*wall.from), reach = 2 * kNear;
        for (auto it = arrived.lower_bound(place - reach); it != arrived.end() && it->first <= place + reach; ++it)
            if (it->second != &wall && it->second->now->getBaseLevelId() == wall.now->getBaseLevelId() &&
                coincide(*it->second->to, *wall.from))
                return it->second;
        return nullptr;
    }
    const MovedWall* getSuccessor(const MovedWall& wall) const {
        const auto found = m_successors.find(&wall);
        return found == m_successors.end() ? nullptr : found->second;
    }
    bool isAmongExchanged(const MovedWall& wall, const MovedWall* successor) const {
        for (size_t i = 0; successor && successor != &wall && i < m_walls.size(); ++i)
            successor = getSuccessor(*successor);
        return successor == &wall;
    }

    std::list<MovedWall>& m_walls;
    std::unordered_map<const MovedWall*, const MovedWall*> m_successors;  // who stands where each one was
};

std::list<MovedWall> findMovedWalls(const ADocument& doc, const FormerElements& former) {
    std::list<MovedWall> walls;
    const auto look = [&](const Element* formerWall, const Element* now) {
        const auto* before = asKindOf<VWall>(formerWall);
        const Element* type = before ? getFormerType(doc, former, before->getTypeId()) : nullptr;
        if (!before)
            return;
        if (auto moved = findMotion(before->getCurve(), getWidthOfType(type), isGlass(type), asKindOf<VWall>(now)))
            walls.push_back(std::move(*moved));
    };
    for (const auto& [id, before] : former) {
        look(before, doc.getElement(id));
        if (asKindOf<HostObjAttr>(before) && getWidthOfType(before) != getWidthOfType(doc.getElement(id)))
            for (const ElementId user : ElemDepFunctions::getUsers(&doc, id))
                if (const Element* wall = former.count(user) ? nullptr : doc.getElement(user))
                    look(wall, wall);
    }
    Exchange(&walls).settle();
    return walls;
}

// Between two edges, of which one at least has moved. None where they do not meet any more.
std::optional<XYZ> findCorner(const GLine& before, const GLine& after, const XYZ& old) {
    const double across = vecDot(after.getDirection(), getLeft(before)), away = getDistance(before, after.getOrigin());
    if (std::abs(across) > 1e-6)
        return after.getOrigin() - away / across * after.getDirection();
    if (std::abs(away) > kNear)
        return std::nullopt;
    return old - getDistance(before, old) * getLeft(before);
}

std::optional<XYZ> findCorner(const GCurve& before, const GCurve& after, const XYZ& old) {
    const auto *first = asKindOf<GLine>(&before), *second = asKindOf<GLine>(&after);
    if (first && second)
        return findCorner(*first, *second, old);
    XYZ corner, onBefore;
    if (intersectCurvesNearPnt(before, after, old, false, false, &corner))
        return corner;
    // One goes on where the other ends.
    if (after.projectPoint(old, &corner) || before.projectPoint(corner, &onBefore) || vecDist(corner, onBefore) > kNear)
        return std::nullopt;
    return corner;
}

// False when the curve would get no length, or run the other way.
bool setEnds(GCurve* curve, const XYZ& start, const XYZ& end) {
    if (auto* line = asKindOf<GLine>(curve)) {
        const bool isThere = vecDot(end - start, line->getDirection()) >= kNear;
        if (isThere)
            line->setEnds(start, end);
        return isThere;
    }
    double from = 0.0, to = 0.0, period = 0.0, params[2];
    if (curve->getEndParams(params) || curve->projectPoint(start, nullptr, &from) ||
        curve->projectPoint(end, nullptr, &to))
        return false;
    if (curve->isParamCyclic(&period)) {  // nearest to where it ended before
        from += period * std::round((params[0] - from) / period);
        to += period * std::round((params[1] - to) / period);
    }
    return from < to && curve->boundCurve(from, to) == Err_Success;
}

// Null when the room would lose a side. Where nothing has moved there is none among the moved edges.
Owner<CurveLoop> makeOutline(const CurveLoop& outline, const OwnerArr<GCurve>& moved) {
    const int count = outline.getNumCurves();
    const auto getCurve = [&](int i) -> const GCurve& { return moved[i] ? *moved[i] : *outline.getCurve(i); };
    std::vector<XYZ> starts(count);
    for (int i = 0; i < count; ++i) {
        const int before = (i + count - 1) % count;
        starts[i] = outline.getCurve(i)->getEnd(0);
        if (!moved[i] && !moved[before])
            continue;
        const std::optional<XYZ> corner = findCorner(getCurve(before), getCurve(i), starts[i]);
        if (!corner)
            return nullptr;
        starts[i] = *corner;
    }
    Owner<CurveLoop> result(new CurveLoop);
    for (int i = 0; i < count; ++i) {
        const bool isLine = asKindOf<GLine>(outline.getCurve(i));
        Owner<GCurve> edge = isLine ? outline.getCurve(i)->copy() : getCurve(i).copy();
        const int next = (i + 1) % count;
        if ((moved[i] || moved[next] || moved[(i + count - 1) % count]) &&
            !setEnds(edge.get(), starts[i], starts[next]))
            return nullptr;
        result->append(std::move(edge));
    }
    return result;
}

// Where the walls take an edge, without ends. Null when it stays.
Owner<GCurve> takeAlong(const GCurve& edge, const RoomElem& room, const std::vector<const MovedWall*>& walls,
                        double reach = 0.0) {
    std::vector<std::pair<Owner<GCurve>, double>> ways;
    for (const MovedWall* wall : walls) {
        const double length = getLengthAlong(edge, *wall->from, wall->width, reach);
        Owner<GCurve> way = length > 0.0 ? wall->takeAlong(edge, room) : Owner<GCurve>();
        if (!way || areOneCurve(edge, *way))
            continue;
        auto same = std::ranges::find_if(ways, [&](const auto& other) { return areOneCurve(*other.first, *way); });
        if (same == ways.end())
            same = ways.emplace(same, std::move(way), 0.0);
        same->second += length;
        if (isEnough(same->second, edge))
            return std::move(same->first);
    }
    return nullptr;
}

// At an outer corner a wall reaches as far beyond its line as the other one is thick there. A short edge may lie beside
// nothing else.
Owner<GCurve> takeAlongOrAtCorner(const GCurve& edge, const RoomElem& room,
                                  const std::vector<const MovedWall*>& walls) {
    constexpr double kThickest = 5.0;
    if (Owner<GCurve> way = takeAlong(edge, room, walls))
        return way;
    if (!takeAlong(edge, room, walls, kThickest / 2))
        return nullptr;
    kvo::Set<const VWall*> moved;
    double thickest = 0.0;
    for (const MovedWall* wall : walls) {
        moved.insert(wall->now);
        thickest = std::max(thickest, wall->width);
    }
    const Walls others = findWalls(room, moved);
    for (const StandingWall& wall : others)
        thickest = std::max(thickest, wall.width);
    return isEnough(getLengthAlong(edge, others), edge) ? nullptr : takeAlong(edge, room, walls, thickest / 2);
}

// The shorter part of an edge takes the room nowhere.
bool isMovedInPart(const GCurve& edge, const RoomElem& room, const std::vector<const MovedWall*>& walls) {
    return std::ranges::any_of(walls, [&](const MovedWall* wall) {
        const bool isAlong = getLengthAlong(edge, *wall->from, wall->width) > wall->width + kNear;
        return isAlong && !areOneCurve(edge, *wall->takeAlong(edge, room));
    });
}

// Without those that were moved into it with their walls.
size_t countRoomsThatWereWithin(const RoomElem& room) {
    const FormerElements former = CommitRounds::getFormerElements(*room.getDocument());
    return std::ranges::count_if(findRoomsWithin(room), [&](const RoomElem* other) {
        const auto changed = former.find(other->getId());
        const auto* before = changed == former.end() ? nullptr : asKindOf<RoomElem>(changed->second);
        return !before || standsWithin(*before, room);
    });
}

// False when it can't, when a part of a wall has stayed, or when the room would reach beyond another wall or take in
// another room.
bool takeEdgesAlong(const OwnerArr<GCurve>& edges, const std::vector<const MovedWall*>& walls, RoomElem* room) {
    kvo::Set<const VWall*> moved;
    double thickest = 0.0;
    for (const MovedWall* wall : walls)
        if (!areOneCurve(*wall->from, *wall->to)) {
            moved.insert(wall->now);
            thickest = std::max(thickest, wall->width);
        }
    const auto findOthers = [&] { return moved.empty() ? Walls() : findWalls(*room, moved); };
    const Walls others = findOthers();
    for (int i = 0; i < room->getOutline().getNumCurves(); ++i)
        if (edges[i] && getLengthAlong(*room->getOutline().getCurve(i), others) > thickest + kNear)
            return false;
    const bool wasDivided = divide(others, {}, *room);
    const size_t numWithin = countRoomsThatWereWithin(*room);
    Owner<CurveLoop> before = room->getOutline().copy();
    if (!room->setOutline(makeOutline(room->getOutline(), edges)))
        return false;
    const bool takesRoomsIn = findRoomsWithin(*room).size() > numWithin;
    if (!takesRoomsIn && (wasDivided || !divide(findOthers(), {}, *room)))
        return true;
    room->setOutline(std::move(before));
    return false;
}

// Rooms of a group are alike in all its places, and between two modifications they only follow what changes everywhere:
// its own walls when their type gets thicker. False when some of them have gone without it.
bool follow(RoomElem* room, const std::vector<const MovedWall*>& walls) {
    const bool isHeld = isHeldByGroup(*room);
    std::vector<const MovedWall*> own, others;
    for (const MovedWall* wall : walls) {
        const bool isEverywhere = wall->now->getGroupId() == room->getGroupId() && areOneCurve(*wall->from, *wall->to);
        (isHeld && !isEverywhere ? others : own).push_back(wall);
    }
    OwnerArr<GCurve> moved;
    bool isAnyMoved = false, staysBehind = false;
    for (const GCurve* edge : room->getOutline()) {
        moved.append(takeAlongOrAtCorner(*edge, *room, own));
        isAnyMoved |= moved.back() != nullptr;
        staysBehind |=
            bool(takeAlongOrAtCorner(*edge, *room, others)) || (!moved.back() && isMovedInPart(*edge, *room, walls));
    }
    if (isAnyMoved && !takeEdgesAlong(moved, walls, room))
        staysBehind = true;
    return !staysBehind;
}

// Rooms that were drawn or moved in the same change lie where they shall, unless a wall has been moved since.
bool isLaidAnew(const RoomElem& room, const FormerElements& former) {
    const auto changed = former.find(room.getId());
    return changed != former.end() &&
           (!changed->second || !room.hasOutlineOf(static_cast<const RoomElem&>(*changed->second)));
}

// A bath in a corner is moved with its own walls along the outer ones, which stay: its walls still end there, and so
// does the bath.
void reachToStayingWalls(RoomElem* room, const CurveLoop& before, const std::list<MovedWall>& moved) {
    kvo::Set<const VWall*> own;
    for (const MovedWall& wall : moved)
        own.insert(wall.now);
    const Walls around = findWalls(*room, {}), staying = findWalls(*room, own, &before);
    OwnerArr<GCurve> edges;
    bool isAnyLeft = false, isMovedWithWall = false;
    for (int i = 0; i < room->getOutline().getNumCurves(); ++i) {
        const GCurve &now = *room->getOutline().getCurve(i), &was = *before.getCurve(i);
        const bool isLeft = !isEnough(getLengthAlong(now, around), now) && isEnough(getLengthAlong(was, staying), was);
        edges.append(isLeft ? was.copy() : Owner<GCurve>());
        isAnyLeft |= isLeft;
        isMovedWithWall |= std::ranges::any_of(moved, [&](const MovedWall& wall) {
            return getLengthAlong(was, *wall.from, wall.width) > 0.0 &&
                   getLengthAlong(now, *wall.to, wall.newWidth) > 0.0;
        });
    }
    Owner<CurveLoop> outline = isAnyLeft && isMovedWithWall ? makeOutline(room->getOutline(), edges) : nullptr;
    Owner<CurveLoop> alone = room->getOutline().copy();
    if (!outline || !room->setOutline(std::move(outline)))
        return;
    const Walls enclosing = findWalls(*room, {});
    const bool isEnclosed = std::ranges::all_of(
        room->getOutline(), [&](const GCurve* edge) { return isEnough(getLengthAlong(*edge, enclosing), *edge); });
    if (!isEnclosed || divide(enclosing, {}, *room))
        room->setOutline(std::move(alone));
}

Arr<const RoomElem*> findRoomsAt(ADocument* doc, const GCurve& wall, double width) {
    Outline box;
    wall.addToBBox(&box);
    box.addMargin_(width);
    return findRoomsNear(doc, box);
}

void followWalls(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    std::list<MovedWall> walls = findMovedWalls(*doc, former);
    for (const auto& [id, element] : former)
        if (auto* room = doc->getElementAs<RoomElem>(id))
            if (const auto* before = asKindOf<RoomElem>(element);
                before && !room->getWallsWhenDrawn() && !isHeldByGroup(*room) && isLaidAnew(*room, former))
                reachToStayingWalls(room, before->getOutline(), walls);
    kvo::Map<ElementId, std::vector<const MovedWall*>> rooms;
    for (const MovedWall& wall : walls)
        for (const RoomElem* room : findRoomsAt(doc, *wall.from, wall.width))
            if (!isLaidAnew(*room, former) && mayBound(*room, *wall.now) && isOlderThan(*wall.now, *room))
                rooms[room->getId()].push_back(&wall);
    for (const auto& [id, before] : former) {
        const auto* room = doc->getElementAs<RoomElem>(id);
        if (!room || !room->getWallsWhenDrawn() || !isLaidAnew(*room, former))
            continue;
        for (const WallsAround::Line& line : room->getWallsWhenDrawn()->lines)
            if (auto moved =
                    findMotion(line.curve.get(), line.width, line.isGlass, doc->getElementAs<VWall>(line.wallId));
                moved && mayBound(*room, *moved->now)) {
                walls.push_back(std::move(*moved));
                rooms[id].push_back(&walls.back());
            }
    }
    kvo::Set<ElementId> left;
    for (const auto& [id, around] : rooms)
        if (!follow(doc->getElementAs<RoomElem>(id), around))
            left.insert(id);
    tell(doc, kKeepsOutline, left);
}

// Walls move others: those of a row follow its first one.
const RegisterSettledCheck kFollowWalls(followWalls, RegisterSettledCheck::Changes::AlsoMembers);
const RegisterSettledCheck kTouchRoomsAround(touchRoomsAroundChanged, RegisterSettledCheck::Changes::Nothing);

// ---- Walls that come and go ---------------------------------------------------------------------------------------

// What has become of the walls of a room.
struct ChangedWalls {
    Walls gone, come;  // those that stand elsewhere now are both
};

// Where a wall stood along an edge there is a gap now. One that is narrower than the wall is thick belongs to a corner.
bool isOpened(const RoomElem& room, const Walls& unchanged, const ChangedWalls& changed) {
    Walls before = unchanged, now = unchanged;
    before.insert(before.end(), changed.gone.begin(), changed.gone.end());
    now.insert(now.end(), changed.come.begin(), changed.come.end());
    double thickest = 0.0;
    for (const StandingWall& wall : changed.gone)
        thickest = std::max(thickest, wall.width);
    return std::ranges::any_of(room.getOutline(), [&](const GCurve* edge) {
        const double length = getLengthAlong(*edge, before);
        return isEnough(length, *edge) && length - getLengthAlong(*edge, now) > thickest + kNear;
    });
}

// How much of a straight edge lies in walls. Rooms may reach to the line of glass.
double getLengthInWalls(const RoomElem& room, const GLine& edge, const Walls& walls) {
    const XYZ within = findPointWithin(room, edge);
    double length = 0.0;
    for (const auto& [wall, width] : walls) {
        const auto* line =
            isGlass(room.getDocument()->getElement(wall->getTypeId())) ? nullptr : asKindOf<GLine>(wall->getCurve());
        const double distance = line ? getDistance(*line, edge.getEnd(0)) : 0.0,
                     side = line && getDistance(*line, within) < distance ? -1.0 : 1.0;
        if (line && side * distance < width / 2 - kNear)
            length += getLengthAlong(edge, *line, width, 0.0);
    }
    return length;
}

// Where one was made longer, what stood beside it may have been thinner.
bool isEntered(const RoomElem& room, const ChangedWalls& changed) {
    double thickest = 0.0;
    for (const StandingWall& wall : changed.come)
        thickest = std::max(thickest, wall.width);
    return std::ranges::any_of(room.getOutline(), [&](const GCurve* edge) {
        const auto* line = asKindOf<GLine>(edge);
        return line && getLengthInWalls(room, *line, changed.come) - getLengthInWalls(room, *line, changed.gone) >
                           thickest + kNear;
    });
}

// Of a room that ends at the faces of others.
bool isInThickerWall(const RoomElem& room) {
    const Walls walls = findWalls(room, {});
    bool isWithin = false, isAtFace = false;
    for (const GCurve* edge : room.getOutline())
        if (const auto* line = asKindOf<GLine>(edge); line && isEnough(getLengthAlong(*line, walls), *line))
            (isEnough(getLengthInWalls(room, *line, walls), *line) ? isWithin : isAtFace) = true;
    return isWithin && isAtFace;
}

bool standAlike(const VWall& a, const VWall& b) {
    const auto areAtOnePlace = [&](double place) {
        const XYZ away = a.getCurve()->getPoint(place) - b.getCurve()->getPoint(place);
        return std::hypot(away.x, away.y) <= kVecTolerance;
    };
    double above[2] = {0.0, 0.0};
    a.getHeightAboveLevel(&above[0]);
    b.getHeightAboveLevel(&above[1]);
    return areAtOnePlace(0.0) && areAtOnePlace(0.5) && areAtOnePlace(1.0) && above[0] == above[1] &&
           a.getHeight() == b.getHeight() && a.getBaseLevelId() == b.getBaseLevelId() &&
           a.getDesignOptionId() == b.getDesignOptionId() && a.getCreatedPhaseId() == b.getCreatedPhaseId() &&
           a.getDemolishedPhaseId() == b.getDemolishedPhaseId();
}

// The rooms stay as they are: only who draws them knows which of them become one, or two.
void tellOfOtherWalls(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    kvo::Map<ElementId, ChangedWalls> rooms;
    const auto enter = [&](const VWall* wall, double width, Walls ChangedWalls::*walls) {
        if (wall && !wall->isInAFamily())
            for (const RoomElem* room : findRoomsAt(doc, *wall->getCurve(), width))
                if (!isLaidAnew(*room, former) && bounds(*wall, *room))
                    (rooms[room->getId()].*walls).push_back({wall, width});
    };
    for (const auto& [id, before] : former) {
        const auto *was = asKindOf<VWall>(before), *now = doc->getElementAs<VWall>(id);
        was = was && was->getCurve() ? was : nullptr;
        now = now && now->getCurve() ? now : nullptr;
        if (was && now && standAlike(*was, *now))
            continue;
        enter(was, was ? getWidthOfType(getFormerType(*doc, former, was->getTypeId())) : 0.0, &ChangedWalls::gone);
        enter(now, now ? getWidth(*now) : 0.0, &ChangedWalls::come);
    }
    kvo::Set<ElementId> concerned;
    for (const auto& [id, changed] : rooms) {
        const auto* room = doc->getElementAs<RoomElem>(id);
        kvo::Set<const VWall*> come;
        for (const StandingWall& each : changed.come)
            come.insert(each.wall);
        const Walls unchanged = findWalls(*room, come);
        const bool isConcerned = isOpened(*room, unchanged, changed) || isEntered(*room, changed) ||
                                 (divide(changed.come, unchanged, *room) && !divide(changed.gone, unchanged, *room));
        if (isConcerned && !doc->getFailures()->isAnyAbout({id}))  // it may have been told already
            concerned.insert(id);
    }
    tell(doc, kOtherWalls, concerned);
    kvo::Set<ElementId> repeated;
    for (const auto& [id, before] : former)
        if (const auto* room = before ? nullptr : doc->getElementAs<RoomElem>(id);
            room && DLLAccess_Replico::getInstance().isCopyInArray(room) && isInThickerWall(*room))
            repeated.insert(id);
    tell(doc, kKeepsOutline, repeated);
    for (const auto& [id, before] : former)
        if (auto* room = doc->getElementAs<RoomElem>(id))
            room->forgetWallsWhenDrawn();
}
const RegisterSettledCheck kTellOfOtherWalls(tellOfOtherWalls, RegisterSettledCheck::Changes::Nothing);

}  // namespace

WallsAround::WallsAround(const RoomElem& room) {
    for (const VWall* wall : findWallsNear(room, room.getOutline()))
        lines.push_back({wall->getId(), wall->getCurve()->copy(), getWidth(*wall),
                         ::isGlass(wall->getDocument()->getElement(wall->getTypeId()))});
}

bool isWalledOff(const RoomElem& room, const RoomElem& outer) {
    const Walls walls = findWalls(outer, {});
    const auto isAtBoundary = [&](const GCurve& edge) {
        const XYZ middle = edge.getPoint(0.5);
        return std::ranges::any_of(outer.getOutline(), [&](const GCurve* side) {
            double distance = 0.0;
            return !side->closestPoint({middle.x, middle.y, outer.getBase()}, nullptr, nullptr, true, &distance) &&
                   distance <= kNear;
        });
    };
    return std::ranges::all_of(room.getOutline(), [&](const GCurve* edge) {
        return isEnough(getLengthAlong(*edge, walls), *edge) || isAtBoundary(*edge);
    });
}

Owner<CurveLoop> makeOutlineWithWalls(const RoomElem& room) {
    const Walls walls = findWalls(room, {});
    OwnerArr<GCurve> edges;
    for (const GCurve* edge : room.getOutline()) {
        const auto getLength = [&](const StandingWall& standing) {
            return getLengthAlong(*edge, *standing.wall->getCurve(), standing.width);
        };
        const auto longest = std::ranges::max_element(walls, {}, getLength);
        Owner<GCurve> beyond;
        if (longest != walls.end() && getLength(*longest) > 0.0) {
            MovedWall mirrored;  // as far from its line, but on the other side
            mirrored.from = longest->wall->getCurve()->copy();
            mirrored.to = longest->wall->getCurve()->copy();
            mirrored.width = longest->width;
            mirrored.newWidth = -longest->width;
            beyond = mirrored.takeAlong(*edge, room);
        }
        edges.append(std::move(beyond));
    }
    Owner<CurveLoop> outline = makeOutline(room.getOutline(), edges);
    return outline ? std::move(outline) : room.getOutline().copy();
}
