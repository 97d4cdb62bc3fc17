/*
 * Answers questions about rooms through the DLLAccess_Zonara interface. Searches by point go
 * through findRoomAt, which decides on heights and design options and leaves the choice between
 * overlapping rooms to findRoomAround. isPointInRoom and findRoomsBeside use it too, so their
 * answers agree with it.
 */
#include "Zonara/DLLAccess_Zonara.h"

#include "Formex/CurveLoop.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostObj.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomIndex.h"
#include "Zonara/RoomsWithin.h"

#include <algorithm>
#include <cmath>
#include <tuple>

// Constant initialization sets this before the constructor of s_interface runs.
DLLAccess_Zonara* DLLAccess_Zonara::s_pInstance = nullptr;

namespace {

class RoomInterface : public DLLAccess_Zonara {
public:
    bool mayBoundRooms(const Element* element) const override {
        return isOneOf(element->getCategoryId(), {OST_Columns, OST_StructuralColumns});
    }
    // An element on a floor is in the room above, even if the room below extends to that floor or higher.
    ElementId findRoomAt(const ADocument* doc, const XYZ& point, ElementId phase,
                         const Arr<ElementId>& options) const override {
        // The raised point is tried with all options before the point itself. Among the options,
        // the first that gives a room wins.
        for (const XYZ& tested : {point + XYZ(0.0, 0.0, 1e-3), point}) {
            if (options.empty())
                if (const ElementId room = findRoomAround(doc, tested, phase, nullptr); room.isValid())
                    return room;
            for (const ElementId option : options)
                if (const ElementId room = findRoomAround(doc, tested, phase, &option); room.isValid())
                    return room;
        }
        return ElementId();
    }
    bool isPointInRoom(const ADocument* doc, ElementId id, const XYZ& point) const override {
        const auto* room = doc->getElementAs<RoomElem>(id);
        // Lying inside the outline isn't enough: the room must also be the one that is chosen
        // there, in its own phase and option.
        return room && findRoomAt(doc, point, room->getCreatedPhaseId(), {room->getDesignOptionId()}) == id;
    }
    // A room exists until it is demolished. A room drawn in a later phase replaces it from then on, unless the old one
    // is free-standing inside it. Rooms drawn before the project had phases are the oldest.
    static ElementId findRoomAround(const ADocument* doc, const XYZ& point, ElementId phase, const ElementId* option) {
        const AllProjectPhases* phases = AllProjectPhases::get(doc);
        const RoomElem* found = nullptr;
        int newest = -1;
        for (const RoomElem* room : findRoomsNear(doc, Outline(point, point))) {
            const ElementId own = room->getDesignOptionId();
            // Different options exclude a room only if at least one of the ids isn't negative, so
            // two different negative ids count as equal.
            if ((option && *option != own && (option->getInt() >= 0 || own.getInt() >= 0)) || !room->contains(point) ||
                getPresence(*room, phase) != Presence::There)
                continue;
            const int age = phases ? phases->getPhaseIds().find(room->getCreatedPhaseId()) : -1;
            // The value 1.0 lets the first room through without a comparison.
            const double rise = found ? room->getBase() - found->getBase() : 1.0;
            // The higher base wins, then the room that stands within the other, then the later
            // phase and finally the lower id. At equal height, room 70 of phase 2 replaces room 50
            // of phase 1, because (1, 70) is less than (2, 50); within one phase, room 50 stays.
            if (std::abs(rise) > kVecTolerance ? rise > 0.0
                : standsWithin(*room, *found)  ? true
                : standsWithin(*found, *room)  ? false
                                               : std::tuple(newest, room->getId()) < std::tuple(age, found->getId()))
                found = room, newest = age;
        }
        return found ? found->getId() : ElementId();
    }
    void findRoomsBeside(const Element* opening, ElementId phase, ElementId (&rooms)[2],
                         const Arr<ElementId>& options) const override {
        constexpr double awayFromWall = 0.5;
        const auto* instance = asKindOf<InsertableInst>(opening);
        if (!instance)
            return;
        const ADocument* doc = instance->getDocument();
        const auto* host = doc->getElementAs<HostObj>(instance->getHostId2Cut());
        const Trf trf = instance->getTotalTrf();
        // Half the host's width leads from its middle to its face, and the rest into the room. For
        // a wall 0.4 wide, the points are 0.7 from the origin on either side.
        const XYZ way = (0.5 * (host ? host->getHostWidth() : 0.0) + awayFromWall) * trf.getY();
        rooms[0] = findRoomAt(doc, trf.getOrigin() - way, phase, options);
        rooms[1] = findRoomAt(doc, trf.getOrigin() + way, phase, options);
    }
    // The higher the lamp and the narrower the room, the more light is absorbed by the walls.
    bool computeUtilization(const Element* element, const Element* lamp, double* coefficient) const override {
        constexpr double workingHeight = 2.5, ofWalls = 0.16;
        const auto* room = asKindOf<RoomElem>(element);
        const auto* instance = asKindOf<InsertableInst>(lamp);
        const Owner<ParameterValue> area = room ? room->getParameterValue(HOST_AREA_COMPUTED) : nullptr;
        // The negated comparison also refuses an area that is not a number.
        if (!instance || !area || !area->isDouble() || !(area->asDouble() > 0.0))
            return false;
        // A lamp below the working height counts as level with it, which gives a coefficient of 1.
        const double drop = std::max(instance->getTotalTrf().getOrigin().z - room->getBase() - workingHeight, 0.0);
        double perimeter = 0.0;
        for (const GCurve* curve : room->getOutline())
            perimeter += curve->approxLength();
        // A room of 10 by 10 with a drop of 8 gives 2.5 * 8 * 40 / 100 = 8, and so a coefficient
        // of 1 / 2.28, about 0.44.
        const double cavityRatio = 2.5 * drop * perimeter / area->asDouble();
        *coefficient = 1.0 / (1.0 + ofWalls * cavityRatio);
        return true;
    }
};

// The only instance. It has no fields of its own, so its methods work from their arguments.
RoomInterface s_interface;

}  // namespace
