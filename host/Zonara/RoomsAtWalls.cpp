// Rooms follow their walls. Nothing ties the two together: the edges of rooms that lay along a wall before a change go
// where the wall goes.
#define A_SOURCE "Zonara\\RoomsAtWalls"
#include "Formex/CurveLoop.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomIndex.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

namespace {

constexpr double kNear = 0.01;
constexpr FailureDefinitionId kKeepsOutline{"C2E7B8A4-5D10-4F6B-9A37-61D4E0F2B9C5"};
const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kKeepsOutline, FailureSeverity::Warning, {"String_Zonara_KeepsOutline", 60606}, A_SOURCE, __LINE__);

XYZ getLeft(const GLine& line) { return vecCross({0.0, 0.0, 1.0}, line.getDirection()); }
// To the left of the line.
double getDistance(const GLine& line, const XYZ& point) { return vecDot(point - line.getOrigin(), getLeft(line)); }

struct MovedWall {
    GLine from, to;  // in the same sense
    double width, newWidth;
    double heights[2];
    ElementId optionId;

    // Where the edge of a room goes with the wall. None for one that did not lie along it.
    std::optional<GLine> takeAlong(const GLine& edge) const {
        const double distance = getDistance(from, edge.getEnd(0)), length = edge.approxLength();
        if (std::abs(distance) > width / 2 + kNear || std::abs(getDistance(from, edge.getEnd(1)) - distance) > kNear)
            return std::nullopt;
        const auto getParam = [&](const XYZ& point) { return vecDot(point - from.getEnd(0), from.getDirection()); };
        const auto [start, end] = std::minmax({getParam(edge.getEnd(0)), getParam(edge.getEnd(1))});
        if (std::min(end, from.approxLength()) - std::max(start, 0.0) < length / 2)
            return std::nullopt;
        XYZ origin = to.getOrigin() + distance * newWidth / width * getLeft(to);
        origin.z = edge.getEnd(0).z;
        return GLine::unbounded(origin, to.getDirection());
    }
};

using FormerElements = kvo::Map<ElementId, const Element*>;

double getWidthOfType(const Element* type) {
    const auto* layers = asKindOf<HostObjAttr>(type);
    return layers ? layers->getTotalLayersWidth() : 0.0;
}
double getFormerWidth(const ADocument& doc, const FormerElements& former, ElementId typeId) {
    const auto changed = former.find(typeId);
    return getWidthOfType(changed != former.end() && changed->second ? changed->second : doc.getElement(typeId));
}

std::optional<MovedWall> findMotion(const ADocument& doc, const FormerElements& former, const Element* formerWall,
                                    const Element* wall) {
    const auto *before = asKindOf<VWall>(formerWall), *now = asKindOf<VWall>(wall);
    const auto* from = before ? asKindOf<GLine>(before->getCurve()) : nullptr;
    const auto* to = now ? asKindOf<GLine>(now->getCurve()) : nullptr;
    MovedWall moved;
    if (!from || !to || now->getZSpan(moved.heights))
        return std::nullopt;
    moved.from = *from;
    moved.to = *to;
    if (vecDot(from->getDirection(), to->getDirection()) < 0.0)
        moved.to.flip();
    moved.width = getFormerWidth(doc, former, before->getTypeId());
    moved.newWidth = getWidthOfType(doc.getElement(now->getTypeId()));
    moved.optionId = now->getDesignOptionId();
    const bool isAside = std::abs(getDistance(*from, to->getEnd(0))) > kVecTolerance ||
                         std::abs(getDistance(*from, to->getEnd(1))) > kVecTolerance;
    return moved.width > 0.0 && (isAside || moved.width != moved.newWidth) ? std::optional(moved) : std::nullopt;
}

std::vector<MovedWall> findMovedWalls(const ADocument& doc, const FormerElements& former) {
    std::vector<MovedWall> walls;
    const auto look = [&](const Element* before, const Element* now) {
        if (const std::optional<MovedWall> moved = findMotion(doc, former, before, now))
            walls.push_back(*moved);
    };
    bool isAnyTypeThicker = false;
    for (const auto& [id, before] : former) {
        look(before, doc.getElement(id));
        isAnyTypeThicker |=
            asKindOf<HostObjAttr>(before) && getWidthOfType(before) != getWidthOfType(doc.getElement(id));
    }
    if (isAnyTypeThicker)
        for (ElemIter it(doc, VWall::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (!former.count(it.elementId()))
                look(it.getElement(), it.getElement());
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

// Null when the room would lose a side, or when a curved one had to follow.
Owner<CurveLoop> makeOutline(const CurveLoop& outline, const std::vector<std::optional<GLine>>& moved) {
    const int count = outline.getNumCurves();
    std::vector<XYZ> starts(count);
    for (int i = 0; i < count; ++i) {
        const int before = (i + count - 1) % count;
        starts[i] = outline.getCurve(i)->getEnd(0);
        if (!moved[i] && !moved[before])
            continue;
        const auto *own = asKindOf<GLine>(outline.getCurve(i)), *last = asKindOf<GLine>(outline.getCurve(before));
        const std::optional<XYZ> corner =
            own && last ? findCorner(moved[before].value_or(*last), moved[i].value_or(*own), starts[i]) : std::nullopt;
        if (!corner)
            return nullptr;
        starts[i] = *corner;
    }
    Owner<CurveLoop> result = outline.copy();
    for (int i = 0; i < count; ++i) {
        auto* line = asKindOf<GLine>(result->getCurve(i));
        const XYZ& end = starts[(i + 1) % count];
        if (!line)
            continue;
        if (vecDot(end - starts[i], line->getDirection()) < kNear)
            return nullptr;
        line->setEnds(starts[i], end);
    }
    return result;
}

void follow(ADocument* doc, RoomElem* room, const std::vector<const MovedWall*>& walls) {
    std::vector<std::optional<GLine>> moved;
    for (const GCurve* curve : room->getOutline()) {
        moved.emplace_back();
        for (const MovedWall* wall : walls)
            if (const auto* edge = asKindOf<GLine>(curve); edge && !moved.back())
                moved.back() = wall->takeAlong(*edge);
    }
    if (std::ranges::none_of(moved, [](const auto& edge) { return edge.has_value(); }))
        return;
    if (room->setOutline(makeOutline(room->getOutline(), moved)))
        return;
    Owner<FailureMessage> warning(new FailureMessage(kKeepsOutline));
    warning->setRefsToShow(room->getId());
    doc->postFailure(std::move(warning));
}

// Rooms that were drawn or moved in the same change lie where they shall.
bool isLaidAnew(const RoomElem& room, const FormerElements& former) {
    const auto changed = former.find(room.getId());
    return changed != former.end() &&
           (!changed->second || !room.hasOutlineOf(static_cast<const RoomElem&>(*changed->second)));
}

void followWalls(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const std::vector<MovedWall> walls = findMovedWalls(*doc, former);
    kvo::Map<ElementId, std::vector<const MovedWall*>> rooms;
    for (const MovedWall& wall : walls) {
        Outline box;
        for (const int end : {0, 1})
            box.addPoint(wall.from.getEnd(end));
        box.addMargin_(wall.width);
        for (const RoomElem* room : RoomIndex::findRoomsNear(doc, box))
            if (!isLaidAnew(*room, former) && room->getBase() < wall.heights[1] - kNear &&
                room->getBase() + room->getHeight() > wall.heights[0] + kNear &&
                (wall.optionId.getInt() < 0 || wall.optionId == room->getDesignOptionId()) && !isHeldByGroup(*room))
                rooms[room->getId()].push_back(&wall);
    }
    for (const auto& [id, around] : rooms)
        follow(doc, doc->getElementAs<RoomElem>(id), around);
}

// Walls move others: those of a row follow its first one.
const RegisterSettledCheck kFollowWalls(followWalls, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
