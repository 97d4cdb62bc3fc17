/*
 * Computes the area of a room that is left once the rooms standing within it and its columns are
 * taken out, and marks rooms for an update when such neighbours change. standsWithin compares the
 * outlines, then the phases or walls, to tell whether one room lies in another, while isThere
 * tells whether an element counts for a view or for the final state. getFreeArea combines both and
 * cuts what they accept from a thin slice of the room. touchRoomsAroundChanged uses standsWithin
 * without any view, so its choice of rooms doesn't depend on what a view shows.
 */
#include "Zonara/RoomsWithin.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/VWall.h"
#include "Zonara/ColumnsInRooms.h"
#include "Zonara/DLLAccess_Zonara.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomIndex.h"
#include "Zonara/WallsAround.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr double kStep = 2.0;  // a larger difference in height means a gallery, or another storey

// The inner room may touch the boundary, unless `isFree` is set.
bool surrounds(const RoomElem& outer, const RoomElem& room, bool isFree) {
    constexpr double kBeside = 0.02;
    constexpr int kSteps = 4;
    // Tests each point at the base of the outer room, so that a difference in height between the
    // two rooms can't make it fail.
    const auto contains = [&](const XYZ& point) { return outer.contains({point.x, point.y, outer.getBase()}); };
    for (const GCurve* edge : room.getOutline())
        for (int step = 0; step < kSteps; ++step) {
            // Gives 0, 0.25, 0.5 and 0.75. The end of an edge is left out because the next edge
            // starts there.
            const double place = double(step) / kSteps;
            const XYZ point = edge->getPoint(place),
                      aside = kBeside * vecCross({0.0, 0.0, 1.0}, edge->getTangent(place));
            // For a free room, the points 0.02 to both sides of the edge must be inside too. Where
            // the rooms share a boundary, one of them is outside.
            if (!contains(point) || (isFree && !(contains(point + aside) && contains(point - aside))))
                return false;
        }
    return true;
}

// The position of the creation phase in the project's list, so a larger number means a later room.
// Without phases, rooms get -1 and compare as equally old.
int getAge(const RoomElem& room) {
    const AllProjectPhases* phases = AllProjectPhases::get(room.getDocument());
    return phases ? phases->getPhaseIds().find(room.getCreatedPhaseId()) : -1;
}

// Without a view, uses the final phase and the primary options.
bool isThere(const Element& inner, const RoomElem& outer, const DBView* view) {
    if (!elemsCoexist(&inner, &outer) || (view && getPresence(*view, inner) != Presence::There))
        return false;
    // If the view has a phase, the presence tested above is decisive, and the checks for the final
    // state must not run.
    if (view && view->getViewPhaseId().isValid())
        return true;
    const ElementId end = inner.getDemolishedPhaseId(), option = inner.getDesignOptionId();
    // A demolished element still counts if the outer room is itself demolished as of that phase,
    // because the two then never lived apart in the final state of the room.
    return (!end.isValid() || getPresence(outer, end) == Presence::Demolished) &&
           (view || option == outer.getDesignOptionId() || isMainModelOrPrimaryOption(outer.getDocument(), option));
}

std::vector<Owner<Geometry>> findColumnsAt(double elevation, const RoomElem& room, const DBView* view) {
    std::vector<Owner<Geometry>> found;
    for (const Element* column : findColumnsNear(room.getDocument(), room.getFloorBox())) {
        Outline box;
        // The box is only a quick test of the height. A slanted column may pass it with a box much
        // wider than its section, which is why the real solids are collected below.
        if (!column->getBBox(&box) || box.getMin().z > elevation || box.getMax().z < elevation ||
            !isThere(*column, room, view))
            continue;
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(column, &solids, GStepType::Element);
        for (const ElemGeometry* solid : solids)
            found.push_back(solid->makeModelGeometry());
    }
    return found;
}

}  // namespace

// A later room replaces older ones at its boundary once the walls between them were removed. An older room that is
// free-standing inside it still exists.
bool standsWithin(const RoomElem& room, const RoomElem& outer) {
    // Requiring a smaller area, by more than the tolerance, rules out the room itself and
    // duplicates, and keeps two rooms from standing within each other.
    const double area = room.getOutlineArea();
    return area > 0.0 && area < outer.getOutlineArea() - kVecTolerance &&
           std::abs(room.getBase() - outer.getBase()) < kStep && surrounds(outer, room, false) &&
           (getAge(room) >= getAge(outer) || surrounds(outer, room, true) || isWalledOff(room, outer));
}

// The area as in plans, because columns may be slanted, or wider at the base.
double getFreeArea(const RoomElem& room, const DBView* view) {
    constexpr double kCutHeight = 4.0, kSlice = 0.01;
    const double area = room.getOutlineArea();
    if (!(area > 0.0))
        return 0.0;  // happens for a damaged room
    std::vector<Owner<CurveLoop>> outlines;
    for (const RoomElem* other : findRoomsNear(room.getDocument(), room.getFloorBox()))
        if (standsWithin(*other, room) && isThere(*other, room, view))
            outlines.push_back(makeOutlineWithWalls(*other));
    // A room 10 high is cut at 4, one that is 6 high at 3, so the slice stays inside low rooms
    // too.
    const double height = std::min(kCutHeight, 0.5 * room.getHeight());
    const std::vector<Owner<Geometry>> columns = findColumnsAt(room.getBase() + height, room, view);
    Geometry rest;
    OwnerArr<CurveLoop> loops;
    loops.append(room.getOutline().copy());
    if ((outlines.empty() && columns.empty()) || extrudeLoops(&rest, loops, {0.0, 0.0, 1.0}, height, height + kSlice))
        return area;
    // Outlines come first, then columns: with 2 rooms and 3 columns, the rooms use slots 0 and 1
    // and the columns 2 to 4. The slots hold plain pointers, so both owning vectors must live
    // until the subtraction is done.
    std::vector<SecondOperand> within(outlines.size() + columns.size());
    for (size_t i = 0; i < outlines.size(); ++i) {
        within[i].outline = outlines[i].get();
        within[i].direction = {0.0, 0.0, 1.0};
    }
    for (size_t i = 0; i < columns.size(); ++i)
        within[outlines.size() + i].solid = columns[i].get();
    booleanSolidsCopySecondOperands(&rest, &within, BooleanOperation::Difference);
    // Dividing by the thickness turns volume back into area: 180 left of 200 is a volume of 1.8,
    // and 1.8 / 0.01 = 180.
    return rest.computeVolume() / kSlice;
}

// False if either is null, so an element that was just created or deleted counts as changed.
static bool haveEqualPhases(const Element* a, const Element* b) {
    return a && b && a->getCreatedPhaseId() == b->getCreatedPhaseId() &&
           a->getDemolishedPhaseId() == b->getDemolishedPhaseId();
}

void touchRoomsAroundChanged(ADocument* doc) {
    kvo::Set<ElementId> around;
    const auto takeNear = [&](Outline place, double margin) {
        place.addMargin_(margin);
        for (const RoomElem* room : findRoomsNear(doc, place))
            around.insert(room->getId());
    };
    const auto look = [&](const Element* element) {
        Outline box;
        if (const auto* room = asKindOf<RoomElem>(element); room && room->getOutlineArea() > 0.0) {
            for (const RoomElem* other : findRoomsNear(doc, room->getFloorBox()))
                if (standsWithin(*room, *other))
                    around.insert(other->getId());
        } else if (element && DLLAccess_Zonara::getInstance().mayBoundRooms(element) && element->getBBox(&box)) {
            if (!asKindOf<ElementType>(element))
                return takeNear(box, 0.0);
            // Must be taken before the loop, which reuses the box for each column.
            const double size = vecDist(box.getMin(), box.getMax());  // columns may have had this size before
            for (const ElementId id : ElemDepFunctions::getUsers(doc, element->getId()))
                if (const Element* column = doc->getElement(id);
                    column && !asKindOf<ElementType>(column) && column->getBBox(&box))
                    takeNear(box, size);
        }
    };
    kvo::Set<ElementId> changedRooms;
    int numBoundaries = 0;
    bool hasAnyComeAndGone = false;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const Element *now = doc->getElement(id), *known = now ? now : before;
        // Looks at both states, so that rooms around the old place are touched as well as those
        // around the new one.
        look(before);
        look(now);
        if (asKindOf<RoomElem>(now))
            changedRooms.insert(id);
        // Neither state is known if an element was both added and deleted. Its place can't be
        // found then, so all rooms are touched below.
        hasAnyComeAndGone |= !known;
        numBoundaries += known && (asKindOf<RoomElem>(known) || DLLAccess_Zonara::getInstance().mayBoundRooms(known));
        Outline box;
        if (const Element* wall = asKindOf<VWall>(now ? now : before);
            wall && !haveEqualPhases(before, now) && wall->getBBox(&box))
            takeNear(box, 0.0);  // a room that is now enclosed by walls may affect their area
    }
    // Earlier calls may have drawn or moved columns and rooms that aren't there any more.
    if (hasAnyComeAndGone)
        for (const ElementId id : doc->getElementTable().getIds(RoomElem::s_GetARunTimeClass()))
            around.insert(id);
    else if (numBoundaries > 1)
        around.merge(changedRooms);
    // Ids are not checked for null here, which is why changedRooms takes only rooms that still
    // exist.
    for (const ElementId id : around)
        doc->getElement(id)->markAtomTouched(AtomType::Finish);
}
