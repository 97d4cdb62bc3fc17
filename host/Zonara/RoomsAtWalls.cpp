// Updates rooms when their walls change. There is no stored relation: if the outline was that of an area enclosed by
// walls, the room gets the new outline of that area.
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/VecOps.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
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
#include "Zonara/RoomPlan.h"
#include "Zonara/RoomsWithin.h"
#include "Zonara/WallsAround.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

namespace {

constexpr double kNear = 0.01;
constexpr XYZ kUp{0.0, 0.0, 1.0};
// Curtain walls have no layers. Rooms are drawn up to their location line, or to their panels and mullions.
constexpr double kGlassWidth = 0.5;
constexpr FailureDefinitionId kKeepsOutline{"C2E7B8A4-5D10-4F6B-9A37-61D4E0F2B9C5"};
constexpr FailureDefinitionId kNewPlace{"7A1D5E93-0C64-4B28-8EF1-39B6D2C7A054"};
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kKeepsOutline, FailureSeverity::Warning, {"String_Zonara_KeepsOutline", 60606}),
    defineFailure(kNewPlace, FailureSeverity::Warning, {"String_Zonara_NewPlace", 60616}),
};

// Corresponding rooms in groups of the same type are only reported once.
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

bool isGlass(const Element* type) {
    const auto* layers = asKindOf<HostObjAttr>(type);
    return layers && layers->hasCurtainGrid();
}
double getWidth(const Element* type) {
    const auto* layers = asKindOf<HostObjAttr>(type);
    return isGlass(type) ? kGlassWidth : layers ? layers->getTotalLayersWidth() : 0.0;
}
const Element* getType(const VWall& wall) { return wall.getDocument()->getElement(wall.getTypeId()); }

Outline getPlace(const CurveLoop& outline, double height) {
    Outline place;
    outline.getBBox(&place);
    place.addPoint(place.getMin() + XYZ(0.0, 0.0, height));
    return place;
}

std::vector<const VWall*> findWallsNear(ADocument* doc, Outline place) {
    place.addMargin_(kGlassWidth / 2 + kNear);  // for a curtain wall, the box only contains its line
    kvo::Set<ElementId> near;
    if (DocumentJoinHandler* places = DocumentJoinHandler::get(doc))
        places->findNear(place, &near);
    std::vector<const VWall*> walls;
    for (const ElementId id : near)
        if (const auto* wall = doc->getElementAs<VWall>(id); wall && wall->getCurve())
            walls.push_back(wall);
    return walls;
}

// ---- Changed walls -------------------------------------------------------------------------------------------------

struct ChangedWall {
    const VWall *before = nullptr, *now = nullptr;  // null for a new or a deleted wall
    const Element* formerType = nullptr;
    Outline place{};  // of both, on all storeys
};
using ChangedWalls = std::map<ElementId, ChangedWall>;

bool haveEqualPlacement(const VWall& a, const VWall& b) {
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

ChangedWalls findChangedWalls(const ADocument& doc, const FormerElements& former) {
    ChangedWalls walls;
    const auto getWall = [](const Element* element) {
        const auto* wall = asKindOf<VWall>(element);
        return wall && wall->getCurve() && !wall->isInAFamily() ? wall : nullptr;
    };
    const auto look = [&](ElementId id, const Element* before) {
        ChangedWall wall{getWall(before), getWall(doc.getElement(id))};
        wall.formerType = wall.before ? findFormer(former, doc, wall.before->getTypeId()) : nullptr;
        if (wall.before && wall.now) {
            const Element* type = getType(*wall.now);
            if (haveEqualPlacement(*wall.before, *wall.now) && getWidth(wall.formerType) == getWidth(type) &&
                isGlass(wall.formerType) == isGlass(type))
                return;
        }
        for (const VWall* each : {wall.before, wall.now})
            if (each)
                each->getCurve()->addToBBox(&wall.place);
        if (wall.place.isEmpty())
            return;
        wall.place.addMargin_(std::max(getWidth(wall.formerType), wall.now ? getWidth(getType(*wall.now)) : 0.0));
        wall.place.addPoint(wall.place.getMin() - 1e6 * kUp);
        wall.place.addPoint(wall.place.getMax() + 1e6 * kUp);
        walls.emplace(id, wall);
    };
    for (const auto& [id, before] : former) {
        look(id, before);
        if (asKindOf<HostObjAttr>(before) && getWidth(before) != getWidth(doc.getElement(id)))
            for (const ElementId user : ElemDepFunctions::getUsers(&doc, id))
                if (!former.count(user))
                    look(user, doc.getElement(user));
    }
    return walls;
}

// ---- Walls that bound a room ---------------------------------------------------------------------------------------

// Walls and rooms of the storey below may stick out of the floor, for instance while the storeys get other heights.
bool areOnOneStorey(double base, double height, double otherBase, double otherHeight) {
    const double shared = std::min(base + height, otherBase + otherHeight) - std::max(base, otherBase);
    return shared > std::min(height, otherHeight) / 2;
}
bool areOnOneStorey(const RoomElem& a, const RoomElem& b) {
    return areOnOneStorey(a.getBase(), a.getHeight(), b.getBase(), b.getHeight());
}

// Also true for a deleted wall, unless its level was deleted, too.
bool mayBound(const RoomElem& room, const VWall& wall) {
    const auto* level = room.getDocument()->getElementAs<Level>(wall.getBaseLevelId());
    const ElementId option = wall.getDesignOptionId();
    double base = 0.0;
    wall.getHeightAboveLevel(&base);  // unchanged if the wall is on its level
    base += level ? level->getElevation() : 0.0;
    return level && areOnOneStorey(room.getBase(), room.getHeight(), base, wall.getHeight()) &&
           (!option.isValid() || option == room.getDesignOptionId()) && elemsCoexist(&room, &wall);
}

// True if the wall exists as long as the room.
bool bounds(const VWall& wall, const RoomElem& room) {
    const ElementId end = wall.getDemolishedPhaseId();
    return mayBound(room, wall) && (!end.isValid() || getPresence(room, end) == Presence::Demolished);
}

// In earlier phases, rooms have the outline that they had before later walls were built. Rooms in groups must be the
// same for all groups of a type, so outside a modification they only follow changes that affect all of them, such as a
// new thickness of the group's own walls.
enum class Walls { ToFollow, WhenBuilt, All };

bool isSeen(const VWall& wall, const RoomElem& room, Walls which) {
    return which == Walls::All ? bounds(wall, room)
                               : mayBound(room, wall) && getPresence(wall, room.getCreatedPhaseId()) == Presence::There;
}

bool isFollowed(const ChangedWall& wall, const RoomElem& room) {
    return !isHeldByGroup(room) || (wall.before && wall.now && wall.now->getGroupId() == room.getGroupId() &&
                                    haveEqualPlacement(*wall.before, *wall.now));
}

WallLine makeLine(const GCurve& curve, double width, const RoomElem& room) {
    WallLine line{curve.copy(), width};
    line.curve->move({0.0, 0.0, room.getBase() - curve.getEnd(0).z});
    return line;
}

Owner<CurveLoop> liftTo(const RoomElem& room, const CurveLoop& outline) {
    return outline.transformLoop(Trf::translation({0.0, 0.0, room.getBase() - outline.getCurve(0)->getEnd(0).z}));
}

// Null if the room wasn't drawn by these changes. It has already followed earlier ones, or couldn't.
const WallsAround* getWallsWhenDrawn(const RoomElem& room, const FormerElements& former) {
    return former.count(room.getId()) ? room.getWallsWhenDrawn() : nullptr;
}

// The outline before the room followed its walls, at its current height.
Owner<CurveLoop> getOrigin(const RoomElem& room, const FormerElements& former) {
    const WallsAround* walls = getWallsWhenDrawn(room, former);
    const auto* before = findFormer<RoomElem>(former, *room.getDocument(), room.getId());
    return liftTo(room, walls ? *walls->outline : before ? before->getOutline() : room.getOutline());
}

// Whether the room was moved by the user, not drawn.
bool isRelocatedByUser(const RoomElem& room, const CurveLoop& origin) {
    return !room.getWallsWhenDrawn() && !room.hasFollowedWalls() && !areAlike(origin, room.getOutline(), kVecTolerance);
}

bool isNewCopy(const RoomElem& room, const FormerElements& former) {
    return !findFormer(former, *room.getDocument(), room.getId()) && !room.getWallsWhenDrawn();
}

// `drawn` is null if the walls haven't changed since the room was drawn.
RoomPlan makePlan(const RoomElem& room, const CurveLoop& origin, const Outline& place, const ChangedWalls& changed,
                  Walls which, const WallsAround* drawn = nullptr) {
    std::vector<PlanWall> walls;
    for (const VWall* wall : findWallsNear(room.getDocument(), place))
        if (!changed.count(wall->getId()) && isSeen(*wall, room, which)) {
            const Element* type = getType(*wall);
            // The room may have followed it since it was drawn.
            const WallsAround::Line* line = drawn ? drawn->findLine(wall->getId()) : nullptr;
            walls.push_back(
                {line ? makeLine(*line->curve, line->width, room) : makeLine(*wall->getCurve(), getWidth(type), room),
                 makeLine(*wall->getCurve(), getWidth(type), room), line ? line->isGlass : isGlass(type),
                 isGlass(type)});
        }
    for (const auto& [id, change] : changed) {
        if (!change.place.intersects(place))
            continue;
        PlanWall wall;
        if (const WallsAround::Line* line = drawn ? drawn->findLine(id) : nullptr) {
            // All changes that a room follows were made after it was drawn. The wall may have been demolished.
            const bool isBefore = !change.now || (which == Walls::ToFollow && change.before);
            if (isSeen(isBefore ? *change.before : *change.now, room, which))
                wall.before = makeLine(*line->curve, line->width, room);
            wall.wasGlass = line->isGlass;
        } else if (!drawn && change.before && isSeen(*change.before, room, which)) {
            wall.before = makeLine(*change.before->getCurve(), getWidth(change.formerType), room);
            wall.wasGlass = isGlass(change.formerType);
        }
        if (which == Walls::ToFollow && !isFollowed(change, room)) {
            if (wall.before.curve)
                wall.now = {wall.before.curve->copy(), wall.before.width};
            wall.isGlass = wall.wasGlass;
        } else if (change.now && isSeen(*change.now, room, which)) {
            const Element* type = getType(*change.now);
            wall.now = makeLine(*change.now->getCurve(), getWidth(type), room);
            wall.isGlass = isGlass(type);
        }
        walls.push_back(std::move(wall));
    }
    return RoomPlan(origin, std::move(walls));
}

RoomPlan makePlan(const RoomElem& room) {
    return makePlan(room, room.getOutline(), getPlace(room.getOutline(), room.getHeight()), {}, Walls::All);
}

kvo::Set<ElementId> findRoomsAt(ADocument* doc, const ChangedWalls& walls) {
    kvo::Set<ElementId> rooms;
    if (walls.empty() ||
        !doc->getElementTable().hasAny([](const Element* element) { return asKindOf<RoomElem>(element) != nullptr; }))
        return rooms;  // avoids computing the positions of all elements
    for (const auto& [id, wall] : walls)
        for (const RoomElem* room : findRoomsNear(doc, wall.place))
            if (!rooms.count(room->getId()) &&
                ((wall.before && mayBound(*room, *wall.before)) || (wall.now && mayBound(*room, *wall.now))))
                rooms.insert(room->getId());
    return rooms;
}

// ---- Following the walls -------------------------------------------------------------------------------------------

// Null if the outline stays the same.
Owner<CurveLoop> findNewOutline(const RoomElem& room, const ChangedWalls& changed, const FormerElements& former) {
    const Owner<CurveLoop> origin = getOrigin(room, former);
    const bool isMoved = isRelocatedByUser(room, *origin);
    Outline place = getPlace(*origin, room.getHeight());
    for (const bool isWide : {false, true}) {  // few rooms become so large that they are bounded by walls further away
        if (isWide)
            place.addMargin_(std::max(place.getSize().x, place.getSize().y));
        const RoomPlan plan = makePlan(room, *origin, place, changed, Walls::ToFollow, getWallsWhenDrawn(room, former));
        if (!plan.wasBetweenWalls() ||
            (isMoved && (isHeldByGroup(room) || plan.hasOpenEdges() || !plan.isMovedWithWalls(room.getOutline()))))
            return nullptr;
        // For example, a bathroom in a corner is moved with its own walls, but also uses the outer walls, which stay in
        // place.
        const CurveLoop* outline =
            isMoved ? plan.findOutlineAround(findPointWithin(room.getOutline())) : plan.findOutline();
        if (outline && (isWide || place.contains(getPlace(*outline, 0.0), kNear)))
            return areAlike(*outline, room.getOutline(), kVecTolerance) ? nullptr : outline->copy();
    }
    return nullptr;
}

using NewOutlines = std::map<ElementId, Owner<CurveLoop>>;

// If the wall between two rooms was removed, each of them would take over the other.
bool absorbsOtherRoom(const RoomElem& room, const NewOutlines& outlines, const FormerElements& former) {
    const CurveLoop& now = *outlines.at(room.getId());
    return std::ranges::any_of(
        findRoomsNear(room.getDocument(), getPlace(now, room.getHeight())), [&](const RoomElem* other) {
            const auto moved = outlines.find(other->getId());
            const CurveLoop& theirs = moved == outlines.end() ? other->getOutline() : *moved->second;
            return other != &room && areOnOneStorey(room, *other) && elemsCoexist(&room, other) &&
                   liesWithin(theirs, now) && !liesWithin(*getOrigin(*other, former), *getOrigin(room, former));
        });
}

// The walls at the copy may be thicker than those of the original. Rooms in arrays and groups stay the same as their
// originals.
void fitCopies(ADocument* doc, const FormerElements& former, const ChangedWalls& changed) {
    for (const auto& [id, before] : former) {
        auto* room = doc->getElementAs<RoomElem>(id);
        if (!room || !isNewCopy(*room, former) || room->getGroupId().isValid() ||
            DLLAccess_Replico::getInstance().isCopyInArray(room) || !makePlan(*room).isInWalls())
            continue;
        const Owner<CurveLoop> outline = room->getOutline().copy();
        const Outline place = getPlace(*outline, room->getHeight());
        room->takeOutline(makePlan(*room, *outline, place, changed, Walls::All).makeOutlineAtFaces());
    }
}

void followWalls(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const ChangedWalls changed = findChangedWalls(*doc, former);
    fitCopies(doc, former, changed);
    NewOutlines outlines;
    for (const ElementId id : findRoomsAt(doc, changed))
        if (const auto& room = *doc->getElementAs<RoomElem>(id); !isNewCopy(room, former))
            if (Owner<CurveLoop> outline = findNewOutline(room, changed, former))
                outlines.emplace(id, std::move(outline));
    std::vector<RoomElem*> following;
    for (const auto& [id, outline] : outlines)
        if (auto* room = doc->getElementAs<RoomElem>(id); !absorbsOtherRoom(*room, outlines, former))
            following.push_back(room);
    for (RoomElem* room : following) {
        Owner<CurveLoop>& outline = outlines.at(room->getId());
        isHeldByGroup(*room) ? room->followWalls(std::move(outline)) : room->takeOutline(std::move(outline));
    }
}

// Walls can move other members: those of an array follow the first one.
const RegisterSettledCheck kFollowWalls(followWalls, RegisterSettledCheck::Changes::AlsoMembers);
const RegisterSettledCheck kTouchRoomsAround(touchRoomsAroundChanged, RegisterSettledCheck::Changes::Nothing);

// ---- Messages ------------------------------------------------------------------------------------------------------

// Whether the place is inside the room and contains no other room.
bool isEmptyPlaceWithin(const CurveLoop& place, const RoomElem& room) {
    return liesWithin(place, room.getOutline()) && !areAlike(place, room.getOutline()) &&
           std::ranges::none_of(findRoomsNear(room.getDocument(), getPlace(place, room.getHeight())),
                                [&](const RoomElem* other) {
                                    return other != &room && areOnOneStorey(room, *other) &&
                                           elemsCoexist(&room, other) && liesWithin(other->getOutline(), place);
                                });
}

bool hasLostWalls(const RoomPlan& plan, const RoomElem& room) {
    return (plan.wasBetweenWalls() || !plan.isLinedAsBefore()) && !plan.isBetweenWalls(room.getOutline());
}

// Whether some of the walls don't exist for the whole lifetime of the room.
bool areSeenInPart(const ChangedWalls& changed, const RoomElem& room) {
    const auto isSeenInPart = [&](const VWall* wall) {
        return wall && isSeen(*wall, room, Walls::All) != isSeen(*wall, room, Walls::WhenBuilt);
    };
    return std::ranges::any_of(
        changed, [&](const auto& wall) { return isSeenInPart(wall.second.before) || isSeenInPart(wall.second.now); });
}

// Only the user can decide which rooms are merged or divided.
void warnAboutChangedRooms(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const ChangedWalls changed = findChangedWalls(*doc, former);
    kvo::Set<ElementId> left, divided;
    for (const ElementId id : findRoomsAt(doc, changed)) {
        const auto& room = *doc->getElementAs<RoomElem>(id);
        const Owner<CurveLoop> origin = getOrigin(room, former);
        if (isRelocatedByUser(room, *origin) || isNewCopy(room, former))
            continue;
        Outline place = getPlace(*origin, room.getHeight());
        place.addOutline(getPlace(room.getOutline(), room.getHeight()));
        const WallsAround* drawn = getWallsWhenDrawn(room, former);
        const RoomPlan plan = makePlan(room, *origin, place, changed, Walls::All, drawn);
        if (hasLostWalls(plan, room) ||
            (areSeenInPart(changed, room) &&
             hasLostWalls(makePlan(room, *origin, place, changed, Walls::WhenBuilt, drawn), room)))
            left.insert(id);
        else if (std::ranges::any_of(plan.findNewPlaces(),
                                     [&](const CurveLoop* place) { return isEmptyPlaceWithin(*place, room); }))
            divided.insert(id);
    }
    for (const auto& [id, before] : former)
        if (const auto* room = doc->getElementAs<RoomElem>(id);
            room && isNewCopy(*room, former) &&
            (room->getGroupId().isValid() || DLLAccess_Replico::getInstance().isCopyInArray(room)) &&
            makePlan(*room).isInWalls())
            left.insert(id);
    tell(doc, kKeepsOutline, left);
    tell(doc, kNewPlace, divided);
    for (const auto& [id, before] : former)
        if (auto* room = doc->getElementAs<RoomElem>(id))
            room->forgetWalls();
}
const RegisterSettledCheck kWarnAboutChangedRooms(warnAboutChangedRooms, RegisterSettledCheck::Changes::Nothing);

}  // namespace

WallsAround::WallsAround(const RoomElem& room) : outline(room.getOutline().copy()) {
    for (const VWall* wall : findWallsNear(room.getDocument(), getPlace(*outline, room.getHeight())))
        lines.push_back({wall->getId(), wall->getCurve()->copy(), getWidth(getType(*wall)), isGlass(getType(*wall))});
}

const WallsAround::Line* WallsAround::findLine(ElementId wallId) const {
    const auto line = std::ranges::find(lines, wallId, &Line::wallId);
    return line == lines.end() ? nullptr : &*line;
}

// For the whole lifetime of the outer room.
bool isWalledOff(const RoomElem& room, const RoomElem& outer) {
    const Owner<CurveLoop> outline = liftTo(outer, room.getOutline());
    const RoomPlan plan = makePlan(outer, *outline, getPlace(*outline, outer.getHeight()), {}, Walls::All);
    return std::ranges::all_of(plan.findOpenEdges(), [&](const GCurve* edge) {
        return std::ranges::any_of(outer.getOutline(), [&](const GCurve* side) {
            double distance = 0.0;
            return !side->closestPoint(edge->getPoint(0.5), nullptr, nullptr, true, &distance) && distance <= kNear;
        });
    });
}

Owner<CurveLoop> makeOutlineWithWalls(const RoomElem& room) { return makePlan(room).makeOutlineWithWalls(); }
